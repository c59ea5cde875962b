#pragma once

#include <fcntl.h>
#include <sys/stat.h>

#include "app/services/account/AccountStartup.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "base/Files.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "platform/foundation/files/Folders.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "service/home/HomeCloud.h"

/// The app's lower layers, signed in at a real service in this process. Call off the main thread.

inline constexpr uint64_t kUser = 700'100;

inline void onMain(const base::Block& block) {
  const base::Signal done;
  base::postToMain([&, done] {
    block();
    done.raise();
  });
  done.wait();
}

/// Files that are photos by name only.
inline void writePhotos(const std::string& prefix, int count, size_t bytes, int64_t firstSecond,
                        int64_t secondsApart = 1) {
  const std::filesystem::path folder = platform::photosFolder().toStdString();
  const std::string filler(bytes, 'p');
  for (int number = 0; number < count; ++number) {
    const std::filesystem::path path = folder / (prefix + std::to_string(number) + ".jpg");
    const auto file = base::File::open(path, base::FileMode::write);
    const timespec time{firstSecond + number * secondsApart, 0};
    const timespec times[2] = {time, time};
    if (!file || !file->write(base::random().bytes(16) + filler)) std::abort();
    ::utimensat(AT_FDCWD, path.c_str(), times, 0);
  }
}

inline void signIn(service::HomeCloud& home) {
  const base::Signal done;
  const QString code = QString::fromStdString(home.access().authorise(kUser));
  onMain([&] {
    account::startCloudAccess();
    NewQelSdkHelper::sharedInstance()->setLogLevel(-1);
    tasks::startTransfers();
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::authorized);
    ZVLoginManager::sharedInstance()->loginWithGabbloCode(code, [=](auto&&...) { done.raise(); });
  });
  done.wait();
}
