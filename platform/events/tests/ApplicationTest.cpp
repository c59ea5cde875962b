#include "platform/events/Application.h"

#include <gtest/gtest.h>
#include <signal.h>

#include <QCoreApplication>

#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "platform/events/TerminationSignals.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"
#include "platform/foundation/text/Dates.h"

namespace platform {
namespace {

using namespace std::chrono_literals;
using State = Application::State;

struct Recorder : ApplicationDelegate {
  void didFinishLaunchingWithOptions(const LaunchOptions& options) override {
    heard << "launch " + options.url.text();
  }
  void applicationDidBecomeActive() override { note("active"); }
  void applicationWillResignActive() override { note("resign"); }
  void applicationDidEnterBackground() override { note("background"); }
  void applicationWillEnterForeground() override { note("foreground"); }
  void applicationWillTerminate() override { note("terminate"); }
  bool openURL(const Url& url, const QVariantMap&) override {
    note("open " + url.text());
    lastUrl = url;
    return url.scheme() == "zelvar";
  }
  void didRegisterForRemoteNotificationsWithDeviceToken(const QByteArray& token) override {
    heard << "token " + token;
  }
  void didFailToRegisterForRemoteNotificationsWithError(const Error&) override {
    heard << "no token";
  }
  void note(const QString& event) {
    heard << event + ' ' + QString::number(int(Application::shared()->state()));
  }
  QStringList heard;
  Url lastUrl;
};

/// A phone of its own for each test, under a clock that jumps.
class ApplicationTest : public ::testing::Test {
 protected:
  ApplicationTest() {
    onMain([&] {
      setRootFolder(QString::fromStdString(folder_.path().string()));
      app_ = Application::shared();
      app_->setDelegate(delegate_);
    });
  }
  ~ApplicationTest() override { app_.reset(); }
  void onMain(base::Block block) { machine_.call(phone_, std::move(block)); }

  base::testing::TempFolder folder_;
  base::Simulation machine_{1};
  base::Simulation::Program phone_ = machine_.start("phone");
  std::shared_ptr<Recorder> delegate_ = std::make_shared<Recorder>();
  std::shared_ptr<Application> app_;
};

TEST_F(ApplicationTest, TellsEachStepInTheOrderOfThePhone) {
  onMain([&] {
    Observer observer;
    observer.observe({}, [&](const Notification& note) { delegate_->heard << note.name; });
    app_->launch({.url = Url("zelvar://search")});
    app_->enterBackground();
    app_->enterBackground();
    app_->openUrl(Url("zelvar://backup"));
    app_->terminate();
    app_->terminate();
  });
  EXPECT_EQ(delegate_->heard,
            QStringList({"launch zelvar://search", "active 0", "ApplicationDidBecomeActive",
                         "resign 0", "ApplicationWillResignActive", "background 2",
                         "ApplicationDidEnterBackground", "foreground 2",
                         "ApplicationWillEnterForeground", "open zelvar://backup 1", "active 0",
                         "ApplicationDidBecomeActive", "terminate 0", "ApplicationWillTerminate"}));
}

TEST_F(ApplicationTest, BackgroundTasksExpireOnlyInTheBackground) {
  QStringList expired;
  int ended = 0;
  onMain([&] {
    app_->launch();
    app_->backgroundTasks().begin([&] { expired << "early"; });
    ended = app_->backgroundTasks().begin([&] { expired << "ended"; });
  });
  machine_.runFor(10min);
  onMain([&] {
    app_->enterBackground();
    app_->backgroundTasks().end(ended);
    app_->backgroundTasks().end(ended);
  });
  machine_.runFor(179s);
  EXPECT_TRUE(expired.isEmpty());
  machine_.runFor(2s);
  EXPECT_EQ(expired, QStringList("early"));

  onMain([&] {
    app_->backgroundTasks().begin([&] { expired << "back in time"; });
    app_->enterForeground();
    app_->backgroundTasks().setLimit(0);
    EXPECT_EQ(app_->backgroundTasks().begin([] {}), BackgroundTasks::kInvalid);
  });
  machine_.runFor(10min);
  EXPECT_EQ(expired.size(), 1);
}

TEST_F(ApplicationTest, OpensLinksLaterAndOnlyWithWhoKnowsThem) {
  QList<Url> browser;
  onMain([&] {
    UrlOpener& opener = app_->urlOpener();
    opener.install("https", [&](const Url& url) { browser << url; });
    EXPECT_TRUE(opener.open(Url("HTTPS://example.org")));
    EXPECT_TRUE(opener.open(Url("zelvar://feedback")));
    EXPECT_FALSE(opener.open(Url("unknown://x")));
    EXPECT_TRUE(browser.isEmpty());
    EXPECT_TRUE(delegate_->heard.isEmpty()) << "never inside the call";
  });
  machine_.run();
  EXPECT_EQ(browser, QList<Url>{Url("HTTPS://example.org")});
  EXPECT_EQ(delegate_->lastUrl.text(), "zelvar://feedback");
}

TEST_F(ApplicationTest, RemembersOnlyTheLatestLinks) {
  onMain([&] {
    UrlOpener& opener = app_->urlOpener();
    for (int i = 0; i < 1000; ++i) opener.open(Url(QString("zelvar://%1").arg(i)));
    EXPECT_LE(opener.opened().size(), 100);
    EXPECT_EQ(opener.opened().last().text(), "zelvar://999");
  });
}

TEST_F(ApplicationTest, TakesFilesFromOthersAsCopies) {
  const QString foreign = QString::fromStdString((folder_ / "a b.pdf").string());
  files::replace(foreign, "theirs");
  onMain([&] {
    EXPECT_TRUE(app_->openFile(foreign) && app_->openFile(foreign));
    EXPECT_FALSE(app_->openFile(foreign + ".missing"));
  });
  machine_.run();
  onMain([&] {
    const QString inbox = documentsFolder() + "/Inbox";
    EXPECT_EQ(files::list(inbox), (QStringList{"a b-1.pdf", "a b.pdf"}));
    EXPECT_EQ(delegate_->lastUrl.path(), inbox + "/a b-1.pdf");
    files::remove(inbox);
  });
  EXPECT_EQ(files::read(foreign), "theirs");
}

TEST_F(ApplicationTest, ComingBackTakesTheNewTimeZoneOfTheSystem) {
  const QByteArray home = qgetenv("TZ");
  qputenv("TZ", "Asia/Shanghai");
  const auto hourAfterTrip = [&](const char* zone) {
    onMain([&] { app_->enterBackground(); });
    qputenv("TZ", zone);
    QString hour;
    onMain([&] {
      Observer observer;
      observer.observe(kApplicationWillEnterForeground, [&](const auto&) {
        hour = now().toString("HH") + DateFormat::of(" HH")->text(QDateTime::fromSecsSinceEpoch(0));
      });
      app_->enterForeground();
    });
    return hour;
  };
  machine_.setWallMs(0);
  onMain([&] { app_->launch(); });
  EXPECT_EQ(hourAfterTrip("Asia/Shanghai"), "08 08");
  EXPECT_EQ(hourAfterTrip("America/Caracas"), "20 20");
  home.isNull() ? qunsetenv("TZ") : qputenv("TZ", home);
}

TEST_F(ApplicationTest, AnswersAPushRegistrationLater) {
  onMain([&] {
    app_->registerForRemoteNotifications();
    EXPECT_TRUE(delegate_->heard.isEmpty());
  });
  machine_.run();
  onMain([&] {
    app_->setPushToken("abc");
    app_->registerForRemoteNotifications();
  });
  machine_.run();
  EXPECT_EQ(delegate_->heard, QStringList({"no token", "token abc"}));
}

TEST(TerminationSignals, EndTheProgramInOrder) {
  const TerminationSignals watch;
  const auto delegate = std::make_shared<Recorder>();
  Application::shared()->setDelegate(delegate);
  ::raise(SIGTERM);
  EXPECT_TRUE(testing::runUntil([&] { return !delegate->heard.isEmpty(); }));
  EXPECT_EQ(delegate->heard, QStringList("terminate 1"));
}

}  // namespace
}  // namespace platform
