#pragma once

#include "service/web/Web.h"

namespace service {

/// What a signed-in client asks beside the long connection.

/// The chat platform's token and profile pages, for accounts that sign in through the chat app.
extern const WebService kChatPlatform;
/// Takes the reports on the quality of downloads, and keeps them with the other reports.
extern const WebService kQualityCollector;

}  // namespace service
