#pragma once

#include "app/features/login/LoginScene.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/testing/AppTest.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Window.h"
#include "service/login/LoginServer.h"

/// A phone where nobody is signed in, showing the login scene.
class LoginPagesTest : public app::testing::AppTest {
 protected:
  LoginPagesTest() : AppTest({.signsIn = false}) { showLoginScene(); }

  void showLoginScene() {
    phone.run([this] { phone.window().setRootController(login::makeLoginScene()); });
    driver.settle();
  }

  void typeInto(const ui::Target& field, const QString& text) {
    driver.tap(field);
    driver.type(text);
  }

  /// Waits for the target and for the page that brings it.
  void arriveAt(const ui::Target& target) {
    driver.waitFor(target);
    driver.wait(0.5);
  }

  ZVLoginState loginState() {
    return phone.get([] { return ZVLoginManager::sharedInstance()->loginState(); });
  }

  /// The account that is signed in soon; null when there is none.
  QString signedInAccount() {
    for (int second = 0; second < 10 && !phone.isSignedIn(); ++second) driver.wait(1);
    return phone.get([] { return ZVLoginManager::sharedInstance()->uid(); });
  }

  service::LoginServer& server() { return world.home.login(); }

  const QString account = QString::number(app::testing::World::kUser);
  const QString password = world.home.password();
};
