#pragma once

#include "companions/CompanionApp.h"

namespace companions {

/// Plays the KX messenger with its social space: takes shares, authorises apps and hands its own
/// login over to them. Main thread.
class KXApp : public CompanionApp {
 public:
  /// Gets the number of the messenger's own user, and the tickets that a signed-in app hands over;
  /// without tickets when it has none. Answers on main.
  using Account =
      std::function<void(std::function<void(uint64_t user, const QByteArray& tickets)>)>;

  /// Signed in as the sample user of the cloud at home.
  KXApp();
  explicit KXApp(Account account);

 private:
  void open(const platform::Url& url) override;
  void takeShare(const platform::Url& url);
  void handLoginOver(const platform::Url& url);
  void takeAuthorisation(const platform::Url& url);

  const Account account_;
};

}  // namespace companions
