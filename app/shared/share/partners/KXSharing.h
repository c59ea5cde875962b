#pragma once

#include "app/shared/share/partners/PartnerApps.h"
#include "platform/foundation/text/Url.h"

/// The app's side of the KX open platform. Main thread.
namespace partners::kx {

/// Info.plist declares the three schemes that follow from it.
inline constexpr auto kAppId = "1000200300";
inline constexpr auto kMessengerScheme = "KX3B9DD86C";
inline constexpr auto kPlatformScheme = "marvane1000200300";
inline constexpr auto kContentScheme = "marvane1000200300.content";

/// Once in a run, before the first share; it also asks the platform how to share.
void registerApp();
int send(Destination destination, const Message& message);
/// Those that a share has opened over the app.
void closePages();
/// The result of a share is logged; the messenger has shown it already. A request for content
/// is taken and left unanswered: the app offers none.
bool handleOpenURL(const platform::Url& url);

}  // namespace partners::kx
