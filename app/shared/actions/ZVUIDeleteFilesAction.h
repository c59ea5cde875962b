#pragma once

#include "app/shared/actions/ActionSupport.h"
#include "platform/ui/pages/ViewController.h"

/// Deletes files, folders and notes after asking. Main thread.
class ZVUIDeleteFilesAction {
 public:
  /// Such as "删除3张照片"; null without items.
  static QString deleteTitle(const ZelvarItemList& items);
  /// What stands above the question: the bin takes files, but no notes.
  static QString whetherTheyComeBack(const ZelvarItemList& items);
  /// `willDelete` is called once the user has agreed, `completion` at the end with the first error;
  /// neither after a cancel. What has gone by then is posted with
  /// kFileRemovedNotification, also when the rest has failed.
  static void deleteItems(const ZelvarItemList& items, ui::ViewController& page,
                          actions::Completion completion = {},
                          std::function<void()> willDelete = {});
};
