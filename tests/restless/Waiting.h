#pragma once

#include <QStringList>

namespace restless {

/// What on the screen tells a person to wait: a turning spinner, or words such as "loading". Main
/// thread.
QStringList signsOfWaiting();

}  // namespace restless
