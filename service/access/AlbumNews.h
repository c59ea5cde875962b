#pragma once

namespace service {

class AccessServer;
class Cloud;

/// From now on a member's phones get a push when one of their shared albums becomes unread. The
/// server must live as long as the cloud is used.
void pushAlbumNews(Cloud& cloud, AccessServer& server);

}  // namespace service
