#pragma once

#include <map>
#include <vector>

#include "base/FieldList.h"
#include "sdk/tagged/DromFields.h"

/// What the analytics send, in the tagged format and packed with gzip.
namespace tallyo {

struct Event {
  /// Lets the server recognise an event that is sent again.
  std::string id;
  int64_t timeMs = 0;
  std::string userId;
  std::string name;
  bool isSucceed = false;
  int64_t elapse = 0;
  int64_t size = 0;
  std::map<std::string, std::string> params;

  static constexpr auto fields() {
    using qelkel::required;
    return base::fieldList(required(0, &Event::id), required(1, &Event::timeMs),
                           required(2, &Event::userId), required(3, &Event::name),
                           required(4, &Event::isSucceed), required(5, &Event::elapse),
                           required(6, &Event::size), required(7, &Event::params));
  }
};

struct Batch {
  std::string appKey;
  std::string channelId;
  std::string appVersion;
  std::string deviceId;
  /// The oldest first.
  std::vector<Event> events;

  static constexpr auto fields() {
    using qelkel::required;
    return base::fieldList(required(0, &Batch::appKey), required(1, &Batch::channelId),
                           required(2, &Batch::appVersion), required(3, &Batch::deviceId),
                           required(4, &Batch::events));
  }
};

}  // namespace tallyo
