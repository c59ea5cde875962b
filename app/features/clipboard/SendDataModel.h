#pragma once

#include <QString>

/// The text that a user has composed and not sent yet, and the one that was sent last, kept in a
/// file across restarts. Main thread.
class SendDataModel {
 public:
  /// A file that is missing or damaged holds no text.
  explicit SendDataModel(QString savedPath);

  const QString& clipText() const { return clipText_; }
  /// When the file can't be written, the text lives in memory only.
  void setClipText(const QString& text);

  /// The same until the text is known to have arrived: see ZelvarSDK.
  QString requestNameFor(const QString& text);
  void setArrived(const QString& text);

 private:
  void write() const;

  const QString savedPath_;
  QString clipText_;
  QString sentText_;
  QString requestName_;
};
