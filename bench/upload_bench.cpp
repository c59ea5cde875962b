// links: sdk_transfer_upload_testing
//
// Uploads of 1 GB and of 1,000 small files over loopback, and the digests of 1 GB, each beside what
// curl and the digest alone need for the same bytes in the same run.
#include <sys/socket.h>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Format.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "base/net/LoopbackServer.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "sdk/transfer/upload/testing/FakeApplication.h"
#include "sdk/transfer/upload/xpRESTfulSDK.h"

namespace {

constexpr int64_t kBlock = 524'288;
constexpr int64_t kBlocks = 2048;
constexpr int64_t kSize = kBlock * kBlocks;

/// What the service says to a request, without a look at its blocks.
std::string answerTo(const std::string& head) {
  static std::atomic<int64_t> next{0};
  if (head.find("method=createfile") != std::string::npos) {
    if (head.find("filesize=" + std::to_string(kSize)) == std::string::npos) {
      return R"({"uploadstate": 2})";
    }
    next = 3;
    return R"({"ukeyid": "k", "channels": [{"id": 1, "offset": 0}, {"id": 2, "offset": 524288},
              {"id": 3, "offset": 1048576}]})";
  }
  const int64_t block = next++;
  if (block == kBlocks + 2) return R"({"uploadstate": 2})";
  if (block >= kBlocks) return R"({"uploadstate": 3})";
  return base::format("{\"channel\": {\"id\": 1, \"offset\": %lld}}",
                      static_cast<long long>(block * kBlock));
}

/// Reads bodies and forgets them, so that the senders are measured and not the service.
void serve(base::Connection& peer) {
  std::vector<char> bytes(1 << 20);
  while (const auto head = peer.readUntil("\r\n\r\n")) {
    const size_t at = head->find("Content-Length: ");
    if (at == std::string::npos) return;
    int64_t left = std::atoll(head->c_str() + at + 16);
    if (head->find("100-continue") != std::string::npos) {
      peer.write("HTTP/1.1 100 Continue\r\n\r\n");
    }
    left -= static_cast<int64_t>(peer.readSome().size());
    while (left > 0) {
      const ssize_t count = ::recv(peer.descriptor(), bytes.data(), bytes.size(), 0);
      if (count <= 0) return;
      left -= count;
    }
    const std::string body = answerTo(*head);
    peer.write("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" +
               body);
  }
}

/// Files on the disk, as the phone has them.
class Disk final : public FakeApplication {
 public:
  Disk() : FakeApplication({}) {}
  std::unique_ptr<xpRESTfulFile> createFile(const std::string& path) override {
    return std::make_unique<File>(path);
  }
  void traceLogEx(const LogLine&) override {}

 private:
  class File final : public xpRESTfulFile {
   public:
    explicit File(const std::string& path) : file_(base::File::open(path, base::FileMode::read)) {}
    bool openFile() override { return file_.has_value(); }
    bool closeFile() override { return true; }
    bool readFile(char* buffer, uint64_t& length, int64_t offset) override {
      const auto count = file_->readAt(offset, buffer, length);
      length = count.value_or(0);
      return count.has_value();
    }
    int64_t getFileLength() override { return file_->size(); }

   private:
    const std::optional<base::File> file_;
  };
};

}  // namespace

int main() {
  const base::testing::TempFolder folder;
  const std::string film = (folder / "film").string();
  {
    const auto file = base::File::open(film, base::FileMode::write);
    const std::string block = base::random().bytes(kBlock);
    for (int64_t i = 0; i < kBlocks; ++i)
      if (!file->write(block)) std::abort();
  }
  const auto disk = std::make_shared<Disk>();
  xpRESTfulSDK::init({}, disk);

  const base::LoopbackServer server(serve);
  const std::string host = "127.0.0.1:" + std::to_string(server.port());
  xpRESTfulSDK::setHosts(host, "");
  const auto digestsOf = [](const std::string& path) {
    std::vector<std::string> hex;
    for (const auto& digest : xpRESTfulSDK::calcSHA(path)) hex.push_back(base::toHex(digest));
    return hex;
  };
  const auto upload = [&](const std::string& path, const std::vector<std::string>& sha) {
    const std::string id =
        xpRESTfulSDK::createXpUploadTask({.uin = 1, .descriptor = path, .sha = sha});
    xpRESTfulSDK::startTask(id);
    base::wait([&] { return disk->end(id).has_value(); });
    if (disk->end(id)->code != 0) std::abort();
  };
  const std::string curl = "curl -s -o /dev/null -H 'Expect:' ";
  const auto digests = digestsOf(film);
  compare(
      "upload of 1 GB", "curl", [&] { upload(film, digests); },
      [&] { run(curl + "-F data=@" + film + " " + host + "/"); });

  constexpr int kFiles = 1000;
  std::string list;
  for (int i = 0; i < kFiles; ++i) {
    const std::string path = (folder / std::to_string(i)).string();
    if (!base::replaceFile(path, base::random().bytes(10'000), base::Durable::process))
      std::abort();
    list += "url=" + host + "/\nform=\"data=@" + path + "\"\noutput=/dev/null\nnext\n";
  }
  if (!base::replaceFile(folder / "list", list.substr(0, list.size() - 5))) std::abort();
  compare(
      "1,000 files of 10 KB", "curl",
      [&] {
        for (int i = 0; i < kFiles; ++i) {
          const std::string path = (folder / std::to_string(i)).string();
          upload(path, digestsOf(path));
        }
      },
      [&] { run("curl -s -K " + (folder / "list").string()); });
  std::printf("memory %.0f MB\n", megabytes());

  // Last, because the limit needs all of the video in memory.
  const std::string bytes = base::readFile(film, kSize).value();
  compare(
      "block digests of 1 GB", "SHA-1 alone", [&] { xpRESTfulSDK::calcSHA(film); },
      [&] { base::sha1(bytes); });
}
