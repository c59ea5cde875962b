#pragma once

#include <string>
#include <tuple>

namespace xml {

/// One row of a record's field table: the element's name in config.xml, the member, and for lists
/// the name of each entry's element.
template <class Record, class Value>
struct Field {
  const char* name;
  Value Record::*member;
  const char* item = "item";
};

/// Bytes that lie in the file as upper-case hexadecimal.
template <class Record>
struct HexField {
  const char* name;
  std::string Record::*member;
};

/// A record of config.xml lists its stored fields once, in the order of the file, as
/// `static constexpr auto fields()`; XmlElements reads and writes it by that table. It may have an
/// `afterRead()` that repairs what it has read.
template <class Record>
concept Serializable = requires {
  Record::fields();
};

}  // namespace xml
