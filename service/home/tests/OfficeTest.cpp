#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"

namespace service {
namespace {

using namespace std::chrono_literals;

std::string between(const std::string& text, const std::string& start, char end) {
  const size_t at = text.find(start);
  if (at == std::string::npos) throw std::runtime_error("no " + start + " in\n" + text);
  const size_t from = at + start.size();
  return text.substr(from, text.find(end, from) - from);
}

class OfficeTest : public ::testing::Test {
 protected:
  std::string ask(const std::string& request, const std::string& headers,
                  const std::string& body = {}) {
    base::SocketFolder::use(home.deployment().text("home.sockets"));
    const auto line = base::Connection::open("127.0.0.1", home.port());
    line->write(request + " HTTP/1.1\r\nConnection: close\r\nContent-Length: " +
                std::to_string(body.size()) + "\r\n" + headers + "\r\n" + body);
    std::string all;
    for (std::string more = line->readSome(); !more.empty(); more = line->readSome()) all += more;
    return all;
  }

  /// What an office app gets once the user has agreed on the client's page.
  std::string token() {
    const Tickets tickets(*base::readFile(CloudServers::secretPath(folder.path())));
    const std::string page =
        ask("GET /mobile/office/authorize.html",
            "Cookie: skey=" + tickets.issue(TicketKind::web, login, 1min) + "\r\n");
    const std::string granted =
        ask("POST /wopi/oauth2/token", "", "code=" + between(page, "code = '", '\''));
    return between(granted, "access_token\":\"", '"');
  }

  const base::testing::TempFolder folder;
  HomeCloud home{folder.path()};
  CloudCaller ada{home.cloud(), 1001};
  const TicketLogin login = Tickets("").begin(ada.user());
};

TEST_F(OfficeTest, OnlyWhoeverHoldsTheLockWrites) {
  home.content().add("old");
  const std::string file = "/wopi/files/" + ada.addFile(ada.root(), "plan.docx", "old");
  const std::string bearer = "Authorization: Bearer " + token() + "\r\n";
  const auto change = [&](const std::string& phone, const std::string& what) {
    const bool writes = what == "PUT";
    const std::string answer =
        ask("POST " + file + (writes ? "/contents" : ""),
            bearer + "X-WOPI-Lock: " + phone + "\r\nX-WOPI-Override: " + what + "\r\n",
            writes ? "by " + phone : "");
    return std::stoi(answer.substr(answer.find(' ')));
  };
  const struct {
    const char* phone;
    const char* what;
    int status;
  } steps[] = {{"a", "PUT", 409}, {"a", "LOCK", 200},   {"b", "LOCK", 409},
               {"b", "PUT", 409}, {"b", "UNLOCK", 409}, {"a", "REFRESH_LOCK", 200},
               {"a", "PUT", 200}, {"a", "UNLOCK", 200}, {"b", "LOCK", 200},
               {"b", "PUT", 200}, {"b", "UNLOCK", 200}, {"a", "REFRESH_LOCK", 409},
               {"a", "PUT", 409}};
  for (const auto& [phone, what, status] : steps) {
    EXPECT_EQ(change(phone, what), status) << phone << ' ' << what;
  }
  EXPECT_TRUE(ask("GET " + file + "/contents", bearer).ends_with("\r\n\r\nby b"));
}

TEST_F(OfficeTest, TakesAPresentationWithManyPictures) {
  home.content().add("old");
  const std::string file = "/wopi/files/" + ada.addFile(ada.root(), "trip.pptx", "old");
  const std::string headers = "Authorization: Bearer " + token() + "\r\nX-WOPI-Lock: a\r\n";
  ask("POST " + file, headers + "X-WOPI-Override: LOCK\r\n");
  const std::string changed(20 << 20, 'x');
  EXPECT_TRUE(ask("POST " + file + "/contents", headers, changed).starts_with("HTTP/1.1 200"));
  EXPECT_TRUE(ask("GET " + file + "/contents", headers).ends_with(changed));
}

TEST_F(OfficeTest, ATokenOpensDocumentsAndNothingElseUntilTheSignOut) {
  for (const char* content : {"text", "photo"}) home.content().add(content);
  const std::string document = ada.addFile(ada.root(), "plan.docx", "text");
  const std::string photo = ada.addFile(ada.root(), "a.jpg", "photo");
  const std::string bearer = "Authorization: Bearer " + token() + "\r\n";
  const auto get = [&](const std::string& id) {
    return ask("GET /wopi/files/" + id + "/contents", bearer);
  };
  EXPECT_TRUE(get(document).ends_with("text"));
  EXPECT_TRUE(get(photo).starts_with("HTTP/1.1 404"));

  // As a sign-out notes it.
  home.cloud().useUpTicket(login.id, {});
  EXPECT_TRUE(get(document).starts_with("HTTP/1.1 401"));
}

}  // namespace
}  // namespace service
