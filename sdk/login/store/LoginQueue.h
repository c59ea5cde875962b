#pragma once

#include "platform/foundation/Queue.h"

/// The one serial queue of this program on which the login SDK runs: core, sessions, engines and
/// side channels. It outlives every facade.
const platform::Queue& authexRunQueue();
