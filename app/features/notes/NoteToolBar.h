#pragma once

#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "platform/ui/pages/ToolBar.h"

/// Share, star and delete, along the bottom of a page that shows a note. It closes that page after
/// a deletion. Main thread.
class NoteToolBar final : public ui::ToolBar {
 public:
  static constexpr double kHeight = 44;

  NoteToolBar(std::shared_ptr<ZelvarNoteWrapper> noteWrapper, QString deleteFailureText);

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
  const std::shared_ptr<ui::BarItem> starItem_;
};
