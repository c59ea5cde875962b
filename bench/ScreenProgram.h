#pragma once

#include <QGuiApplication>

#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/ui/driver/ImageHost.h"

/// What a benchmark of screens runs in: a Qt program without a display, and a new phone.
class ScreenProgram {
 public:
  ScreenProgram(int& argc, char** argv) : application_(withoutDisplay(argc), argv) {
    platform::setRootFolder(QString::fromStdString(folder_.path().string()));
  }

 private:
  static int& withoutDisplay(int& argc) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    return argc;
  }

  const QGuiApplication application_;
  const platform::MainQueue main_;
  const base::testing::TempFolder folder_;
  const ui::ImageHost host_;
};
