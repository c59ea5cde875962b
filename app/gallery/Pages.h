#pragma once

#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/view/Screen.h"

/// The pages that the gallery's scenes are put together from.
namespace gallery {

/// A square sample photo.
ui::Image photo(int number, double side);

/// Under a navigation bar.
ui::PagePtr inNavigation(ui::PagePtr page);

ui::PagePtr photosPage(int columns);
ui::PagePtr groupedPage();
ui::PagePtr tablePage();
ui::PagePtr articlePage();
ui::PagePtr pdfPage();
ui::PagePtr feedbackPage();

}  // namespace gallery
