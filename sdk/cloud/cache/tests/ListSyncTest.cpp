#include "sdk/cloud/cache/ListSync.h"

#include <gtest/gtest.h>

#include <deque>

namespace cloud {
namespace {

/// A page as the service sends it: entries, version, whether it is the last one; or a failure.
struct Page {
  std::string entries;
  std::string version;
  bool finished = false;
  int code = 0;
};

/// Writes down what it requests, and what it is told to do with the pages.
class Letters final : public ListSync<Page> {
 public:
  Letters(ListPlace place, char goal, std::deque<Page> pages)
      : place_(std::move(place)),
        goal_(goal == '1'   ? Goal::onePage
              : goal == 'n' ? Goal::news
                            : Goal::all),
        pages_(std::move(pages)) {}

  std::string told;

 private:
  void begin(bool anew) override { follow(anew ? ListPlace() : place_, goal_); }
  void request(const ListPlace& place) override {
    told += (place.upward ? " up" : " down") + place.version;
    const auto page = std::make_shared<const Page>(pages_.front());
    if (pages_.size() > 1) pages_.pop_front();
    receiver()(page->code, page);
  }
  PageEnd endOf(const Page& page) const override {
    return {page.version, page.finished, !page.entries.empty()};
  }
  bool use(const std::shared_ptr<const Page>& page, const Step& step) override {
    told += ":" + page->entries + (step.isLast ? "." : "");
    return page->entries != "unwanted";
  }
  void fail(int code) override { told += "!" + std::to_string(code); }

  const ListPlace place_;
  const Goal goal_;
  std::deque<Page> pages_;
};

TEST(ListSync, DecidesAfterEachPageHowItGoesOn) {
  const ListPlace start;
  const ListPlace known = {.version = "5", .upward = true};
  const int lost = kVersionLost;
  const struct {
    const char* name;
    ListPlace place;
    char goal;  // one page, news or all
    std::deque<Page> pages;
    std::string told;
  } cases[] = {
      {"a first load", start, 'a', {{"ab", "1"}, {"c", "2", true}}, " down:ab down1:c."},
      {"news, then the rest",
       known,
       'a',
       {{"a", "6"}, {"", "7", true}, {"b", "8", true}},
       " up5:a up6: down7:b."},
      {"news alone", known, 'n', {{"a", "6"}, {"", "7", true}}, " up5:a up6:."},
      {"one page", start, '1', {{"a", "1"}}, " down:a."},
      {"a failure", start, 'a', {{"a", "1"}, {"", "", false, 1013}}, " down:a down1!1013"},
      {"an empty page is requested again",
       known,
       'n',
       {{}, {}, {"a", "6", true}},
       " up5 up5 up5:a."},
      {"but not for ever", known, 'n', {{"", "5"}}, " up5 up5 up5!-5"},
      {"a last page without a version",
       start,
       'a',
       {{"a", "1"}, {"", "", true}},
       " down:a down1:."},
      {"a lost version", known, 'a', {{"", "", false, lost}, {"a", "1", true}}, " up5 down:a."},
      {"a version that another list has lost",
       {.version = "lost:5", .upward = true},
       'a',
       {{"a", "1", true}},
       " down:a."},
      {"lost once more", known, 'a', {{"", "", false, lost}}, " up5 down!190410"},
      {"a list that nobody wants any more", start, 'a', {{"unwanted", "1"}}, " down:unwanted"},
  };
  for (const auto& each : cases) {
    const auto list = std::make_shared<Letters>(each.place, each.goal, each.pages);
    list->start();
    EXPECT_EQ(list->told, each.told) << each.name;
  }
}

}  // namespace
}  // namespace cloud
