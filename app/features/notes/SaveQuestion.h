#pragma once

#include "platform/ui/pages/ViewController.h"

/// Asks on the page whether to save what was written. No answer leaves everything as it is.
void askWhetherToSave(ui::ViewController& page, const QString& question,
                      std::function<void(bool saves)> answer);
