#pragma once

#include <memory>

class QelContext;
class QelRequest;

/// The server has to hear of every sign-out, since tokens that nobody ends are good for months. So
/// the keychain keeps the login's ticket until it has, and the server is told every minute: also
/// after a restart, and while somebody else is signed in. Both on the SDK task.
namespace qel {

/// The request's callback hears how the first try ends, and the phone "QelLogoutEnded" with the
/// "uid".
void tellOfSignOut(QelContext& context, const std::shared_ptr<QelRequest>& logoff);
/// Those that earlier starts have left.
void tellOfEarlierSignOuts(QelContext& context);

}  // namespace qel
