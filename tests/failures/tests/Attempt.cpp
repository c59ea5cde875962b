#include "tests/failures/tests/Attempt.h"

#include <gtest/gtest.h>

#include <QRegularExpression>

#include "app/shell/testing/RealAppTest.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/TopPage.h"
#include "tests/restless/Person.h"
#include "tests/restless/Waiting.h"

namespace failures {
namespace {

/// A message is shown for two seconds.
constexpr int kGlanceSeconds = 1;
/// After these a request has ended, with or without an answer.
constexpr int kLongestRequest = 40;
/// A reload may follow.
constexpr int kMostSeconds = 90;

void refusePhotos() {
  platform::photos::PhotoLibrary::shared()->setAuthorization(
      platform::photos::Authorization::denied);
}

}  // namespace

Attempt::Attempt(const Action& action, const Trouble& trouble)
    : action_(action),
      trouble_(trouble),
      phone_(world_.addPhone(app::testing::realApp({}, refusePhotos))) {
  action.prepare(world_);
}

void Attempt::goTo(const Place& place) {
  const auto goHome = [this] {
    while (phone_.get(ui::goBack)) driver_.wait(1);
  };
  Steps way = place.way;
  goHome();
  driver_.tap("最近");  // so that no other tab is the selected one
  take(driver_, {way.front()});
  driver_.wait(1);
  goHome();
  way.erase(way.begin());
  take(driver_, way);
  driver_.wait(kStepSeconds);
  page_ = topPage();
}

void Attempt::returnToPlace() {
  const auto isCovered = [this] {
    return topPage() != page_ || phone_.get([] { return !ui::Alert::open().empty(); });
  };
  for (int tries = 0; tries < 8 && isCovered(); ++tries) {
    if (!phone_.get(ui::goBack)) driver_.tap("完成");
    driver_.wait(kStepSeconds);
  }
}

QString Attempt::topPage() {
  return phone_.get([this] {
    const ui::ViewController* page = &ui::innermostPage(*phone_.window().rootController());
    while (auto* const above = ui::presentedOver(*page)) page = &ui::innermostPage(*above);
    return QString::fromStdString(page->className());
  });
}

void Attempt::beginTrouble() {
  if (!trouble_.fault) return world_.setOnline(false);
  world_.home.faults().add({.kind = *trouble_.fault,
                            .value = trouble_.value,
                            .times = trouble_.leaves ? 1 : 99,
                            .command = '.' + std::string(action_.command)});
}

void Attempt::endTrouble() {
  world_.home.faults().clear();
  if (!world_.isOnline()) world_.setOnline(true);
  driver_.wait(10);
}

void Attempt::watch() {
  bool isCalm = false;
  for (int passed = 0; passed < kMostSeconds; passed += kGlanceSeconds) {
    if (isCalm && passed > kLongestRequest) return;
    driver_.wait(kGlanceSeconds);
    for (const QString& text : driver_.texts()) {
      if (!told_.contains(text)) told_ << text;
    }
    isCalm = phone_.get(restless::signsOfWaiting).isEmpty();
  }
}

bool Attempt::isDone() {
  if (!action_.says.isEmpty()) return !told_.filter(action_.says).isEmpty();
  return action_.isDone(action_.outcome().names(world_));
}

void Attempt::expectTruth(const char* when) {
  action_.elsewhere ? goTo(*action_.elsewhere) : returnToPlace();
  EXPECT_EQ(phone_.get(restless::signsOfWaiting).join(' ').toStdString(), "") << when;
  if (!action_.says.isEmpty()) return;
  const Names names = action_.outcome().names(world_);
  for (const QString& name : {action_.comes, action_.goes}) {
    if (name.isEmpty()) continue;
    EXPECT_EQ(driver_.sees(name), names.contains(name))
        << when << ", of " << name.toStdString() << ", on\n"
        << driver_.texts().join(" | ").toStdString();
  }
}

/// Who was told of a failure, and has the button before the eyes, presses it again.
void Attempt::repeat(const Step& last) {
  const auto& button = std::get<ui::Target>(last);
  if (!action_.says.isEmpty() || !driver_.sees(button) || !driver_.isEnabled(button)) return;
  const Names names = action_.outcome().names(world_);
  driver_.tap(button);
  driver_.wait(10);
  EXPECT_EQ(action_.outcome().names(world_), names) << "it is done twice";
}

void Attempt::check() {
  goTo(action_.place);
  ASSERT_FALSE(isDone());
  Steps before = action_.steps;
  const Step last = before.back();
  before.pop_back();
  take(driver_, before);
  beginTrouble();
  take(driver_, {last});
  if (trouble_.leaves) {
    driver_.wait(1);
    driver_.sees("我") ? driver_.tap("我") : phone_.run([] { ui::goBack(); });
    driver_.wait(1);
  }
  const QStringList pages = phone_.get(restless::shownPages);
  watch();
  if (trouble_.leaves) {
    for (const QString& page : phone_.get(restless::shownPages)) {
      EXPECT_TRUE(page == page_ || page == "Alert" || pages.contains(page))
          << page.toStdString() << " has opened by itself";
    }
    goTo(action_.place);
  } else if (!isDone()) {
    EXPECT_FALSE(told_.filter(QRegularExpression(trouble_.reason)).isEmpty())
        << "no reason is given, only " << told_.join(" | ").toStdString();
  }
  endTrouble();
  if (isDone()) repeat(last);
  expectTruth("after the trouble");
  if (isDone()) return;
  told_.clear();
  goTo(action_.place);
  take(driver_, driver_.sees(std::get<ui::Target>(last)) ? Steps{last} : action_.steps);
  watch();
  EXPECT_TRUE(isDone()) << "a second try fails";
  expectTruth("after a second try");
}

}  // namespace failures
