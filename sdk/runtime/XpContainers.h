#pragma once

#include <list>
#include <map>
#include <set>
#include <vector>

/// The runtime's names for the standard containers.
namespace xpstl {

template <class Key, class Value>
using map = std::map<Key, Value>;
template <class Key>
using set = std::set<Key>;
template <class Item>
using list = std::list<Item>;
template <class Item>
using vector = std::vector<Item>;

}  // namespace xpstl
