#pragma once

#include "sdk/patch/engine/ScriptValue.h"

/// Closures across the bridge, in both directions. Any thread.
namespace patch {

/// The native block that calls the script function, by its "argTypes" and "retType"; nil for more
/// than four parameters. A function that stands for a native block gives that block.
QVariant genCallbackBlock(const ScriptValue& function);
/// Calls a native block with a script's array of arguments.
ScriptValue JTRunOCBlock(const QVariant& block, const ScriptValue& arguments);

}  // namespace patch
