#include "sdk/crash/capture/UnityUncaughtException.h"

#include <QRegularExpression>

QList<UnityUncaughtException::Frame> UnityUncaughtException::parseStackTrace(const QString& text) {
  // The method's group is lazy, or it would take the arguments and lose the file.
  static const QRegularExpression pattern(
      R"((\S+?)\s*\(.*?\)\s*(?:(?:\[.*\]\s*in\s|\(at\s*)(.*):(\d+))?)",
      QRegularExpression::CaseInsensitiveOption);
  QList<Frame> frames;
  for (const QRegularExpressionMatch& match : pattern.globalMatch(text)) {
    Frame frame{match.captured(1), match.captured(2), match.captured(3).toLongLong()};
    if (frame.file.isEmpty() || frame.file == "<filename unknown>") {
      frame.file = "unknown file";
      frame.method = match.captured().remove('\n').remove('\r');
    }
    frames.push_back(frame);
  }
  return frames;
}

QString UnityUncaughtException::printCallStack() const {
  QString text;
  for (int position = 0; const Frame& frame : frames_) {
    text += QString::number(position++).leftJustified(2) + ' ' + frame.method.leftJustified(30) +
            QString(20, ' ') + frame.file + ':' + QString::number(frame.lineNumber) + '\n';
  }
  return text;
}

QStringList UnityUncaughtException::callStackArray() const {
  QStringList lines;
  for (const Frame& frame : frames_) {
    lines << frame.method + ' ' + QString::number(frame.lineNumber) + ' ' + frame.file;
  }
  return lines;
}

TolmCapture UnityUncaughtException::capture() const {
  return {.type = name_.toStdString(),
          .error = reason_.toStdString(),
          .isUnityException = true,
          .givenStack = printCallStack().toStdString()};
}
