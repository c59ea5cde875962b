#pragma once

#include "service/web/Web.h"

namespace service {

/// Keeps the reports of the chat app's SDK in reports/chat-events, as JSON. The file
/// "chat-analytics.json" in the cloud's folder, if there is one, is the response to each: the place
/// for an online configuration.
extern const WebService kChatEventCollector;

/// The pages on which a user without the chat app authorises a sign-in. The SMS code goes to the
/// file chat/sms-outbox.txt in the cloud's folder.
extern const WebService kChatAuthPages;

}  // namespace service
