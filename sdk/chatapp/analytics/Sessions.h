#pragma once

#include "sdk/chatapp/analytics/ReportRouter.h"

namespace yelk {

/// Stamps events with their session, and announces each new one: after a pause of the user, and
/// after local midnight. On the engine's queue.
class Sessions {
 public:
  explicit Sessions(ReportRouter& router) : router_(router) {}

  /// The user does something: ends a session that has timed out.
  void noteActivity(const YELKGXOOptions& options = {});
  /// Keeps the session alive, however long the pause was.
  void touch(const YELKGXOOptions& options = {});
  /// The next activity begins a new session.
  void stop() { lastActiveTs_ = 0; }

  /// Touches the session.
  void report(YELKGXOEvent::Kind kind, const YELKGXOOptions& options);
  /// Under a session id of its own.
  void reportApart(YELKGXOEvent::Kind kind, const YELKGXOOptions& options);
  /// The user's messenger number, if there is one: once in a process, unless forced.
  void tryReportAdditionInfo(bool force, const YELKGXOOptions& options);

 private:
  uint32_t generateSessionID();
  void begin(const YELKGXOOptions& options);

  ReportRouter& router_;
  uint32_t sessionID_ = 0;
  int64_t lastActiveTs_ = 0;
  int64_t expireDayTimestamp_ = 0;
  bool isAdditionSent_ = false;
};

}  // namespace yelk
