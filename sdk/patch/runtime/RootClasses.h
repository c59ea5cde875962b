#pragma once

#include "sdk/patch/runtime/Runtime.h"

/// The classes that every program has: the root, texts, collections, blocks and exceptions. Texts
/// and collections are values: they never change and have no identity. Any thread.
namespace patch {

void addRootClasses(Runtime& runtime);
/// For a variant that holds no Object.
QString valueClassName(const QVariant& value);

}  // namespace patch
