#pragma once

#include <map>

#include "sdk/login/store/device/AuthexMbPhoneInfo.h"
#include "sdk/login/wire/RequestTlvs.h"
#include "sdk/login/wire/TicketTlvs.h"
#include "sdk/login/wire/TlvList.h"
#include "sdk/login/wire/VerificationTlvs.h"

/// The records of one login: what the next requests will carry and what the replies have brought,
/// one for each tag; tickets apart, by tag and application. On the login queue.
class TlvStore {
 public:
  using ByAppid = std::map<uint32_t, AuthexTlvPtr>;
  using Tickets = std::map<uint16_t, ByAppid>;

  /// Files a record in the place of an earlier one. Those that tell the server's time, our address
  /// or the life of tickets also go to the platform information.
  void addBasicTlv(const AuthexTlvPtr& record);
  void addBasicBytes(uint16_t tag, const QByteArray& value);
  void removeBasicTlv(uint16_t tag);
  /// The stored record, made when missing. Not for tickets.
  template <class Record>
  Record& basicTlvToFill() {
    if (!basicTlv<Record>()) basicInfoTlvList_.set(std::make_shared<Record>());
    return *basicTlv<Record>();
  }

  /// Null when there is none.
  AuthexTlvPtr basicTlvByTag(uint16_t tag) const { return basicInfoTlvList_.find(tag); }
  template <class Record>
  std::shared_ptr<Record> basicTlv(uint16_t tag = Record::kTag) const {
    return basicInfoTlvList_.find<Record>(tag);
  }
  QByteArray basicBytes(uint16_t tag) const { return basicInfoTlvList_.bytes(tag); }
  /// The account as the user gave it: the text of the record 0x112.
  QString accountText() const;

  const Tickets& reslutSigTlvList() const { return reslutSigTlvList_; }
  ByAppid sigTlvDictByTag(uint16_t tag) const;

  /// The application under which tickets are filed.
  void setDestination(uint32_t appid, uint32_t subAppid);
  uint32_t dwDstSigAppid() const { return dwDstSigAppid_; }

  /// The phone of a device lock; none unless a reply has named it.
  std::optional<AuthexMbPhoneInfo> onDevLockSmsCheck() const;
  void printAppid() const;

  /// Keeps only what describes the application.
  void reset();

 private:
  /// None for a record that is no ticket.
  std::optional<uint32_t> appidOfTicket(const AuthexTlv& record) const;

  TlvList basicInfoTlvList_;
  Tickets reslutSigTlvList_;
  uint32_t dwDstSigAppid_ = 0;
  uint32_t dwDstSigSubAppid_ = 0;
};
