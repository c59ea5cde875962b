#include "sdk/login/facade/core/ProcessRecord.h"

#include "base/Clock.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"

namespace {

QString decimal(int64_t number) {
  return QString::number(number);
}

QString hex(uint32_t number) {
  return "0x" + QString::number(number, 16);
}

}  // namespace

ProcessRecord::ProcessRecord(const QString& type)
    : startMs_(base::clock().monotonicMs()),
      values_{{"type", type},
              {"oper", AuthexPlatformInfo::crtCarrierName()},
              {"start", decimal(base::clock().wallSeconds())}} {}

void ProcessRecord::addExchange(const ProcessNetworkInfo& exchange) {
  QVariantMap entry{{"cmd", hex(exchange.wCmd)},
                    {"sub", hex(exchange.wSubCmd)},
                    {"rst2", decimal(exchange.wRst)},
                    {"used", decimal(exchange.dwUsed)},
                    {"slen", decimal(exchange.wSendDataLen)},
                    {"rlen", decimal(exchange.wResvDataLen)}};
  if (exchange.wTry != 0) entry["try"] = decimal(exchange.wTry);
  if (exchange.cConn != 0) {
    entry["conn"] = decimal(exchange.cConn);
    entry["port"] = decimal(exchange.wPort);
    entry["net"] = decimal(exchange.cNetType);
    entry["wap"] = decimal(exchange.cNetwork);
    entry["ip"] = exchange.acHostIp.isNull() ? QString("") : exchange.acHostIp;
    if (!exchange.acHostName.isEmpty() && exchange.acHostName != exchange.acHostIp) {
      entry["host"] = exchange.acHostName;
    }
  }
  if (!exchange.acErrorStr.isEmpty()) entry["str"] = exchange.acErrorStr;
  if (exchange.dwCalUsed != 0) entry["cal"] = decimal(exchange.dwCalUsed);

  exchanges_ << entry;
  lastResult_ = exchange.wRst;
  set("tslen", decimal(bytesSent_ += exchange.wSendDataLen));
  set("trlen", decimal(bytesReceived_ += exchange.wResvDataLen));
}

QVariantMap ProcessRecord::finished(int result) const {
  QVariantMap record = values_;
  record["log"] = exchanges_;
  record["used"] = decimal(base::clock().monotonicMs() - startMs_);
  record["rst1"] = decimal(result);
  record["rst2"] = decimal(lastResult_);
  return record;
}
