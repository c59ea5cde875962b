#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

namespace companions {

/// Asks the control interface of the cloud at home for something of its sample user, such as
/// "authorise". Answers on main, with nothing when the cloud refuses or cannot be reached.
void askCloudAtHome(const QByteArray& what, std::function<void(const QByteArray&)> done);

/// What a partner app asks before a sign-in. Whoever has registered here is not its user.
QString signInQuestion();

}  // namespace companions
