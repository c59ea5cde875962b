#pragma once

#include <QString>
#include <functional>

class QMainWindow;

namespace desk {

// On the main thread.

/// Adds the menus that make happen what happens to a phone: calls, links, pushes, changes of the
/// network and the battery.
void addPhoneMenus(QMainWindow& window);

/// Adds another app of this phone to a menu, where the person takes it off the phone and puts it
/// back. It is there at the start.
void addOtherApp(QMainWindow& window, const QString& name,
                 const std::function<void(bool isInstalled)>& changed);

}  // namespace desk
