#pragma once

#include "sdk/patch/engine/ScriptValue.h"

namespace patch {

/// A script may answer with a section: a chain of steps whose native calls are described, and made
/// here between the steps, without the script lock. Runs it to its end and gives its value; any
/// other value comes back unchanged. Any thread.
ScriptValue checkAndRunSection(const ScriptValue& value);

}  // namespace patch
