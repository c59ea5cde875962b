#include <gtest/gtest.h>

#include <map>

#include "app/common/device/CloudDeviceManager.h"
#include "app/shared/images/TZImageCache.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/images/TZImageView.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/testing/Phone.h"

using platform::Error;
using platform::NetworkFacts;
using ui::Image;

namespace {

/// Answers when the test says so.
class HeldSource final : public TZImageDataSource {
 public:
  bool isValidRequest(const TZImageRequest& request) const override {
    return !request.url().isEmpty();
  }
  void imageWithRequest(const TZImageRequest& request, QSizeF,
                        TZImageCallback callback) const override {
    started.push_back(request.url());
    callback(request, {}, {}, 0.5f);
    held[request.url()] = [=](const Image& image) {
      callback(request, image, image ? Error() : TZImageUtil::error("broken"), 1);
    };
  }
  void answer(const QString& url, const QColor& color) const {
    held.at(url)(color.isValid() ? Image::ofColor(color, {20, 20}) : Image());
  }

  mutable QStringList started;
  mutable std::map<QString, std::function<void(const Image&)>> held;
};

/// Notes what its view tells: "cached", "loaded" or the error.
struct Listener final : ui::Object, TZImageViewDelegate {
  void TZImageViewImageDidLoad(TZImageView&, bool isCache, const Error& error) override {
    heard << (error ? error.domain : isCache ? "cached" : "loaded");
  }
  void TZImageViewImageLoading(TZImageView&, float progress) override { lastProgress = progress; }
  QStringList heard;
  float lastProgress = 0;
};

class Pictures : public ::testing::Test {
 protected:
  Pictures() {
    phone.run([this] { TZImageLoader::shareInstance()->registerImageDataSource(source); });
  }
  ~Pictures() override {
    phone.run([this] { views.clear(); });
  }

  std::shared_ptr<TZImageView> show(const QString& url, const QString& key = {}) {
    std::shared_ptr<TZImageView> view;
    phone.run([&] {
      view = phone.window().add(std::make_shared<TZImageView>(QRectF(0, 0, 50, 50)));
      view->loadingImage = Image::ofColor(Qt::gray);
      view->failureImage = Image::ofColor(Qt::black);
      view->setDelegate(listener);
      view->setKey(key);
      view->setUrl(url);
    });
    phone.driver.settle();
    views.push_back(view);
    return view;
  }
  void answer(const QString& url, const QColor& color = {}) {
    phone.run([&] { source->answer(url, color); });
    phone.driver.settle();
  }
  QColor colorOf(const TZImageView& view) {
    const QImage& pixels = view.image().pixels();
    return pixels.isNull() ? QColor() : pixels.pixelColor(0, 0);
  }

  const std::shared_ptr<HeldSource> source = std::make_shared<HeldSource>();
  const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
  ui::testing::Phone phone;
  std::vector<std::shared_ptr<TZImageView>> views;
};

TEST_F(Pictures, ComeAfterTheirPlaceholderAndAreThereAtOnceTheNextTime) {
  const auto view = show("a");
  EXPECT_EQ(colorOf(*view), QColor(Qt::gray));
  EXPECT_EQ(listener->lastProgress, 0.5f);
  answer("a", Qt::red);
  EXPECT_EQ(colorOf(*view), QColor(Qt::red));
  EXPECT_EQ(view->state(), TZImageState::loaded);
  const auto again = show("a");
  EXPECT_EQ(colorOf(*again), QColor(Qt::red));
  EXPECT_EQ(listener->heard, QStringList({"loaded", "cached"}));
  EXPECT_EQ(source->started.size(), 1);

  show("b");
  answer("b");
  EXPECT_EQ(colorOf(*views.back()), QColor(Qt::black));
  EXPECT_EQ(views.back()->state(), TZImageState::failed);
  show("b");
  EXPECT_EQ(source->started.size(), 3) << "a failure is tried again";
}

TEST_F(Pictures, ThatFailedWithoutNetworkAreLoadedWhenItIsBack) {
  const auto setNetwork = [&](NetworkFacts::Status status) {
    phone.run([=] {
      CloudDeviceManager::sharedManager();
      NetworkFacts facts = NetworkFacts::current();
      facts.status = status;
      NetworkFacts::set(facts);
    });
    phone.driver.wait(1);
  };
  setNetwork(NetworkFacts::none);
  const auto view = show("a");
  answer("a");
  EXPECT_EQ(view->state(), TZImageState::failed);
  setNetwork(NetworkFacts::wifi);
  EXPECT_EQ(source->started.size(), 2);
  answer("a", Qt::red);
  EXPECT_EQ(colorOf(*view), QColor(Qt::red));
}

TEST_F(Pictures, AReusedViewNeverShowsWhatItNoLongerWants) {
  const auto view = show("old");
  phone.run([&] { view->setUrl("new"); });
  phone.driver.settle();
  answer("new", Qt::green);
  answer("old", Qt::red);
  EXPECT_EQ(colorOf(*view), QColor(Qt::green));
  show("old");
  EXPECT_EQ(listener->heard, QStringList({"loaded", "cached"})) << "the late one was kept";

  phone.run([&] { view->setUrl({}); });
  EXPECT_FALSE(view->request());
  EXPECT_FALSE(view->image());
}

TEST_F(Pictures, WhatHasScrolledByBeforeItsTurnIsNotLoaded) {
  phone.run([] { TZImageLoader::shareInstance()->setTaskCountLimit(1); });
  const auto view = show("running");
  const auto other = show("shared");
  phone.run([&] {
    for (const char* url : {"gone 1", "gone 2", "shared"}) {
      view->setUrl(url);
      view->layoutNow();
    }
    other->setUrl({});
  });
  answer("running", Qt::red);
  EXPECT_EQ(source->started, QStringList({"running", "shared"}));
  answer("shared", Qt::green);
  EXPECT_EQ(colorOf(*view), QColor(Qt::green));
  EXPECT_EQ(source->started.size(), 2);
}

TEST_F(Pictures, EqualRequestsShareOneLoadAndAViewMayGoMeanwhile) {
  const auto first = show("u", "k");
  const auto second = show("u", "k");
  const auto other = show("v", "k");
  phone.run([&] {
    first->removeFromParent();
    views.erase(views.begin());
  });
  answer("u", Qt::red);
  EXPECT_EQ(colorOf(*second), QColor(Qt::red));
  EXPECT_EQ(colorOf(*other), QColor(Qt::red)) << "another link to the same picture";
  EXPECT_EQ(source->started, QStringList({"u"}));
}

TEST_F(Pictures, ALinkThatIsRenewedWhileItLoadsStillLeadsToThePicture) {
  const auto view = show("expired", "k");
  const auto other = show("renewed", "k");
  phone.run([&] { view->setUrl("renewed too"); });
  phone.driver.settle();
  answer("expired");
  ASSERT_EQ(source->started, QStringList({"expired", "renewed"})) << "the next link is tried";
  answer("renewed", Qt::green);
  EXPECT_EQ(colorOf(*view), QColor(Qt::green));
  EXPECT_EQ(colorOf(*other), QColor(Qt::green));

  const auto broken = show("broken", "b");
  answer("broken");
  EXPECT_EQ(broken->state(), TZImageState::failed);
  EXPECT_EQ(source->started.size(), 3);
}

TEST_F(Pictures, OnlySoManyLoadAtOnceAndTheNewestComesFirst) {
  phone.run([] { TZImageLoader::shareInstance()->setTaskCountLimit(2); });
  for (const char* url : {"1", "2", "3", "4", "5"}) show(url);
  EXPECT_EQ(source->started, QStringList({"1", "2"}));
  answer("1", Qt::red);
  answer("2");
  EXPECT_EQ(source->started, QStringList({"1", "2", "5", "4"}));
  phone.run([] { TZImageLoader::shareInstance()->setFIFO(true); });
  show("6");
  answer("5", Qt::red);
  EXPECT_EQ(source->started.last(), "3");
  for (const char* url : {"4", "3", "6"}) answer(url, Qt::red);
  for (const auto& view : views) EXPECT_NE(view->state(), TZImageState::loading);
}

TEST_F(Pictures, AViewWithoutASizeWaitsForOne) {
  const auto view = show("a");
  phone.run([&] {
    view->setFrame({});
    view->setUrl("b");
  });
  phone.driver.settle();
  EXPECT_EQ(source->started.size(), 1);
  phone.run([&] { view->setFrame(QRectF(0, 0, 30, 30)); });
  phone.driver.settle();
  answer("b", Qt::red);
  EXPECT_EQ(view->image().size(), QSizeF(30, 30));
}

TEST_F(Pictures, RequestsThatNobodyTakesEndWithAnError) {
  QString domain;
  phone.run([&] {
    TZImageManager::shareInstance()->imageWithRequest(
        TZImageRequest::requestWithUrl(QStringLiteral("")), {10, 10}, {},
        [&](const auto&, const Image&, const Error& error, float) { domain = error.domain; });
  });
  phone.driver.settle();
  EXPECT_EQ(domain, "url is invalid");
}

}  // namespace
