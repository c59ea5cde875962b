#pragma once

class QMainWindow;

namespace desk {

/// Adds the menus that make happen what happens to a phone: calls, links, pushes, changes of the
/// network and the battery. On the main thread.
void addPhoneMenus(QMainWindow& window);

}  // namespace desk
