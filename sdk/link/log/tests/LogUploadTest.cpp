#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/log/QelLogReportManager.h"
#include "sdk/link/log/QelLogger.h"
#include "sdk/link/request/testing/TestLink.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

using NEWZMF_LOG::QelCmdLogUploadReq;
using NEWZMF_LOG::QelCmdReportLog;

/// A log server that keeps what it gets, and may refuse a piece.
class LogUploadTest : public ::testing::Test {
 protected:
  LogUploadTest() {
    link_.server.on("qel.reportlog", [this](const TestAccessServer::Request& request,
                                            TestAccessServer::Reply& reply) {
      QelCmdReportLog piece;
      EXPECT_EQ(UnpackGask(request.BusiBuff, piece), Gask::Ok);
      reply.response.BusiBuff.clear();
      if (piece.logInfos.front().offset >= refusesFrom_) reply.response.QelCode = 7;
      received_ += piece.logInfos.front().data;
      titles_.push_back(piece.title);
      feedback_ = piece.feedbackContent;
      suid_ = piece.suid;
    });
    uploads_ = std::make_shared<QelLogReportManager>(&link_.context);
    uploads_->init();
  }

  LogUploadInfo jobFor(const std::string& path) const {
    LogUploadInfo info;
    info.ip = "127.0.0.1";
    info.port = server_.port();
    info.filePath = path;
    info.feedbackTitle = "slow";
    info.batchId = ++lastBatch_;
    return info;
  }
  template <class Read>
  auto onTask(Read read) {
    decltype(read()) value{};
    CXPTaskBase::RunAndWait(link_.context.task, link_.context.task, [&] { value = read(); });
    return value;
  }
  /// What the phone is told of the next upload that ends: 0 is success, -1 nothing.
  int result() {
    const auto count = [this] { return link_.phone->notifications.size(); };
    const bool ended =
        base::wait([&] { return onTask(count) > results_; }, std::chrono::seconds(30));
    ++results_;
    return ended ? std::get<int>(onTask([this] { return link_.phone->lastObject; })) : -1;
  }
  size_t waiting() {
    return onTask([this] { return link_.context.configManager->logUploadList.size(); });
  }
  void setNetwork(const std::string& status) {
    onTask([&] { return link_.phone->facts["networkstatus"] = status; });
    link_.context.notificationCenter->postNotification(QelReachabilityChanged);
  }

  int32_t refusesFrom_ = INT32_MAX;
  std::string received_;
  std::vector<std::string> titles_;
  std::string feedback_;
  std::string suid_;
  size_t results_ = 0;
  mutable uint32_t lastBatch_ = 0;

  TestLink link_;
  base::HttpServer server_{[this](const base::HttpRequest& request, base::Connection&) {
    const auto response = link_.server.receive(request.body);
    return std::optional(base::HttpResponse{.body = response.frames.front().bytes});
  }};
  std::shared_ptr<QelLogReportManager> uploads_;
};

TEST_F(LogUploadTest, SevenMillionBytesArriveInThreePieces) {
  const std::string bytes = base::random().bytes(7'000'000);
  ASSERT_TRUE(base::replaceFile(link_.folder / "film.log", bytes));
  uploads_->beginUploadLog(jobFor((link_.folder / "film.log").string()));
  EXPECT_EQ(result(), 0);
  EXPECT_TRUE(received_ == bytes) << received_.size() << " bytes arrived";
  EXPECT_EQ(titles_, (std::vector<std::string>{"1-3 slow", "2-3 slow", "3-3 slow"}));
  EXPECT_TRUE(std::filesystem::exists(link_.folder / "film.log")) << "the person's own file stays";
}

TEST_F(LogUploadTest, ALongComplaintGoesWithTheLog) {
  ASSERT_TRUE(base::replaceFile(link_.folder / "a.log", "text"));
  LogUploadInfo job = jobFor((link_.folder / "a.log").string());
  job.feedbackContent = std::string(20'000, 'x');
  uploads_->beginUploadLog(job);
  EXPECT_EQ(result(), 0);
  EXPECT_EQ(received_, "text");
  EXPECT_EQ(feedback_, job.feedbackContent);
}

TEST_F(LogUploadTest, ARefusedPieceIsAFailure) {
  ASSERT_TRUE(base::replaceFile(link_.folder / "a.log", std::string(4'000'000, 'a')));
  refusesFrom_ = 3'145'728;
  uploads_->beginUploadLog(jobFor((link_.folder / "a.log").string()));
  EXPECT_EQ(result(), 1);
  uploads_->beginUploadLog(jobFor((link_.folder / "missing.log").string()));
  EXPECT_EQ(result(), 1);
}

TEST_F(LogUploadTest, AFolderTravelsAsAnArchiveAndNothingIsOverwritten) {
  ASSERT_TRUE(base::replaceFile(link_.folder / "notes/a.txt", "one"));
  ASSERT_TRUE(base::replaceFile(link_.folder / "notes/deep/b.txt", "two"));
  ASSERT_TRUE(base::replaceFile(link_.folder / "notes.zip", "somebody's own"));
  uploads_->beginUploadLog(jobFor((link_.folder / "notes/").string()));
  EXPECT_EQ(result(), 0);
  EXPECT_TRUE(received_.starts_with("PK"));
  EXPECT_NE(received_.find("/deep/b.txt"), std::string::npos);
  EXPECT_EQ(base::readFile(link_.folder / "notes.zip"), "somebody's own");
  const auto isGone = [&] { return !std::filesystem::exists(link_.folder / "notes-2.zip"); };
  EXPECT_TRUE(base::wait(isGone, std::chrono::seconds(30)));
}

TEST_F(LogUploadTest, WhatCannotBeListedIsSkippedAndAnEmptyFileIsNoFailure) {
  namespace fs = std::filesystem;
  ASSERT_TRUE(base::replaceFile(link_.folder / "notes/a.txt", "one"));
  ASSERT_TRUE(base::replaceFile(link_.folder / "notes/closed/b.txt", "two"));
  fs::permissions(link_.folder / "notes/closed", fs::perms::none);
  uploads_->beginUploadLog(jobFor((link_.folder / "notes").string()));
  EXPECT_EQ(result(), 0);
  fs::permissions(link_.folder / "notes/closed", fs::perms::owner_all);

  received_.clear();
  ASSERT_TRUE(base::replaceFile(link_.folder / "empty.log", ""));
  uploads_->beginUploadLog(jobFor((link_.folder / "empty.log").string()));
  EXPECT_EQ(result(), 0);
  EXPECT_EQ(received_, "");
}

TEST_F(LogUploadTest, WhatIsNotUrgentWaitsForWifi) {
  ASSERT_TRUE(base::replaceFile(link_.folder / "a.log", "text"));
  LogUploadInfo patient = jobFor((link_.folder / "a.log").string());
  patient.priority = 1;
  LogUploadInfo urgent = patient;
  urgent.priority = 0;
  urgent.batchId = 77;

  setNetwork("1");
  onTask([&] { return link_.login->info[QelLoginInfoType::Suid] = "whose feedback it is"; });
  uploads_->beginUploadLog(patient);
  uploads_->beginUploadLog(urgent);
  EXPECT_EQ(waiting(), 2u);
  onTask([&] { return link_.login->info[QelLoginInfoType::Suid] = "somebody else"; });
  setNetwork("4");
  EXPECT_EQ(result(), 0);
  EXPECT_EQ(suid_, "whose feedback it is");
  EXPECT_EQ(waiting(), 1u);
  setNetwork("5");
  EXPECT_EQ(result(), 0);
  EXPECT_EQ(waiting(), 0u);
}

TEST_F(LogUploadTest, WhatWaitedWhenTheProgramEndedGoesAtTheNextStart) {
  ASSERT_TRUE(base::replaceFile(link_.folder / "a.log", "text"));
  onTask([&] {
    link_.context.configManager->addLogUploadInfo(jobFor((link_.folder / "a.log").string()));
    return 0;
  });
  uploads_ = std::make_shared<QelLogReportManager>(&link_.context);
  uploads_->init();
  EXPECT_EQ(result(), 0);
  EXPECT_EQ(received_, "text");
  EXPECT_EQ(waiting(), 0u);
}

TEST_F(LogUploadTest, TheServerGetsLogsAndNothingElse) {
  const auto logger = QelLogger::getInstance();
  logger->setLogPath((link_.folder / "qellog").string());
  logger->log(0, "what happened\n");
  logger->flush();
  ASSERT_TRUE(base::replaceFile(link_.folder / "secret", "private"));
  std::filesystem::create_symlink(link_.folder / "secret", link_.folder / "qellog/link.log");

  QelCmdLogUploadReq request;
  request.time = 1;
  request.endtime = static_cast<uint32_t>(base::clock().wallSeconds());
  request.report_ip = 0x7F000001;
  request.report_port = server_.port();
  const auto ask = [&](const std::string& path) {
    request.filePath = path;
    onTask([&] { return uploads_->handleLogUploadReq(request), 0; });
    return result();
  };
  EXPECT_EQ(ask(""), 1) << "before a login anybody can have sent it";
  link_.login->needsKey = true;
  const std::string root = link_.folder.path().string();
  for (const std::string& path :
       {root + "/secret", root + "/qellog/../secret", root + "/qellog/link.log"}) {
    EXPECT_EQ(ask(path), 1) << path;
  }
  EXPECT_EQ(received_, "");
  EXPECT_EQ(ask(""), 0);
  EXPECT_NE(received_.find("what happened"), std::string::npos);
  received_.clear();
  onTask([&] { return link_.phone->facts["homepath"] = root; });
  ASSERT_TRUE(base::replaceFile(link_.folder / "qellog/other.log", "below home"));
  EXPECT_EQ(ask("./qellog/other.log"), 0);
  EXPECT_EQ(received_, "below home");
  logger->setLogPath("");
}

}  // namespace
