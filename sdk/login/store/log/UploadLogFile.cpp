#include "sdk/login/store/log/UploadLogFile.h"

#include "base/Bytes.h"
#include "base/Process.h"
#include "platform/net/HttpClient.h"
#include "platform/net/TrustedUrl.h"
#include "sdk/login/store/LoginDeployment.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/wire/Primitives.h"

namespace UploadLogFile {
namespace {

constexpr uint32_t kMagic = 0x67892345;
constexpr uint32_t kHeadSize = 33;

struct UploadQueue {
  const platform::Queue queue{"com.authex.uploadlog"};
};

bool post(const QByteArray& package) {
  const QString url =
      base::shared<LoginDeployment>()->text("login.log.url") + "/cgi-bin/authex_proxy_log";
  int status = 0;
  if (platform::isTrustedUrl(url)) {
    const auto [response, error] = platform::HttpClient().fetchAndWait(
        {.method = "POST", .url = url, .body = package, .followRedirects = false});
    if (!error) status = response.status;
  }
  const bool succeeded = status >= 200 && status <= 299;
  authexTrace("AuthexSDK.UploadLogFile: upload %s http response.statusCode: %ld",
              succeeded ? "success." : "err!!!", status);
  return succeeded;
}

}  // namespace

QByteArray makeLogPkg(Type type, const QByteArray& data, uint32_t uin, uint32_t appid,
                      const std::optional<Ticket>& st, int64_t createTime) {
  base::ByteWriter plain;
  plain.write<uint32_t>(kMagic).write<uint32_t>(0);
  plain.write<uint32_t>(static_cast<uint32_t>(data.size()) + kHeadSize);
  plain.write<uint32_t>(uin).write<uint32_t>(appid);
  plain.write<uint32_t>(static_cast<uint32_t>(createTime));
  plain.write<uint8_t>(static_cast<uint8_t>(type)).write<uint64_t>(0);
  plain.write(viewOf(data));

  const QByteArray key = st ? st->sigKey : base::shared<LoginDeployment>()->logUploadKey();
  base::ByteWriter middle;
  middle.write<uint32_t>(uin).write<uint32_t>(appid);
  middle.writeCounted<uint16_t>(st ? viewOf(st->sig) : std::string_view());
  middle.write(viewOf(AuthexUlvoEncrypt(bytesOf(plain.bytes()), key)));

  const QByteArray outerKey = AuthexRandStr(16);
  return outerKey + AuthexUlvoEncrypt(bytesOf(middle.bytes()), outerKey);
}

void uploadLogPkg(const QByteArray& package, std::function<void(bool)> done) {
  base::shared<UploadQueue>()->queue.async([package, done = std::move(done)] {
    const bool succeeded = post(package);
    if (done) done(succeeded);
  });
}

}  // namespace UploadLogFile
