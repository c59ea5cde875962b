#pragma once

#include <QString>

#include "platform/foundation/text/Url.h"

/// Facts of the phone and of links as short texts. Any thread.

/// "wifi", "3G/4G", or "unknow" without a network.
QString getNetworkType();
/// A decimal number that is the same in every run.
QString hashString(const platform::Url& url);
