#include "tests/restless/Waiting.h"

#include "platform/ui/controls/Spinner.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Window.h"

namespace restless {
namespace {

/// Not under a bar or another page. A message lets touches through.
bool isInSight(const ui::View& view, QPointF at) {
  if (!ui::Screen::main().bounds().contains(at)) return false;
  if (view.window() && !view.window()->takesTouches()) return true;
  const ui::View* const top = ui::Screen::main().viewAt(at);
  return top && (view.isInside(top) || top->isInside(&view));
}

void addSpinners(const ui::View& view, QStringList& found) {
  if (view.isHidden() || view.alpha() < 0.01) return;
  const auto* const spinner = dynamic_cast<const ui::Spinner*>(&view);
  const QPointF middle = view.convert(view.bounds(), nullptr).center();
  if (spinner && spinner->isTurning() && isInSight(view, middle)) {
    const ui::ViewController* const page = view.nearestController();
    found << QString("a spinner on %1 at %2,%3")
                 .arg(page ? page->className().c_str() : "a window")
                 .arg(middle.x())
                 .arg(middle.y());
  }
  for (const ui::ViewPtr& child : view.children()) addSpinners(*child, found);
}

void addTexts(QStringList& found) {
  static const QStringList words{"加载中", "正在", "登录中", "刷新信息中", "等待网络"};
  for (const ui::Driver::Found& each : ui::Driver::findAll()) {
    const QString& text = each.what.value;
    const auto isIn = [&](const QString& word) { return text.contains(word); };
    if (std::ranges::any_of(words, isIn)) found << '"' + text + '"';
  }
}

}  // namespace

QStringList signsOfWaiting() {
  QStringList found;
  for (const auto& window : ui::Screen::main().windows()) addSpinners(*window, found);
  addTexts(found);
  return found;
}

}  // namespace restless
