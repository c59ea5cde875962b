#pragma once

#include <map>

#include "platform/ui/pages/ViewController.h"

/// A value for each page, kept beside it and forgotten after the page is gone. Main thread.
template <class Value>
class PageValues {
 public:
  Value& operator[](ui::ViewController& page) {
    const ui::Weak<ui::ViewController> key(&page);
    std::erase_if(values_, [](const auto& each) { return !each.second.page; });
    return values_.try_emplace(&page, Entry{key}).first->second.value;
  }

 private:
  struct Entry {
    ui::Weak<ui::ViewController> page;
    Value value{};
  };
  std::map<const ui::ViewController*, Entry> values_;
};
