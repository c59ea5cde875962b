#pragma once

#include "companions/CompanionApp.h"

namespace companions {

/// Plays the Gabblo chat app: takes shares and authorises sign-ins. Main thread.
class GabbloApp final : public CompanionApp {
 public:
  /// Gets an authorisation code for the chat app's own user, or an empty text, and answers on main.
  using Authoriser = std::function<void(std::function<void(const QString& code)>)>;

  /// As the sample user of the cloud at home, through that cloud's control interface.
  GabbloApp();
  explicit GabbloApp(Authoriser authoriser);

 private:
  void open(const platform::Url& url) override;
  void authorise(const platform::Url& url, const QString& appId);
  void share(const platform::Url& url, const QString& appId);

  const Authoriser authoriser_;
};

}  // namespace companions
