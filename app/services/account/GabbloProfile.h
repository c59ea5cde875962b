#pragma once

#include <QVariantMap>
#include <functional>

#include "platform/foundation/Error.h"

namespace account {

using ProfileHandler = std::function<void(const QVariantMap& profile, const platform::Error&)>;

/// Asks the chat platform for a user's "nickname" and "headimgurl", with a fresh access token that
/// is not kept. Any thread; the handler is called once, on main.
void fetchGabbloProfile(const QString& openId, const QString& refreshToken, ProfileHandler handler);

}  // namespace account
