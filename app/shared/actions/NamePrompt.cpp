#include "app/shared/actions/NamePrompt.h"

#include "app/common/text/Strings.h"
#include "platform/events/Application.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/view/Fonts.h"

namespace {

QString withoutEmoji(const QString& text) {
  QString kept;
  for (const QStringView character : platform::composedCharacters(text)) {
    if (!isContainsEmoji(character.toString())) kept += character;
  }
  return kept;
}

class NameAlert final : public ui::Alert {
 public:
  explicit NameAlert(const NamePrompt& prompt)
      : Alert(prompt.title, {}, ui::AlertStyle::alert),
        field_(addTextField(prompt.placeholder)),
        maxLength_(prompt.maxLength) {
    addCancel("取消", prompt.cancelled);
    submit_ =
        addButton("确定", ui::AlertButton::normal,
                  [field = field_, confirmed = prompt.confirmed] { confirmed(field->text()); });
    setButtonEnabled(submit_, prompt.acceptsAnyText);
    field_->setFont(ui::systemFont(14));
    field_->setText(prompt.text);
    field_->editor().press(ui::TextEditor::Key::selectAll, false);
    if (!prompt.acceptsAnyText) {
      field_->on(ui::ControlEvent::editingChanged, weakly([this](ui::Control&) { textChanged(); }));
    }
    observer_.observe(platform::kApplicationDidEnterBackground,
                      [this](const auto&) { close(false); });
  }

 private:
  bool shouldChange(ui::TextField&, ui::TextRange range, const QString& replacement) override {
    return !maxLength_ || field_->text().size() - range.length + replacement.size() <= *maxLength_;
  }

  void textChanged() {
    const QString typed = field_->text();
    const QString kept = withoutEmoji(typed);
    setButtonEnabled(submit_, !kept.trimmed().isEmpty());
    ui::TextEditor& editor = field_->editor();
    if (kept == typed || editor.isComposing()) return;
    const QString beforeCaret = withoutEmoji(typed.left(editor.selection().start));
    field_->setText(kept);
    editor.select({static_cast<int>(beforeCaret.size()), 0});
  }

  const std::shared_ptr<ui::TextField> field_;
  const std::optional<qsizetype> maxLength_;
  int submit_ = 0;
  platform::Observer observer_{this};
};

}  // namespace

void NamePrompt::show(ui::ViewController& page) const {
  std::make_shared<NameAlert>(*this)->show(&page);
}
