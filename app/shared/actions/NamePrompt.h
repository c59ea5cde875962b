#pragma once

#include <optional>

#include "platform/ui/pages/ViewController.h"

/// A dialog that asks for a name. It drops emoji as they are typed, can be confirmed once the text
/// has been edited and is not empty, and closes silently when the app goes to the background. Main
/// thread.
struct NamePrompt {
  QString title;
  QString placeholder;
  QString text = {};
  /// In UTF-16 units; an edit that goes beyond it is refused as a whole.
  std::optional<qsizetype> maxLength = {};
  /// Any text can be confirmed, at once and with its emoji.
  bool acceptsAnyText = false;
  std::function<void(const QString& name)> confirmed;
  std::function<void()> cancelled = {};

  void show(ui::ViewController& page) const;
};
