#pragma once

#include "platform/ui/pages/ViewController.h"

/// Asks on the page whether to save what was written. The escape key leads here, with which others
/// give up a word that they compose. Pressed again it gives no answer: the user writes on.
void askWhetherToSave(ui::ViewController& page, const QString& question,
                      std::function<void(std::optional<bool> saves)> answer);
