#pragma once

#include "service/web/Web.h"

/// The small HTTP services. Each lies in a file of its own, and Web.cpp starts them all.
namespace service {

struct WebService {
  /// Null for one whose address phones know otherwise.
  void (*describe)(base::Deployment& deployment, const std::string& origin);
  void (*add)(Web& web);
};

// What people open.

/// The plain pages behind a share link, for anybody who has its address.
extern const WebService kSharePage;
/// The fixed pages to which phones lead: help, activity, store pages, tips, a sample article. One
/// table holds them all.
extern const WebService kProductPages;
/// Pictures that the client shows: behind the welcome, beside the tip for a full disk, and for a
/// folder that is saved from a link.
extern const WebService kProductPictures;
inline constexpr auto kFolderPicture = "/pictures/folder.png";
/// The picture of each user: the first letter of their name, or the end of their phone number, on a
/// colour of their own.
extern const WebService kAvatars;

// Partners.

/// The chat platform's token and profile pages, for accounts that sign in through the chat app.
extern const WebService kChatPlatform;
/// The pages on which a user without the chat app authorises a sign-in. The SMS code goes to the
/// file chat/sms-outbox.txt in the cloud's folder.
extern const WebService kChatAuthPages;
/// Plays the KX open platform for one made-up user, who has no account in the cloud: settings,
/// reports, share and login pages, the API. What is posted goes to reports/openplatform.
extern const WebService kOpenPlatform;
/// The page on which a user authorises an office app, its agreement, and the documents for the apps
/// that have been authorised.
extern const WebService kOfficePages;

// What is published to phones.

/// Campaigns, from the folder "operations" in the cloud's folder; a missing file is an empty board.
/// Phones go on showing the splash that they have until its "end": to take it back, set that to a
/// time that has passed, and leave the file there.
///
///   BOARD.json   the items of a strategy board, as a list: 2491.json for the rating prompt
///   splash.json  the splash: "id", "picture" (a file beside it), "link", "milliseconds", and
///                "start" and "end" in seconds since 1970
///
/// The counts that phones report of a splash are kept in reports/splash.
extern const WebService kOperations;
/// Answers the phones' check for hot patches at /offline/check, and serves the packages.
extern const WebService kPatches;

// What phones report.

/// Keeps crashes and hangs in reports/crashes and usage summaries in reports/usage. The file
/// "crash-strategy" in the cloud's folder, of "name = value" lines, changes what phones are told:
/// "enable = 0" switches capture off, other names go into the strategy's values.
extern const WebService kCrashCollector;
/// Takes the statistics of requests, transfers and taps, and keeps none: nobody reads them, and
/// each photo brings several.
extern const WebService kStatistics;
/// Keeps no events of the chat app's SDK either. The file "chat-analytics.json" in the cloud's
/// folder, if there is one, is the response to each report: the place for an online configuration.
extern const WebService kChatEventCollector;

}  // namespace service
