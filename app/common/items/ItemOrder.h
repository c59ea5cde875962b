#pragma once

#include <cstdint>

#include "app/common/items/ListItem.h"

/// How a typed list is sorted. The numbers are stored; an unknown one sorts by name.
enum class ItemOrder : int64_t {
  newestFirst = 1,
  newestStarFirst = 2,  // of files; folders go by name
  nameAToZ = 4,
  nameZToA = 6,
};

/// Items of equal time go by name. What is no cloud item is equal to all. Any thread.
void sortItems(ListSection& items, ItemOrder order);
