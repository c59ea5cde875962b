#pragma once

#include <QByteArray>
#include <QString>

/// The partners' apps, which take shares and can sign a user in. Main thread.
namespace partners {

enum class App { kx, gabblo };
enum class Destination { kxChat, tovra, gabbloChat, gabbloTimeline };

/// A picture when it has image data, else a link card.
struct Message {
  QString title;
  QString description;
  QString url;
  QByteArray thumbData;
  QByteArray imageData;
};

inline constexpr int kSent = 0;
/// The message breaks a limit of the app, or the app did not open.
inline constexpr int kRefused = -1;
inline constexpr int kNotInstalled = -1001;
inline constexpr int kTooOld = -1002;

bool isInstalled(App app);
/// Installed, and in a version that takes requests from other apps.
bool supportsApi(App app);
/// The deployment names the page; without one nothing opens.
void openStorePage(App app);
/// kSent, or why not.
int send(Destination destination, const Message& message);
/// Tells the user what the partner's app has answered to a share that was not given up.
void showResult(bool isShared);

}  // namespace partners
