#pragma once

#include <functional>
#include <string>
#include <vector>

#include "sdk/link/config/AddressTypes.h"
#include "sdk/link/request/QelRequest.h"

/// One server address under test, with what was measured. Times in milliseconds.
struct QelIPSpeedInfo {
  std::string ip;
  /// The server named it as text and wants it back that way.
  bool addressIsText = false;
  uint16_t port = 0;
  int64_t connect = 0;
  int64_t upstream = 0;
  int64_t downstream = 0;
  /// From the end of the request to the response.
  int64_t accecptuy = 0;
  /// 1 it answered over TCP, 2 over HTTP; 0 or an error when it did not.
  int16_t testResult = 0;

  bool succeeded() const { return testResult == 1 || testResult == 2; }
};

/// Asks the server which addresses to test.
class QelGetTestIPRequest final : public QelRequest {
 public:
  using Done = std::function<void(std::vector<QelIPSpeedInfo>)>;
  QelGetTestIPRequest(int64_t number, QelContext* context, Done done);

 protected:
  void buildBusiData() override;
  void onReceiveData(Response* response, const QelDataPtr& data) override;
  /// An answered one is not counted.
  std::string reportName() const override { return isAnswered_ ? "" : command; }

 private:
  const Done done_;
  bool isAnswered_ = false;
};

/// Tells the server the results.
class QelSpeedTestReportRequest final : public QelRequest {
 public:
  QelSpeedTestReportRequest(int64_t number, QelContext* context,
                            std::vector<QelIPSpeedInfo> results);

 protected:
  void buildBusiData() override;
  void onReceiveData(Response*, const QelDataPtr&) override { reportSuccess(); }
  std::string reportName() const override { return ""; }

 private:
  const std::vector<QelIPSpeedInfo> results_;
};

/// A command that is sent only for its record in the statistics: how long it takes, and whether the
/// server's data comes back.
class QelAutoTestRequest final : public QelRequest {
 public:
  QelAutoTestRequest(int64_t number, QelContext* context, const std::string& testCommand);

 protected:
  void buildBusiData() override;
  void handleResponse(Response& response) override;
};
