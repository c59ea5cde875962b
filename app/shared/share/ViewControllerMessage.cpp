#include "app/shared/share/ViewControllerMessage.h"

#include "app/common/LogModules.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Text.h"

using desk::Message;
using desk::MessageComposer;

namespace {

QString mimeTypeOf(const QString& name) {
  const char* kind = ZVFileUtils::isImageFile(name)   ? "image/"
                     : ZVFileUtils::isVideoFile(name) ? "video/"
                     : ZVFileUtils::isAudioFile(name) ? "audio/"
                                                      : "application/";
  return kind + platform::pathExtension(name);
}

void compose(ui::ViewController& page, Message message, MessageCompletion completion) {
  const auto close = [completion = std::move(completion)](MessageComposer& composer,
                                                          MessageComposer::Result result) {
    composer.dismiss(true, [completion, result] {
      if (completion) completion(result);
    });
  };
  page.present(std::make_shared<MessageComposer>(std::move(message), close), true);
}

}  // namespace

bool supportSendEmail() {
  const bool can = desk::Outbox::shared().canSend(Message::Kind::mail);
  platform::logError(kModuleNone, QString("can send Email [%1]").arg(int{can}));
  return can;
}

bool sendEmailWithSubject(ui::ViewController& page, const QString& subject,
                          const QStringList& recipients, const QString& htmlBody,
                          const QByteArray& attachmentData, const QString& attachmentName,
                          MessageCompletion completion) {
  if (!supportSendEmail()) {
    ZVMessageTip::tip("无法启用邮箱功能");
    return false;
  }
  Message mail{
      .recipients = recipients, .subject = subject, .body = htmlBody, .isHtml = !htmlBody.isNull()};
  if (!attachmentData.isNull()) {
    mail.attachments.push_back({attachmentData, mimeTypeOf(attachmentName), attachmentName});
  }
  compose(page, std::move(mail), std::move(completion));
  return true;
}

bool sendSMSWithMessage(ui::ViewController& page, const QString& message,
                        MessageCompletion completion) {
  if (!desk::Outbox::shared().canSend(Message::Kind::text)) {
    ZVMessageTip::tip("当前设备不支持通过短信分享");
    return false;
  }
  compose(page, {.kind = Message::Kind::text, .body = message}, std::move(completion));
  return true;
}
