#pragma once

#include "sdk/patch/engine/ScriptValue.h"

/// Classes and methods that scripts define or replace. They stay until the program ends; a reset
/// makes the script functions call the originals. Under the script lock; the methods themselves are
/// called on any thread.
namespace patch {

/// Before a selector, it names the native method that a script has replaced.
inline const QString kOriginalPrefix = QStringLiteral("ORIG");

/// The declaration is "Name:Superclass<Protocol,Protocol>"; each table maps a method's name to
/// [parameter count, function]. Gives the class name. Throws Exception for a malformed encoding.
QString defineClass(const QString& declaration, const ScriptValue& instanceMethods,
                    const ScriptValue& classMethods);
/// The script functions in force.
ScriptValues allPatchFunctions();

}  // namespace patch
