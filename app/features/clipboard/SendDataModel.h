#pragma once

#include <QString>
#include <optional>

/// The text that a user has composed and not sent yet, and the one that was sent last, kept in a
/// file across restarts. Main thread.
class SendDataModel {
 public:
  struct SentText {
    QString text;
    /// Of the clipboard.
    int64_t versionBefore = 0;
  };

  /// A file that is missing or damaged holds no text.
  explicit SendDataModel(QString savedPath);

  const QString& clipText() const { return clipText_; }
  /// When the file can't be written, the text lives in memory only.
  void setClipText(const QString& text);

  /// There until it is known to have arrived.
  const std::optional<SentText>& unconfirmed() const { return unconfirmed_; }
  void setUnconfirmed(SentText sent);
  /// The clipboard has the text as of that version.
  void setArrived(const QString& text, int64_t version);
  /// Of the clipboard with the last text that has arrived.
  int64_t arrivedVersion() const { return arrivedVersion_; }

 private:
  void write() const;

  const QString savedPath_;
  QString clipText_;
  std::optional<SentText> unconfirmed_;
  int64_t arrivedVersion_ = 0;
};
