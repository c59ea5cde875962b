#include "sdk/login/store/log/ErrorLogReport.h"

#include "base/Bytes.h"
#include "base/Inflate.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/net/HttpClient.h"
#include "sdk/login/store/AuthexWording.h"
#include "sdk/login/store/log/DayLogFile.h"
#include "sdk/login/store/log/UploadLogFile.h"
#include "sdk/login/store/tests/StoreFixture.h"
#include "sdk/login/wire/Primitives.h"

namespace {

using namespace std::chrono_literals;
namespace files = platform::files;

struct RecordingTransport : platform::HttpTransport {
  std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue) override {
    requests << request;
    queue.async([events] {
      events.response({.status = 200});
      events.end({});
    });
    return nullptr;
  }
  QList<platform::HttpRequest> requests;
};

class ErrorLogReportTest : public StoreFixture {
 protected:
  static QString todaysPath() {
    return DayLogFile().pathOfDay(ErrorLogReport::dayText(base::clock().wallSeconds()));
  }
  /// The lines of each batch in today's file.
  QList<QByteArrayList> batches() {
    QByteArray file;
    run([&] { file = files::read(todaysPath()).value_or(QByteArray()); });
    QList<QByteArrayList> all;
    for (base::ByteReader in(viewOf(file)); !in.atEnd();) {
      all << bytesOf(*base::inflate(in.takeCounted<uint32_t>(), 1 << 20)).trimmed().split('\n');
    }
    return all;
  }
};

TEST_F(ErrorLogReportTest, PatternsTakeAnyWidthAndNeverPrintBytes) {
  EXPECT_EQ(authexFormat("%#x %lu %d %02X %@ %s %@!", {uint8_t{255}, uint64_t{1} << 63, -2, 10,
                                                       QString(), "%d", QByteArray("secret")}),
            "0xff 9223372036854775808 -2 0A (null) %d <6 bytes>!");
}

TEST_F(ErrorLogReportTest, LinesAreWrittenOnceAndInOrder) {
  afterRestart([] {
    authexTrace("not admitted");
    for (int line = 0; line < 130; ++line) authexInfo("line %d", line);
  });
  machine.runFor(4s);
  ASSERT_EQ(batches().size(), 1);
  machine.runFor(2s);
  run([] {
    for (int line = 130; line < 350; ++line) authexInfo("line %d", line);
    ErrorLogReport::singleton()->syncLog();
  });
  int next = 0;
  QList<qsizetype> sizes;
  for (const QByteArrayList& batch : batches()) {
    sizes << batch.size();
    for (const QByteArray& line : batch) {
      EXPECT_TRUE(line.endsWith("[(null)] line " + QByteArray::number(next++))) << line.data();
    }
  }
  EXPECT_EQ(sizes, (QList<qsizetype>{100, 30, 100, 100, 20}));
}

TEST_F(ErrorLogReportTest, AFileLastsAWeekAndUpToOneMebibyte) {
  QString path;
  const auto logOneLine = [] {
    authexInfo("a line");
    ErrorLogReport::singleton()->syncLog();
  };
  // Files are dated by the machine's own clock.
  const int64_t now = QDateTime::currentMSecsSinceEpoch();
  machine.setWallMs(now);
  afterRestart([&] {
    path = todaysPath();
    files::replace(path, QByteArray(0xFFFFF, 'x'));
    logOneLine();
    EXPECT_EQ(files::size(path), 0);
  });
  for (const int days : {6, 8}) {
    machine.setWallMs(now + days * 86'400'000LL);
    afterRestart(logOneLine);
    EXPECT_EQ(files::exists(path), days == 6);
  }
}

TEST_F(ErrorLogReportTest, EachDayHasItsFileWhileTheWindowStaysOpen) {
  const auto logOneLine = [] {
    authexInfo("a line");
    ErrorLogReport::singleton()->syncLog();
  };
  afterRestart(logOneLine);
  machine.runFor(24h);
  run(logOneLine);
  EXPECT_EQ(batches().size(), 1) << "today";
}

TEST_F(ErrorLogReportTest, APackageTravelsOnlyWhereNobodyCanReadAlong) {
  const std::pair<const char*, int> servers[] = {{"https://log.example", 1},
                                                 {"http://127.0.0.1:9", 1},
                                                 {"http://127.0.0.1:8", 0},
                                                 {"http://log.example", 0},
                                                 {"", 0}};
  deployment.setText("web.origin", "http://127.0.0.1:9");
  for (const auto& [url, posts] : servers) {
    const auto transport = std::make_shared<RecordingTransport>();
    deployment.setText("login.log.url", url);
    afterRestart([&] {
      platform::setDeployment(deployment);
      platform::HttpClient::setSharedTransport(transport);
      EXPECT_EQ(ErrorLogReport::singleton()->uploadLogWithDay("19990101"), -544);
      authexInfo("a line");
      EXPECT_EQ(ErrorLogReport::singleton()->uploadLog(), 0);
    });
    machine.run();
    EXPECT_EQ(transport->requests.size(), posts) << url;
  }
}

TEST_F(ErrorLogReportTest, AnUploadNamesWhoIsSignedInNow) {
  const auto transport = std::make_shared<RecordingTransport>();
  deployment.setText("login.log.url", "https://log.example");
  afterRestart([&] {
    platform::HttpClient::setSharedTransport(transport);
    for (const char* const account : {"86-13800000000", "700123", "somebody", "700124"}) {
      ErrorLogReport::singleton()->setUserAccount(account);
    }
    authexInfo("a line");
    ErrorLogReport::singleton()->uploadLog();
  });
  machine.run();
  ASSERT_EQ(transport->requests.size(), 1);
  const QByteArray package = transport->requests[0].body;
  const QByteArray middle = AuthexUlvoDecrypt(package.mid(16), package.left(16)).value();
  EXPECT_EQ(base::ByteReader(viewOf(middle)).read<uint32_t>(), 700124u);
}

TEST_F(ErrorLogReportTest, APackageHasItsLayout) {
  afterRestart([] {
    const UploadLogFile::Ticket st{.sig = "st", .sigKey = ticket("ST", 2).sigKey};
    const QByteArray package =
        UploadLogFile::makeLogPkg(UploadLogFile::Type::dayFile, "abc", 1, 2, st, 3);
    const QByteArray middle = *AuthexUlvoDecrypt(package.mid(16), package.left(16));
    EXPECT_EQ(middle.left(12), QByteArray::fromHex("00000001 00000002 0002 7374"));
    EXPECT_EQ(AuthexUlvoDecrypt(middle.mid(12), st.sigKey),
              QByteArray::fromHex("67892345 00000000 00000024 00000001 00000002 00000003 01"
                                  "0000000000000000 616263"));
  });
}

TEST_F(ErrorLogReportTest, WordingsFollowTheLanguageAtOnce) {
  afterRestart([] {
    for (const auto& [lang, text] : {std::pair(0, "确定"), {1028, "確定"}, {1033, "OK"}}) {
      info().lang = lang;
      EXPECT_EQ(wording(kWordingOK), text);
    }
  });
}

}  // namespace
