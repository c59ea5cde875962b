#include "app/features/settings/debug/TZLogViewController.h"

#include "app/common/LogModules.h"
#include "app/features/settings/debug/TZLogSelectionController.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/TableCell.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace {

constexpr qsizetype kMostLines = 1000;
constexpr double kFontSize = 14;
constexpr double kIndent = 10;
constexpr double kInputHeight = 28;
const QString kGrep = "grep ";

class LogCell final : public ui::TableCell {
 public:
  LogCell() {
    setBackgroundColor(Qt::black);
    setShowsSelection(false);
    textLabel()->setFont(ui::systemFont(kFontSize));
    textLabel()->setTextColor(Qt::white);
    textLabel()->setLines(0);
  }
  void layout() override {
    contentView()->setFrame(bounds());
    textLabel()->setFrame(bounds());
  }
};

}  // namespace

QStringList TZLogViewController::newestLines(const QByteArray& log, qsizetype most) {
  QStringList lines;
  for (qsizetype end = log.size(); end > 0 && lines.size() < most;) {
    const qsizetype begin = log.lastIndexOf('\n', end - 1) + 1;
    if (begin < end) lines << QString::fromUtf8(log.constData() + begin, end - begin);
    end = begin - 1;
  }
  return lines;
}

void TZLogViewController::viewDidLoad() {
  setTitle("查看日志");
  navigationItem()->setBackTitle("");
  setAdjustsScrollInsets(false);
  view()->setBackgroundColor(Qt::black);
  loadAllLog();
  tableView_ = view()->add(std::make_shared<ui::TableView>());
  tableView_->setBackgroundColor(Qt::black);
  tableView_->setShowsSeparators(false);
  tableView_->registerCell<LogCell>("Cell");
  tableView_->setDataSource(this);
  tableView_->setDelegate(this);
  addInputLine();
}

void TZLogViewController::addInputLine() {
  inputField_ = view()->add(std::make_shared<ui::TextField>());
  inputField_->setBackgroundColor(Qt::white);
  inputField_->setCornerRadius(5);
  inputField_->setInsets({8, 0, 8, 0});
  inputField_->setFont(ui::namedFont("Courier", 12));
  inputField_->setPlaceholder("输入字符串直接搜索");
  inputField_->setClearButton(ui::Showing::whileEditing);
  inputField_->setDelegate(this);
  actionButton_ = view()->add(std::make_shared<ui::Button>(
      ui::Image::named("log_settings"), weakly([this](ui::Control&) { rightBarButtonAction(); })));
}

void TZLogViewController::viewDidLayoutSubviews() {
  const QRectF area = view()->bounds().marginsRemoved(barInsets());
  const double inputTop = area.bottom() - kInputHeight;
  tableView_->setFrame(area.adjusted(kIndent, 0, 0, -kInputHeight));
  inputField_->setFrame({5, inputTop, area.width() - 43, kInputHeight});
  actionButton_->setFrame({area.width() - 33, inputTop, kInputHeight, kInputHeight});
}

void TZLogViewController::loadAllLog() {
  const auto& link = NewQelSdkHelper::sharedInstance();
  link->flushLog();
  const QByteArray log = platform::files::read(link->showLogFile()).value_or(QByteArray());
  const QFont font = ui::systemFont(kFontSize);
  for (const QString& line : newestLines(log, kMostLines)) {
    const QString text = "> " + line;
    loaded_.push_back({text, ui::measure(text, font, view()->width() - kIndent).height()});
  }
}

void TZLogViewController::returnPressed(ui::TextField& field) {
  field.resignFocus();
  if (!field.text().isEmpty()) searchForString(field.text());
}

void TZLogViewController::searchForString(const QString& text) {
  const bool filters = text.startsWith(kGrep);
  const QString term = filters ? text.mid(kGrep.size()) : text == "show all" ? QString() : text;
  const auto matches = [&](const LogItem& item) {
    return !term.isEmpty() && item.text.contains(term, Qt::CaseInsensitive);
  };
  grepped_.reset();
  if (filters) std::ranges::copy_if(loaded_, std::back_inserter(grepped_.emplace()), matches);
  tableView_->reload();

  const std::vector<LogItem>& shown = shownItems();
  if (shown.empty()) return;
  const auto first = std::ranges::find_if(shown, matches);
  const int row = first == shown.end() ? 0 : static_cast<int>(first - shown.begin());
  tableView_->scrollTo({0, row}, ui::CollectionView::Position::top, true);
}

void TZLogViewController::rightBarButtonAction() {
  view()->endEditing();
  const auto sheet = ui::Alert::make({}, {}, ui::AlertStyle::sheet);
  sheet->addButton("发送日志", ui::AlertButton::normal,
                   weakly([this] { ui::push<TZLogSelectionController>(*this); }));
  sheet->addButton("清除日志", ui::AlertButton::normal, weakly([this] { didClearLog(); }));
  sheet->addCancel("取消");
  sheet->show(this);
}

/// The files stay.
void TZLogViewController::didClearLog() {
  loaded_.clear();
  tableView_->reload();
  platform::logInfo(kModuleNone, "清除日志");
}

int TZLogViewController::numberOfRowsInSection(ui::TableView&, int) {
  return static_cast<int>(shownItems().size());
}

ui::CellPtr TZLogViewController::cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  const auto cell = table.dequeue<LogCell>("Cell");
  cell->textLabel()->setText(shownItems()[path.item].text);
  return cell;
}

std::optional<double> TZLogViewController::heightForRowAtIndexPath(ui::TableView&,
                                                                   ui::IndexPath path) {
  return shownItems()[path.item].textHeight;
}
