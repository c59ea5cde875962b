#include "app/features/settings/pages/ZVSettingFeedbackViewController.h"

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/settings/LogSharing.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/TableCell.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace {

constexpr auto kContentHint = "请填写您的意见和建议";
constexpr auto kUnsentReportKey = "__unsentFeedback";
constexpr auto kContactKey = "__feedbackContact";

/// A row that one view fills, but for a margin at both sides.
class FilledCell final : public ui::TableCell {
 public:
  FilledCell(const ui::ViewPtr& content, double margin, const QColor& background)
      : content_(contentView()->add(content)), margin_(margin) {
    setBackgroundColor(background);
    setShowsSelection(false);
    setSeparatorInset(-1);
  }
  void layout() override {
    TableCell::layout();
    content_->setFrame(contentView()->bounds().adjusted(margin_, 0, -margin_, 0));
  }

 private:
  const ui::ViewPtr content_;
  const double margin_;
};

void showOutcome(const platform::Error& error) {
  ZVMessageTip::hide(false);
  if (error) {
    const QString text = ZelvarErrorMessage::errorMessgeForCode(error.code);
    return ZVMessageTip::error(text.isEmpty() ? "发送失败" : text);
  }
  const auto alert = ui::Alert::make("发送成功，感谢您的反馈");
  alert->addCancel("确定");
  alert->show();
}

}  // namespace

ZVSettingFeedbackViewController::ZVSettingFeedbackViewController()
    : TablePage("反馈", ui::TableStyle::grouped),
      contentTextView_(makeTextView(kContentHint)),
      contactTextView_(makeTextView("请填写联系方式方便我们快速联系您")),
      rows_{
          {std::make_shared<FilledCell>(contentTextView_, 0, Qt::white), 150, 0},
          {std::make_shared<FilledCell>(contactTextView_, 0, Qt::white), 53, 28,
           "我们会在必要时与您取得联系，帮助我们更快的定位问题。"
           "您的联系方式将被严格保密，不会用于任何其他用途。"},
          {std::make_shared<FilledCell>(makeSendButton(), 15, Qt::transparent), 44, 10},
      } {
  setHidesBottomBarWhenPushed(true);
}

/// A link may have opened it once more, over this one.
void ZVSettingFeedbackViewController::viewWillAppear(bool) {
  contentTextView_->setText(CloudUserDefaultsUtils::objectForUserKey(kUnsentReportKey).toString());
  contactTextView_->setText(CloudUserDefaultsUtils::objectForUserKey(kContactKey).toString());
  contentTextView_->becomeFocus();
}

/// The window may be closed at any moment.
void ZVSettingFeedbackViewController::didChange(ui::TextView& view) {
  const bool isReport = &view == contentTextView_.get();
  CloudUserDefaultsUtils::setUserObject(view.text(), isReport ? kUnsentReportKey : kContactKey);
}

std::shared_ptr<ui::TextView> ZVSettingFeedbackViewController::makeTextView(
    const QString& placeholder) {
  const auto view = std::make_shared<ui::TextView>();
  view->setFont(ui::systemFont(16));
  view->setTextInsets({15, 14, 15, 8});
  view->setPlaceholder(placeholder);
  view->setTextDelegate(this);
  return view;
}

ui::ViewPtr ZVSettingFeedbackViewController::makeSendButton() {
  const auto button =
      std::make_shared<ui::Button>("发送", weakly([this](ui::Control&) { send(); }));
  button->setFont(ui::boldFont(18));
  button->setTitleColor(Qt::white);
  button->setBackgroundImage(ui::Image::named("btn_blue.png"));
  return button;
}

bool ZVSettingFeedbackViewController::shouldChange(ui::TextView& view, ui::TextRange,
                                                   const QString& replacement) {
  if (replacement != "\n" || &view == contentTextView_.get()) return true;
  view.resignFocus();
  return false;
}

void ZVSettingFeedbackViewController::send() {
  const QString report = contentTextView_->text();
  if (QString(report).remove(' ').compare("sharelog", Qt::CaseInsensitive) == 0) {
    return settings::shareLog(*this);
  }
  if (report.trimmed().isEmpty()) return ZVMessageTip::tip(kContentHint);
  if (std::exchange(isSending_, true)) return;  // the indicator does not block taps
  const QString message = report + "\n联系方式:" + contactTextView_->text();
  ZVMessageTip::loading();
  const auto ended = weakly([this, report](bool hasArrived) {
    isSending_ = false;
    if (hasArrived && contentTextView_->text() == report) contentTextView_->setText({});
  });
  base::shared<ZelvarSDK>()->userFeedBack(
      message, platform::onMain([ended, report](const QString&, const platform::Error& error) {
        const QVariant unsent = CloudUserDefaultsUtils::objectForUserKey(kUnsentReportKey);
        if (!error && unsent == report) {
          CloudUserDefaultsUtils::removeObjectForUserKey(kUnsentReportKey);
        }
        ended(!error);
        showOutcome(error);
      }));
  CloudSettingManager::uploadLogRequest("意见反馈", message, {});
  view()->endEditing();
}
