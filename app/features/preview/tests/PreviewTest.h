#pragma once

#include "app/shared/pager/ZVContainerViewController.h"
#include "app/testing/AppTest.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// The real viewers, opened from a list of the user's root folder.
class PreviewTest : public app::testing::AppTest {
 protected:
  static std::string contentOf(const std::string& path);

  PreviewTest();

  /// Opens the preview on this file; its neighbours are those of the root, by name.
  void open(const QString& name);
  /// The preview that is open stays below.
  void openOver(const QString& name);
  void close();
  bool isOpen() {
    return phone.get([&] { return container->parent() != nullptr; });
  }
  ZelvarFilePtr fileNamed(const QString& name);
  void download(const QString& name);
  /// Of the picture on the screen, at a point of it.
  QColor colorAt(QPointF point);
  void chooseFromMenu(const char* action);

  std::shared_ptr<ZVContainerViewController> container;

 private:
  class List;

  ZelvarFileList rootFiles();
  void TearDown() override;

  ZelvarFileList listed_;
  List* list_ = nullptr;
};
