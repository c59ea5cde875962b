#pragma once

#include "app/testing/AppTest.h"

namespace app::testing {

/// Makes a phone start the whole app, as the program does. `prepare` runs first in each of its
/// processes: the place to change shell::features().
PhoneOptions realApp(PhoneOptions options = {}, base::Block prepare = {});

/// The fixture of journeys across features: the whole app, signed in, on its main screen. It links
/// every feature, so the tests of a single one use AppTest.
class RealAppTest : public AppTest {
 protected:
  explicit RealAppTest(PhoneOptions options = {}, base::Block prepare = {})
      : AppTest(realApp(std::move(options), std::move(prepare))) {}
};

}  // namespace app::testing
