#include "service/content/Content.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/testing/TempFolder.h"
#include "service/content/DownloadEndpoint.h"
#include "service/content/UploadEndpoint.h"

namespace service {
namespace {

constexpr int64_t kSize = 1'500'000;  // three blocks
constexpr size_t kBlock = 524'288;

/// Speaks the protocols by hand.
class ContentTest : public ::testing::Test {
 protected:
  ContentRights rights() {
    return {.upload = [this](const std::string& key) -> std::optional<Upload> {
              if (key != "key") return std::nullopt;
              return Upload{7, base::sha1(film_), kSize};
            },
            .finishUpload = [this](const std::string&) { return ++finished_ > 0; },
            .download = [this](const std::string&,
                               const std::string&) { return std::optional(download_); }};
  }

  static std::string post(Content& content, const std::string& query, const std::string& field,
                          const std::string& json, const std::string& data) {
    base::HttpRequest request{"POST", "/fileup/zelvar?" + query, {}, {}};
    request.headers.emplace("Content-Type", "multipart/form-data; boundary=\"b\"");
    const std::string name = "--b\r\ncontent-disposition: form-data; name=\"";
    request.body = name + field + "\"\r\n\r\n" + json + "\r\n";
    if (!data.empty()) request.body += name + "data\"\r\n\r\n" + data + "\r\n";
    request.body += "--b--";
    return content.uploads().answer(request, std::nullopt).body;
  }

  /// The list of the film's blocks, as a client makes it.
  std::string blockList() const {
    std::string blocks;
    base::Sha1 sha1;
    for (size_t at = 0; at < film_.size(); at += kBlock) {
      const std::string block = film_.substr(at, kBlock);
      sha1.add(block);
      const bool last = at + kBlock >= film_.size();
      std::string state = last ? sha1.finish() : sha1.chainingValue();
      for (size_t i = 0; !last && i < state.size(); i += 4) {
        std::swap(state[i], state[i + 3]);
        std::swap(state[i + 1], state[i + 2]);
      }
      blocks += (at ? ", " : "") + ("{\"offset\": " + std::to_string(at)) + ", \"sha\": \"" +
                base::toHex(state) + "\", \"size\": " + std::to_string(block.size()) + "}";
    }
    return "[" + blocks + "]";
  }

  std::string announce(Content& content, const std::string& key = "key") const {
    return post(content,
                "method=createfile&uin=7&filesha=" + base::toHex(base::sha1(film_)) +
                    "&filesize=" + std::to_string(film_.size()),
                "jsoncreate",
                "{\"blocks\": " + blockList() + ", \"uploadkey\": \"" + base::toHex(key) + "\"}",
                "");
  }

  /// Sends the block with the upload key of the announcement's answer.
  static std::string send(Content& content, const std::string& answer, int channel, size_t block,
                          const std::string& bytes) {
    const size_t at = answer.find("\"ukeyid\": \"") + 11;
    return post(content, "method=upload", "json",
                "{\"channel\": {\"id\": " + std::to_string(channel) +
                    ", \"offset\": " + std::to_string(block * kBlock) + "}, \"ukeyid\": \"" +
                    answer.substr(at, answer.find('"', at) - at) + "\"}",
                bytes);
  }

  std::string block(size_t number) const { return film_.substr(number * kBlock, kBlock); }

  static ServedFile get(Content& content, const std::string& range) {
    base::HttpRequest request{"GET", "/film", {}, {}};
    if (!range.empty()) request.headers.emplace("Range", range);
    return content.downloads().answer(request, std::nullopt);
  }

  const std::string film_ = base::random().bytes(kSize);
  const base::testing::TempFolder folder_;
  int finished_ = 0;
  Download download_;
};

void expectIn(const std::string& answer, const std::string& part) {
  EXPECT_NE(answer.find(part), std::string::npos) << answer;
}

TEST_F(ContentTest, TakesBlocksOnlyAsAnnouncedAndGoesOnAfterAKill) {
  {
    Content content(folder_.path(), rights());
    expectIn(announce(content, "stolen"), "\"retcode\": -102");
    const std::string answer = announce(content);
    expectIn(answer, "{\"id\": 3, \"offset\": 1048576}");
    std::string damaged = block(1);
    damaged[1000] ^= 1;
    expectIn(send(content, answer, 2, 1, damaged), "\"retcode\": -103");
    expectIn(send(content, answer, 2, 1, block(0)), "\"retcode\": -103");
    expectIn(send(content, answer, 9, 0, block(0)), "\"retcode\": -101");
    expectIn(send(content, answer, 2, 1, block(1)), "\"uploadstate\": 3");
  }
  Content content(folder_.path(), rights());
  const std::string answer = announce(content);
  expectIn(answer, "\"uploadeddatalen\": 524288");
  expectIn(send(content, answer, 1, 0, block(0)), "\"uploadstate\": 3");
  EXPECT_EQ(finished_, 0);
  expectIn(send(content, answer, 2, 2, block(2)), "\"uploadstate\": 2");
  EXPECT_EQ(finished_, 1);
  EXPECT_TRUE(content.read(base::sha1(film_)) == film_);
  expectIn(announce(content), "\"uploadstate\": 2");
}

TEST_F(ContentTest, GivesTheRangesThatExist) {
  Content content(folder_.path(), rights());
  download_.sha = content.add("0123456789");
  const struct {
    const char* range;
    int status;
    int64_t from;
    int64_t length;
  } cases[] = {
      {"", 200, 0, 10},          {"bytes=0-", 206, 0, 10},  {"bytes=4-6", 206, 4, 3},
      {"bytes=4-99", 206, 4, 6}, {"bytes=-3", 206, 7, 3},   {"bytes=10-", 416, 0, 0},
      {"bytes=6-4", 416, 0, 0},  {"bytes=soon", 416, 0, 0},
  };
  for (const auto& [range, status, from, length] : cases) {
    const ServedFile served = get(content, range);
    EXPECT_EQ(served.head.status, status) << range;
    EXPECT_EQ(served.from, from) << range;
    EXPECT_EQ(served.length, length) << range;
  }
  EXPECT_EQ(get(content, "bytes=10-").head.headers.find("Content-Range")->second, "bytes */10");
}

TEST_F(ContentTest, ThumbnailsFitTheirSquare) {
  Content content(folder_.path(), rights());
  QByteArray png;
  QBuffer buffer(&png);
  buffer.open(QIODevice::WriteOnly);
  QImage picture(900, 300, QImage::Format_RGB32);
  picture.fill(Qt::red);
  picture.save(&buffer, "PNG");
  download_ = {.sha = content.add(png.toStdString()), .thumbnailSize = 90};
  const QImage small = QImage::fromData(QByteArray::fromStdString(get(content, "").head.body));
  EXPECT_EQ(small.size(), QSize(90, 30));
  EXPECT_GT(small.pixelColor(5, 5).red(), 240);
  download_.sha = content.add("no picture");
  EXPECT_EQ(get(content, "").head.status, 404);
}

}  // namespace
}  // namespace service
