#include <gtest/gtest.h>

#include "app/shared/views/layout/ViewConstraint.h"
#include "platform/ui/testing/Phone.h"

namespace {

/// "attribute relation secondAttribute multiplier constant priority"
std::string describe(const ui::ConstraintPtr& constraint) {
  if (!constraint) return "nothing";
  const ui::Constraint::Rule& rule = constraint->rule();
  std::ostringstream text;
  text << static_cast<int>(rule.attribute) << ' ' << static_cast<int>(rule.relation) << ' '
       << static_cast<int>(rule.secondAttribute) << ' ' << rule.multiplier << ' ' << rule.constant
       << ' ' << rule.priority;
  return text.str();
}

TEST(LayoutLanguage, ReadsEveryForm) {
  const std::pair<const char*, const char*> cases[] = {
      {"V . height = 15", "8 0 0 1 15 1000"},
      {"V.width = -10", "7 0 0 1 -10 1000"},
      {"V.width >= 1e2 @750.9", "7 1 0 1 100 750"},
      {"V.height = 10 - W.height", "8 0 0 1 10 1000"},
      {"V. width <= W.width / 2 - margin", "7 -1 7 0.5 -8 1000"},
      {"v.TOP W.Bottom -7 @2000", "3 0 4 1 -7 1000"},
      {"V.width = 2 * W.width * 3", "7 0 7 3 0 1000"},
      {"V.width = 2 * Wide.height + 1", "7 0 8 2 1 1000"},
      {"V.top = 10 + W.bottom * 2", "3 0 4 1 10 1000"},
      {"V.top = 10", "nothing"},
      {"V.top == W.top", "nothing"},
      {"V.top = .top", "nothing"},
      {"V.top = W.left", "nothing"},
      {"V.depth = W.top", "nothing"},
      {"V.width = W.width / 0", "nothing"},
      {"", "nothing"}};
  ui::testing::Phone().run([&] {
    const auto view = [] { return std::make_shared<ui::View>(); };
    ZVVFLParser parser({{"V", view()}, {"W", view()}, {"Wide", view()}}, {{"margin", 8}});
    for (const auto& [line, rule] : cases) {
      EXPECT_EQ(describe(parser.parseLayoutConstraintWithVFLString(line)), rule) << line;
    }
  });
}

TEST(LayoutLanguage, LaysViewsOut) {
  ui::testing::Phone().run([] {
    const auto container = std::make_shared<ui::View>(QRectF(0, 0, 300, 200));
    const auto title = std::make_shared<ui::View>();
    const auto cell = std::make_shared<ui::View>();
    views::addSubviews(*container, {{"_title", title}, {"cell", cell}},
                       {"_title.left = superview.left + 10", "_title.top = superview.top",
                        "nonsense", "_title.width = 50", "_title.height = 15",
                        "cell.top = _title.bottom + 5", "cell.right = superview.right",
                        "cell.width = superview.width / 2", "cell.bottom = superview.bottom - 7"});
    container->layoutNow();
    EXPECT_EQ(title->frame(), QRectF(10, 0, 50, 15));
    EXPECT_EQ(cell->frame(), QRectF(150, 20, 150, 173));
  });
}

}  // namespace
