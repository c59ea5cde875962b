#pragma once

#include "platform/ui/pages/ViewController.h"

/// A see-through view over a whole page, with a spinner and "正在加载...". Each page has one, made
/// on first use. Main thread.
/// The app does not use it yet.

ui::ViewPtr getCloudWaitingView(ui::ViewController& page);
void setCloudWaitingView(ui::ViewController& page, ui::ViewPtr view);
/// On top of everything in the page.
void showWaitingView(ui::ViewController& page);
void hideWaitingView(ui::ViewController& page);
