#include "sdk/runtime/http/HttpUrl.h"

#include <gtest/gtest.h>

using runtime::HttpUrl;
using runtime::resolveUrl;

namespace {

TEST(HttpUrl, IsTakenApart) {
  const struct {
    const char* text;
    const char* host;
    int port;
    const char* path;
  } cases[] = {
      {"http://a.example/b/c?d=e//f", "a.example", 80, "/b/c?d=e//f"},
      {"HTTP://a.example:8080", "a.example", 8080, "/"},
      {"http://a.example?d", "a.example", 80, "/?d"},
      {"http://[2001:db8::1]:81/x", "2001:db8::1", 81, "/x"},
      {"http://[2001:db8::1]/x", "2001:db8::1", 80, "/x"},
      {"http://a.example/my film.mp4", "a.example", 80, "/my%20film.mp4"},
      {"//a.example/x", "a.example", 80, "/x"},
      {"http://a.example/b?x=1#top/?", "a.example", 80, "/b?x=1"},
  };
  for (const auto& each : cases) {
    const auto url = HttpUrl::parse(each.text);
    ASSERT_TRUE(url) << each.text;
    EXPECT_EQ(url->host, each.host) << each.text;
    EXPECT_EQ(url->port, each.port) << each.text;
    EXPECT_EQ(url->path, each.path) << each.text;
  }
  for (const char* wrong : {"", "a.example/b", "http://", "http:///b", "https://a.example/",
                            "ftp://a.example/", "http://a.example:0/", "http://a.example:70000/",
                            "http://a.example:x/", "http://a.example/\r\nHost: b"}) {
    EXPECT_FALSE(HttpUrl::parse(wrong)) << wrong;
  }
}

TEST(HttpUrl, ResolvesWhatServersRedirectTo) {
  const std::string base = "http://h:81/a/b?q=/x";
  const std::pair<const char*, const char*> cases[] = {
      {"c", "http://h:81/a/c"},
      {"./c?r", "http://h:81/a/c?r"},
      {"../c", "http://h:81/c"},
      {"../../../c", "http://h:81/c"},
      {"/c", "http://h:81/c"},
      {"?r=1", "http://h:81/a/b?r=1"},
      {"//other/c", "http://other/c"},
      {"http://other/c", "http://other/c"},
      {"c?back=http://other/", "http://h:81/a/c?back=http://other/"},
  };
  for (const auto& [relative, url] : cases) EXPECT_EQ(resolveUrl(base, relative), url) << relative;
  EXPECT_EQ(resolveUrl("http://h", "c"), "http://h/c");
  EXPECT_EQ(resolveUrl("http://h?q", "?r"), "http://h/?r");
}

}  // namespace
