#pragma once

#include <QString>
#include <vector>

namespace ui {

/// Where a line of the text may end without cutting a word, in order. Chinese words are known from
/// a dictionary, as no blanks part them. Any thread.
std::vector<int> wordBreaks(const QString& text);

}  // namespace ui
