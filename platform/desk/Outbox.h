#pragma once

#include <QByteArray>
#include <QStringList>
#include <atomic>
#include <vector>

namespace desk {

struct MailAttachment {
  QByteArray data;
  QString mimeType;
  QString fileName;

  bool operator==(const MailAttachment&) const = default;
};

/// A mail or a text message.
struct Message {
  enum class Kind { mail, text };
  Kind kind = Kind::mail;
  QStringList recipients = {};
  QString subject = {};
  QString body = {};
  bool isHtml = false;
  std::vector<MailAttachment> attachments = {};

  bool operator==(const Message&) const = default;
};

/// Where the phone's mails and text messages end: the folder "outbox" beside its home, with one
/// file for each, ".eml" or ".txt". Any thread.
class Outbox {
 public:
  static Outbox& shared();
  static QString folder();
  /// The content of a message's file.
  static QByteArray encode(const Message& message);

  /// False on a phone without a mail account, or without a carrier.
  bool canSend(Message::Kind kind) const { return canSend_[static_cast<int>(kind)]; }
  void setCanSend(Message::Kind kind, bool can) { canSend_[static_cast<int>(kind)] = can; }
  [[nodiscard]] bool send(const Message& message) const;

 private:
  std::atomic<bool> canSend_[2] = {true, true};
};

}  // namespace desk
