#pragma once

#include "platform/ui/pages/ViewController.h"

/// What the pages of the Me tab share. Main thread.
namespace settings {

/// Animated, and without the tab bar.
void push(ui::ViewController& from, const ui::PagePtr& page);
template <class Page>
void push(ui::ViewController& from) {
  push(from, std::make_shared<Page>());
}
void pushWebPage(ui::ViewController& from, const QString& url);

/// Offers today's log to other programs; a tip tells when that is not possible.
void shareLog(ui::ViewController& over);

}  // namespace settings
