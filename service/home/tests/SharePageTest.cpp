#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "samples/Photo.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"

namespace service {
namespace {

bool has(const std::string& text, const std::string& part) {
  return text.find(part) != std::string::npos;
}

constexpr auto kClient = " Zelvar/3.9.1 (IPhone)";

/// The attribute's value that ends here.
std::string valueBefore(const std::string& page, size_t end) {
  if (end == std::string::npos) throw std::runtime_error("it is not in\n" + page);
  const size_t start = page.rfind('"', end - 1) + 1;
  std::string url = page.substr(start, end - start);
  for (size_t at; (at = url.find("&amp;")) != std::string::npos;) url.erase(at + 1, 4);
  return url;
}

/// The address of the page's anchor with this text.
std::string hrefOf(const std::string& page, const std::string& text) {
  return valueBefore(page, page.find("\">" + text + "</a>"));
}

/// What the first element that begins so shows.
std::string sourceIn(const std::string& page, const std::string& element) {
  const size_t source = page.find(" src=\"", page.find(element));
  return valueBefore(page, page.find("\">", source));
}

class SharePageTest : public ::testing::Test {
 protected:
  /// Head and body, as a visitor without an account gets them.
  std::string get(const std::string& url) { return ask("GET " + url.substr(url.find('/', 8))); }
  std::string ask(const std::string& request, const std::string& headers = {}) {
    // A browser comes to the port.
    const bool isPhone = has(agent, kClient) || !headers.empty();
    base::SocketFolder::use(isPhone ? home.deployment().text("home.sockets") : "");
    const auto line = base::Connection::open("127.0.0.1", home.port());
    line->write(request + " HTTP/1.1\r\nConnection: close\r\nUser-Agent: " + agent + "\r\n" +
                headers + "\r\n");
    std::string all;
    for (std::string more = line->readSome(); !more.empty(); more = line->readSome()) all += more;
    return all;
  }
  bool isMissing(const std::string& url) { return get(url).starts_with("HTTP/1.1 404"); }

  std::string addFile(const std::string& parent, const std::string& name, const std::string& text) {
    home.content().add(text);
    return ada.addFile(parent, name, text);
  }
  std::string addNote(const std::string& title, const std::string& html) {
    zelvar::NoteAddMsgReq request;
    request.set_title(title);
    request.mutable_html_text()->set_html_content(html);
    return ada.ask<zelvar::NoteAddMsgRsp>(14001, request).note_id();
  }
  std::string makeLink(CloudCaller& user) {
    return user.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, shared).share_link();
  }

  std::string agent = "Browser/1";
  const base::testing::TempFolder folder;
  HomeCloud home{folder.path()};
  CloudCaller ada{home.cloud(), 1001};
  CloudCaller bob{home.cloud(), 1002};
  zelvar::ZelvarShareAddV2MsgReq shared;
};

TEST_F(SharePageTest, LeadsThroughFoldersToDownloadsAndNowhereElse) {
  const std::string trip = ada.makeFolder(ada.root(), "trip");
  const std::string day = ada.makeFolder(trip, "day & night");
  const std::string other = ada.makeFolder(ada.root(), "private");
  addFile(day, "夏天.html", "<script>sun</script>");
  addFile(other, "secret.txt", "secret");
  shared.add_dirs()->set_dirkey(trip);
  const std::string link = makeLink(ada);

  const std::string dayUrl = hrefOf(get(hrefOf(get(link), "trip")), "day &amp; night");
  const std::string fileUrl = hrefOf(get(dayUrl), "夏天.html");
  const std::string download = get(fileUrl);
  EXPECT_TRUE(download.ends_with("\r\n\r\n<script>sun</script>")) << download;
  EXPECT_TRUE(has(download, "attachment; filename*=UTF-8''%E5%A4%8F%E5%A4%A9.html")) << download;
  EXPECT_FALSE(has(get(fileUrl.substr(0, fileUrl.find("&ticket"))), "sun"));

  agent += kClient;
  const std::string save = hrefOf(get(link), "保存到Zelvar");
  const auto picture = base::percentDecode(save.substr(save.rfind('=') + 1));
  EXPECT_TRUE(has(get(picture.value_or("")), "image/png")) << save;
  EXPECT_TRUE(has(get(dayUrl), "<li>夏天.html<")) << "the client's own page downloads nothing";

  const std::string pages = link.substr(0, link.rfind('/') + 1);
  for (const std::string& url :
       {pages, pages + std::string(24, '0'), link.substr(0, link.size() - 1), link + "/..",
        pages + "/" + base::toHex(trip), link + "/" + base::toHex(other),
        link + "/" + base::toHex(ada.root()), link + "/note-" + addNote("diary", "secret")}) {
    EXPECT_TRUE(isMissing(url)) << url;
  }

  const auto throwAway = [&](const std::string& key, const std::string& parent) {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    request.add_dirs()->set_dirkey(key);
    request.mutable_dirs(0)->set_parent_dirkey(parent);
    ada.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  };
  throwAway(day, trip);
  EXPECT_TRUE(isMissing(dayUrl));
  EXPECT_FALSE(isMissing(link));
  throwAway(trip, ada.root());
  EXPECT_TRUE(isMissing(link));
}

TEST_F(SharePageTest, AFolderWithThousandsOfThingsTakesSeveralPages) {
  const std::string trip = ada.makeFolder(ada.root(), "trip");
  for (int each = 1000; each <= 2000; ++each) ada.makeFolder(trip, std::to_string(each));
  shared.add_dirs()->set_dirkey(trip);
  const std::string url = hrefOf(get(makeLink(ada)), "trip");
  const std::string first = get(url);
  EXPECT_TRUE(has(first, ">1999</a>"));
  EXPECT_FALSE(has(first, ">2000</a>"));
  const std::string last = get(url + hrefOf(first, "下一页"));
  EXPECT_FALSE(has(last, ">1999</a>"));
  EXPECT_TRUE(has(last, ">2000</a>"));
  EXPECT_FALSE(has(last, "下一页"));
}

TEST_F(SharePageTest, ShowsPhotosAndVideosWhereverItIsOpened) {
  shared.add_files()->set_file_id(
      addFile(ada.root(), "lake.jpg", samples::Photo{.size = {40, 30}}.jpeg()));
  const std::string id = addFile(ada.root(), "a&b.mp4", "video");
  shared.add_files()->set_file_id(id);
  const std::string link = makeLink(ada);
  const std::string inBrowser = get(link);
  EXPECT_TRUE(has(get(sourceIn(inBrowser, "<img loading")), "image/jpeg")) << inBrowser;
  EXPECT_TRUE(has(inBrowser, "width=\"40\" height=\"30\"")) << "its room until it comes";
  EXPECT_TRUE(get(sourceIn(inBrowser, "<video")).ends_with("video")) << inBrowser;
  EXPECT_FALSE(has(inBrowser, "zelvar://")) << "nothing there would open it";

  agent += kClient;
  EXPECT_EQ(hrefOf(get(link), "播放"),
            "zelvar://outlink_video?share_key=" + link.substr(link.rfind('/') + 1) +
                "&file_id=" + id + "&file_name=a%26b.mp4&file_size=5&pdir_key=");
  EXPECT_TRUE(has(hrefOf(get(link), "保存到Zelvar"), "title=lake.jpg%E7%AD%892%E9%A1%B9&"));
}

TEST_F(SharePageTest, ANoteIsShownInASandboxAndCanBeSaved) {
  const std::string note = addNote("<plan>", "<p>pack the tent</p>");
  shared.add_note_ids(note);
  EXPECT_EQ(makeLink(bob), "");
  const std::string link = makeLink(ada);

  const std::string page = get(hrefOf(get(link), "&lt;plan&gt;"));
  EXPECT_TRUE(has(page, "<p>pack the tent</p>")) << page;
  EXPECT_TRUE(has(page, "Content-Security-Policy: sandbox allow-same-origin allow-popups")) << page;
  EXPECT_FALSE(has(page, "<plan>"));

  agent += kClient;
  const std::string saveUrl = hrefOf(get(link), "保存到Zelvar");
  EXPECT_TRUE(has(saveUrl, "&kind=note"));
  zelvar::ZelvarShareSaveDataMsgReq save;
  save.set_share_key(base::HttpRequest{"GET", saveUrl}.query("share_key"));
  save.set_dst_dirkey(bob.root());
  bob.ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);

  zelvar::NoteDeleteMsgReq removal;
  removal.add_note_ids(note);
  ada.ask<zelvar::NoteDeleteMsgRsp>(14002, removal);
  EXPECT_TRUE(isMissing(link));
  const auto his = bob.ask<zelvar::NoteInfoListGetMsgRsp>(14030, zelvar::NoteInfoListGetMsgReq());
  EXPECT_TRUE(has(his.SerializeAsString(), "<plan>"));
}

TEST_F(SharePageTest, TheOwnerEndsALinkAndItOpensNothing) {
  const std::string id = addFile(ada.root(), "plan.txt", "text");
  shared.add_files()->set_file_id(id);
  shared.add_note_ids(addNote("tent", "<p>red</p>"));
  const std::string link = makeLink(ada);
  ASSERT_FALSE(isMissing(link));
  const Tickets tickets(*base::readFile(CloudServers::secretPath(folder.path())));
  const auto ownLinks = [&](const CloudCaller& user, const std::string& request) {
    // As the login server gives it to the client, and the client to its web views.
    const std::string ticket =
        tickets.issue(TicketKind::web, tickets.begin(user.user()), std::chrono::minutes(1));
    return ask(request, "Cookie: uin=o1; skey=" + ticket + "\r\n");
  };
  const std::string key = link.substr(link.rfind('/') + 1);
  const std::string file = hrefOf(get(link), "plan.txt");
  EXPECT_TRUE(get(file).ends_with("text"));
  EXPECT_TRUE(has(ownLinks(ada, "GET /share-links/"), "plan.txt"));
  EXPECT_FALSE(has(ownLinks(bob, "GET /share-links/"), "plan.txt"));
  ownLinks(bob, "POST /share-links/end?key=" + key);
  EXPECT_FALSE(isMissing(link));
  ownLinks(ada, "POST /share-links/end?key=" + key);
  EXPECT_TRUE(isMissing(link));
  const std::string refused = get(file);
  EXPECT_TRUE(refused.starts_with("HTTP/1.1 403")) << "an address that was given out before";
  EXPECT_TRUE(has(refused, "链接已失效"));
  EXPECT_FALSE(has(ownLinks(ada, "GET /share-links/"), "plan.txt"));
}

}  // namespace
}  // namespace service
