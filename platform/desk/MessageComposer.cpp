#include "platform/desk/MessageComposer.h"

#include <QRegularExpression>
#include <QTextDocumentFragment>

#include "platform/foundation/text/Text.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/text/TextView.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Theme.h"

namespace desk {
namespace {

constexpr double kRowHeight = 44;
constexpr double kMargin = 15;
constexpr double kNoticeHeight = 32;

/// Takes lists that have each recipient in a line of its own.
class RecipientsField final : public ui::TextField {
  QString lineEnd() const override { return ", "; }
};

class Form final : public ui::ViewController {
 public:
  explicit Form(Message message) : message_(std::move(message)) {
    setTitle(isMail() ? "新邮件" : "新信息");
    setReachesUnderBars(false);
  }

  void viewDidLoad() override {
    view()->setBackgroundColor(Qt::white);
    addNotice();
    addRow("收件人：", recipients);
    recipients->setText(message_.recipients.join(", "));
    if (isMail()) addRow("主题：", subject_);
    subject_->setText(message_.subject);
    for (const MailAttachment& attachment : message_.attachments) {
      addRow("附件：", std::make_shared<ui::Label>(attachment.fileName, ui::systemFont(15)));
    }
    view()->add(body_)->setFrame(view()->bounds().adjusted(0, rowsEnd_, 0, 0));
    body_->setResizing(ui::kFills);
    body_->setFont(ui::systemFont(15));
    body_->setTextInsets({kMargin, 10, kMargin, 10});
    body_->setText(shownBody());
  }

  void viewDidAppear(bool) override {
    if (recipients->text().isEmpty()) recipients->becomeFocus();
  }

  /// As the user has filled it in. Markup is sent as it is until somebody edits its text.
  Message message() const {
    Message edited = message_;
    edited.recipients = typedRecipients();
    edited.subject = subject_->text();
    if (body_->text() != shownBody()) {
      edited.body = body_->text();
      edited.isHtml = false;
    }
    return edited;
  }
  bool isEdited() const { return message() != message_; }

  const std::shared_ptr<ui::TextField> recipients = makeField<RecipientsField>();

 private:
  template <class Field>
  static std::shared_ptr<Field> makeField() {
    const auto field = std::make_shared<Field>();
    field->setFont(ui::systemFont(15));
    return field;
  }

  QStringList typedRecipients() const {
    // Within a number, a blank has no seven digits on both sides, nor eleven with blanks of theirs.
    const QRegularExpression between(isMail() ? "[,;，；、\\h]"
                                              : "[,;，；、]|\\h+(?=\\+)|(?<=\\d{7})\\h+(?=\\d{7})|"
                                                "(\\d\\h*){10}\\d\\K\\h+(?=(\\d\\h*){11})");
    QStringList typed = recipients->text().split(between);
    if (!isMail()) std::ranges::transform(typed, typed.begin(), platform::dialledNumber);
    typed.removeAll(QString());
    return typed;
  }

  QString shownBody() const {
    if (!message_.isHtml) return message_.body;
    return QTextDocumentFragment::fromHtml(message_.body)
        .toPlainText()
        .remove(QChar::ObjectReplacementCharacter);
  }

  bool isMail() const { return message_.kind == Message::Kind::mail; }

  /// Without it, the user would wait for an answer to what has never left the computer.
  void addNotice() {
    const auto notice = view()->add(std::make_shared<ui::Label>(
        "这是本机上的模拟应用，内容不会发送给任何人", ui::systemFont(12), ui::Theme::hintText));
    notice->setAlignment(Qt::AlignHCenter);
    notice->setFrame({0, 0, view()->width(), kNoticeHeight});
    rowsEnd_ = kNoticeHeight;
  }

  void addRow(const QString& title, const ui::ViewPtr& content) {
    constexpr double kContentX = kMargin + 64;
    const double width = view()->width();
    view()
        ->add(std::make_shared<ui::Label>(title, ui::systemFont(15), ui::Theme::hintText))
        ->setFrame({kMargin, rowsEnd_, kContentX - kMargin, kRowHeight});
    view()->add(content)->setFrame({kContentX, rowsEnd_, width - kContentX - kMargin, kRowHeight});
    rowsEnd_ += kRowHeight;
    view()
        ->add(std::make_shared<ui::View>(QRectF(kMargin, rowsEnd_ - 0.5, width - kMargin, 0.5)))
        ->setBackgroundColor(ui::Theme::separator);
  }

  const Message message_;
  const std::shared_ptr<ui::TextField> subject_ = makeField<ui::TextField>();
  const std::shared_ptr<ui::TextView> body_ = std::make_shared<ui::TextView>();
  double rowsEnd_ = 0;
};

}  // namespace

MessageComposer::MessageComposer(Message message, Finished finished)
    : finished_(std::move(finished)) {
  const bool hasRecipient = !message.recipients.isEmpty();
  message.subject = message.subject.simplified();
  const auto form = std::make_shared<Form>(std::move(message));
  const auto send = ui::BarItem::text(
      "发送", weakly([this, &form = *form](ui::BarItem&) {
        if (finished_)
          finish(Outbox::shared().send(form.message()) ? Result::sent : Result::failed);
      }));
  send->setEnabled(hasRecipient);
  form->recipients->on(ui::ControlEvent::editingChanged, [send, &form = *form](ui::Control&) {
    send->setEnabled(!form.message().recipients.isEmpty());
  });
  form->navigationItem()->setRightItem(send);
  form->navigationItem()->setLeftItem(
      ui::BarItem::text("取消", weakly([this, &form = *form](ui::BarItem&) {
                          form.isEdited() ? askWhetherToGiveUp() : finish(Result::cancelled);
                        })));
  setPages({form}, false);
}

/// The escape key leads here, too, with which others give up a word that they compose.
void MessageComposer::askWhetherToGiveUp() {
  ui::TextInput* const typed = ui::TextInput::current();
  const std::shared_ptr<ui::View> field = typed ? ui::strong(&typed->inputView()) : nullptr;
  view()->endEditing();
  const auto alert = ui::Alert::make("是否放弃已填写的内容");
  const int stay = alert->addCancel("继续填写");
  alert->addButton("放弃", ui::AlertButton::destructive,
                   weakly([this] { finish(Result::cancelled); }));
  // At once: the next letters may come while the question still fades.
  alert->setPressed([typed, field, stay](int pressed) {
    if (field && pressed == stay) typed->becomeFocus();
  });
  alert->show(this);
}

void MessageComposer::finish(Result result) {
  if (const auto finished = std::exchange(finished_, nullptr)) finished(*this, result);
}

}  // namespace desk
