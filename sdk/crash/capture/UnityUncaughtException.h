#pragma once

#include <QList>
#include <QStringList>

#include "sdk/crash/capture/TolmCrashData.h"

/// An exception of a game engine's scripts, with the engine's stack trace taken apart. A value.
/// The app does not use it yet.
class UnityUncaughtException {
 public:
  struct Frame {
    QString method;
    QString file;
    qlonglong lineNumber = 0;
  };

  UnityUncaughtException(QString name, QString reason, const QString& stackTrace)
      : name_(std::move(name)), reason_(std::move(reason)), frames_(parseStackTrace(stackTrace)) {}
  static QList<Frame> parseStackTrace(const QString& text);

  QString printException() const { return name_ + " : " + reason_ + " \n" + printCallStack(); }
  QString printCallStack() const;
  QStringList callStackArray() const;
  TolmCapture capture() const;

 private:
  QString name_;
  QString reason_;
  QList<Frame> frames_;
};
