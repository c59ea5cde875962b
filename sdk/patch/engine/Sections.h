#pragma once

#include "sdk/patch/engine/ScriptValue.h"

namespace patch {

/// A script may answer with a section: a chain of steps whose native calls are described, and made
/// between the steps, without the script lock. Any thread.
bool isSection(const ScriptValue& value);
/// Runs a section to its end and gives its value; any other value comes back unchanged.
ScriptValue checkAndRunSection(const ScriptValue& value);

}  // namespace patch
