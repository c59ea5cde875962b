#pragma once

#include <QByteArray>
#include <functional>
#include <optional>

/// Packs a day's log or a report of logins and posts it to the log server. Any thread.
namespace UploadLogFile {

enum class Type : uint8_t { processReport = 0, dayFile = 1 };
/// The user's ticket "ST".
struct Ticket {
  QByteArray sig;
  QByteArray sigKey;
};

/// The data is encrypted with the ticket's key, or without one with the deployment's.
QByteArray makeLogPkg(Type type, const QByteArray& data, uint32_t uin, uint32_t appid,
                      const std::optional<Ticket>& st, int64_t createTime);

/// Returns at once; posts go out one at a time, and `done` runs on their queue. The package alone
/// hides nothing from who reads along, so it travels over HTTPS or to this machine only.
void uploadLogPkg(const QByteArray& package, std::function<void(bool succeeded)> done = {});

}  // namespace UploadLogFile
