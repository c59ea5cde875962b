#pragma once

#include <QString>

/// The text that a user has composed and not sent yet, kept in a file across restarts. Main thread.
class SendDataModel {
 public:
  /// A file that is missing or damaged holds no text.
  explicit SendDataModel(QString savedPath);

  const QString& clipText() const { return clipText_; }
  /// When the file can't be written, the text lives in memory only.
  void setClipText(const QString& text);

 private:
  const QString savedPath_;
  QString clipText_;
};
