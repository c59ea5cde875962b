#pragma once

#include "companions/CompanionApp.h"

namespace companions {

/// Plays the KX messenger with its social space: takes shares and authorises apps. Main thread.
class KXApp : public CompanionApp {
 public:
  KXApp();

 private:
  void open(const platform::Url& url) override;
  void takeShare(const platform::Url& url);
  void takeAuthorisation(const platform::Url& url);
};

}  // namespace companions
