#include "platform/desk/Outbox.h"

#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

namespace desk {
namespace {

/// Base64 has no hyphen, so no part can contain it.
const QByteArray kBoundary = "next-part";

/// Without line breaks, which would begin another header.
QByteArray headerText(const QString& text) {
  return text.simplified().toUtf8();
}

QByteArray part(const QString& type, const QByteArray& disposition, const QByteArray& content) {
  constexpr int kLineLength = 76;
  QByteArray text = "--" + kBoundary + "\r\nContent-Type: " + headerText(type) +
                    "\r\nContent-Disposition: " + disposition +
                    "\r\nContent-Transfer-Encoding: base64\r\n\r\n";
  const QByteArray encoded = content.toBase64();
  for (qsizetype at = 0; at < encoded.size(); at += kLineLength) {
    text += encoded.mid(at, kLineLength) + "\r\n";
  }
  return text;
}

}  // namespace

Outbox& Outbox::shared() {
  return *base::shared<Outbox>();
}

QString Outbox::folder() {
  return platform::rootFolder() + "/outbox";
}

QByteArray Outbox::encode(const Message& message) {
  QByteArray file = "To: " + headerText(message.recipients.join(", ")) + "\r\n";
  if (message.kind == Message::Kind::text) return file + "\r\n" + message.body.toUtf8();
  file += "Subject: " + headerText(message.subject) + "\r\nMIME-Version: 1.0\r\n";
  file += "Content-Type: multipart/mixed; boundary=" + kBoundary + "\r\n\r\n";
  file += part(message.isHtml ? "text/html; charset=utf-8" : "text/plain; charset=utf-8", "inline",
               message.body.toUtf8());
  for (const MailAttachment& attachment : message.attachments) {
    const QByteArray name = attachment.fileName.toUtf8().toPercentEncoding();
    file += part(attachment.mimeType, "attachment; filename*=UTF-8''" + name, attachment.data);
  }
  return file + "--" + kBoundary + "--\r\n";
}

bool Outbox::send(const Message& message) const {
  if (!canSend(message.kind) || !platform::files::createFolder(folder())) return false;
  const QString extension = message.kind == Message::Kind::mail ? "eml" : "txt";
  for (int number = 1;; ++number) {
    const QString path = QString("%1/%2.%3").arg(folder(), QString::number(number), extension);
    if (!platform::files::exists(path)) return platform::files::replace(path, encode(message));
  }
}

}  // namespace desk
