#pragma once

#include <memory>

namespace ui {
class NavigationController;
}

namespace login {

/// The window's root while nobody is signed in. It starts on the one-tap page when a partner app
/// can sign the user in, else on the password page. Main thread.
std::shared_ptr<ui::NavigationController> makeLoginScene();

}  // namespace login
