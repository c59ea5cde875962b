#pragma once

#include <cstdint>
#include <string>

#include "base/FieldList.h"
#include "sdk/link/config/Serializable.h"

/// One upload of logs that was asked for, by the server or by the application, and has not ended.
struct LogUploadInfo {
  /// Of the server's request; 0 for those of the application.
  uint32_t time = 0;
  int32_t reportLogLevel = 0;
  uint32_t reportBeginTime = 0;
  uint32_t reportEndTime = 0;
  std::string ip;
  uint16_t port = 0;
  int32_t priority = 0;
  bool isAlreadyReported = false;
  int32_t maxLogLines = 0;
  std::string feedbackTitle;
  std::string feedbackContent;
  bool fallbackToMail = false;
  std::string logCategory;
  uint32_t batchId = 0;
  std::string attachInfo;
  std::string filePath;
  /// Who was signed in when it was asked for.
  std::string suid;

  /// The feedback, the path, the user and the two flags do not count.
  bool operator==(const LogUploadInfo& other) const {
    const auto key = [](const LogUploadInfo& info) {
      return std::tie(info.time, info.reportLogLevel, info.reportBeginTime, info.reportEndTime,
                      info.ip, info.port, info.priority, info.maxLogLines, info.logCategory,
                      info.batchId, info.attachInfo);
    };
    return key(*this) == key(other);
  }

  static constexpr auto fields() {
    using I = LogUploadInfo;
    return base::fieldList(
        xml::Field{"time", &I::time}, xml::Field{"reportLogLevel", &I::reportLogLevel},
        xml::Field{"reportBeginTime", &I::reportBeginTime},
        xml::Field{"reportEndTime", &I::reportEndTime}, xml::Field{"ip", &I::ip},
        xml::Field{"port", &I::port}, xml::Field{"priority", &I::priority},
        xml::Field{"isAlreadyReported", &I::isAlreadyReported},
        xml::Field{"maxLogLines", &I::maxLogLines}, xml::Field{"feedbackTitle", &I::feedbackTitle},
        xml::Field{"feedbackContent", &I::feedbackContent},
        xml::Field{"fallbackToMail", &I::fallbackToMail},
        xml::Field{"logCategory", &I::logCategory}, xml::Field{"batchId", &I::batchId},
        xml::Field{"attachInfo", &I::attachInfo}, xml::Field{"filePath", &I::filePath},
        xml::Field{"suid", &I::suid});
  }
};
