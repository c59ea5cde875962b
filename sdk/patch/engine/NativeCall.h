#pragma once

#include "sdk/patch/engine/ScriptValue.h"
#include "sdk/patch/runtime/Class.h"

namespace patch {

/// A script's call of a native method, to be made at once or by a section.
struct NativeCall {
  /// Nil for a call of a class.
  QVariant receiver;
  QString className;
  /// As the script wrote it.
  QString methodName;
  QVariantList arguments;
  bool isSuper = false;
  /// The class of the script method that makes the call on `self`, if one does. Super and ORIG
  /// calls start there: from the receiver's class they could reach that method again.
  QString runningClass;
};

/// Gives the result in script form. A call that cannot be made is reported, and gives nil. Runs on
/// the calling thread.
ScriptValue callSelector(const NativeCall& call);

/// "a_b" gives "a:b:", "a__b" with one parameter "a_b:".
QString JTNameRule(const QString& name, qsizetype parameterCount);

}  // namespace patch
