#include <gtest/gtest.h>

#include "base/testing/TempFolder.h"
#include "platform/desk/WebView.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/view/Window.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"
#include "tests/webpage/tests/Patience.h"

namespace {

/// Text that was pasted from a web page may want to lie anywhere, and be of any size.
TEST(SharedNoteJourney, ItsTextStaysBelowTheSenderFitsTheScreenAndScrolls) {
  const base::testing::TempFolder folder;
  service::HomeCloud home{folder / "cloud"};
  service::CloudCaller user{home.cloud(), 700100};
  zelvar::NoteAddMsgReq note;
  note.mutable_html_text()->set_html_content(
      R"(<p style="position:absolute;top:0;left:0;width:2000px;height:90px;background:#f00">Hello</p>
      <table><td style="min-width:1000px">wide</table>
      <a target="_blank" href="/d" style="display:block;background:#00f">)" +
      std::string(3000, 'x'));
  const std::string id = user.ask<zelvar::NoteAddMsgRsp>(14001, note).note_id();
  zelvar::ZelvarShareAddV2MsgReq share;
  share.add_note_ids(id);
  const std::string link = user.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();

  const ui::ImageHost host;
  const ui::Driver driver;
  const auto window = std::make_shared<ui::Window>();
  const auto view = window->add(std::make_shared<desk::WebView>());
  view->setFrame(window->bounds());
  window->makeKeyAndVisible();
  view->loadUrl(QString::fromStdString(link + "/note-" + id));
  const auto waitForColor = [&](QPoint at, const QColor& color) {
    return driver.waitUntil([&] { return host.picture().pixelColor(at * 2) == color; }, kPatience);
  };
  EXPECT_TRUE(waitForColor({350, 400}, Qt::blue));
  EXPECT_EQ(host.picture().pixelColor(700, 20), QColor(Qt::white)) << "where the sender stands";
  const auto fits = [&] { return view->scrollView().contentSize().width() == view->width(); };
  EXPECT_TRUE(driver.waitUntil(fits, kPatience));
  driver.drag({200, 600}, {200, 100});
  EXPECT_TRUE(waitForColor({350, 10}, Qt::blue));
  driver.settle();
  driver.tap(QPointF(350, 300));
  EXPECT_TRUE(driver.waitUntil([&] { return view->page()->url().endsWith("/d"); }, kPatience))
      << "a link that opens a window";
  EXPECT_TRUE(view->canGoBack());
  window->setHidden(true);
}

}  // namespace
