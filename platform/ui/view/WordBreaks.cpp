#include "platform/ui/view/WordBreaks.h"

#include <unicode/brkiter.h>

#include <memory>

namespace ui {

std::vector<int> wordBreaks(const QString& text) {
  const icu::UnicodeString units(false, text.utf16(), static_cast<int32_t>(text.size()));
  const icu::Locale chinese("zh", "CN");
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<icu::BreakIterator> lines(
      icu::BreakIterator::createLineInstance(chinese, status));
  const std::unique_ptr<icu::BreakIterator> words(
      icu::BreakIterator::createWordInstance(chinese, status));
  if (U_FAILURE(status)) return {};
  lines->setText(units);
  words->setText(units);
  std::vector<int> breaks;
  for (int at = lines->next(); at != icu::BreakIterator::DONE; at = lines->next()) {
    if (words->isBoundary(at)) breaks.push_back(at);
  }
  return breaks;
}

}  // namespace ui
