#pragma once

#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "base/Executor.h"
#include "platform/ui/pages/ToolBar.h"

/// Share, star and delete, along the bottom of a page that shows a note. After a deletion it calls
/// the block and closes that page. Main thread.
class NoteToolBar final : public ui::ToolBar {
 public:
  static constexpr double kHeight = 44;

  NoteToolBar(
      std::shared_ptr<ZelvarNoteWrapper> noteWrapper, QString deleteFailureText,
      base::Block deleted = [] {});

  void updateStarState();
  void didMoveToParent() override;

 private:
  void shareAction();
  void favoriteAction();
  void deleteAction();
  void deleteNote();
  void didDeleteNote();

  const std::shared_ptr<ZelvarNoteWrapper> noteWrapper_;
  const QString deleteFailureText_;
  const base::Block deleted_;
  const std::shared_ptr<ui::BarItem> starItem_;
};
