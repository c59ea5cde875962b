#include "tests/journey/PhoneMemory.h"

#include "base/Bytes.h"
#include "base/Files.h"
#include "base/Log.h"

namespace journey {
namespace {

void put(base::ByteWriter& writer, std::string_view text) {
  writer.writeCounted<uint32_t>(text);
}

std::string take(base::ByteReader& reader) {
  return std::string(reader.takeCounted<uint32_t>());
}

}  // namespace

PhoneMemory::PhoneMemory(std::filesystem::path folder)
    : folder_(std::move(folder)),
      values_{{"networkstatus", "5"},
              {"apn", "4"},
              {"wifibssid", "home"},
              {"platform", "1"},
              {"runmode", "1"},
              {"documentpath", folder_.string()},
              {"cachepath", folder_.string()},
              {"homepath", folder_.string()}} {
  read();
}

void PhoneMemory::read() {
  const std::string bytes = base::readFile(folder_ / "phone").value_or("");
  base::ByteReader reader(bytes);
  for (auto count = reader.read<uint32_t>(); reader.ok() && count > 0; --count) {
    const std::string name = take(reader);
    values_[name] = take(reader);
  }
  while (reader.ok() && !reader.atEnd()) {
    const auto type = static_cast<QelLoginType>(reader.read<int32_t>());
    const std::string account = take(reader);
    const auto key = static_cast<QelLoginInfoType>(reader.read<int32_t>());
    accounts_[type][account][key] = take(reader);
  }
}

void PhoneMemory::write() const {
  base::ByteWriter writer;
  writer.write<uint32_t>(static_cast<uint32_t>(values_.size()));
  for (const auto& [name, value] : values_) {
    put(writer, name);
    put(writer, value);
  }
  for (const auto& [type, accounts] : accounts_) {
    for (const auto& [account, info] : accounts) {
      for (const auto& [key, value] : info) {
        writer.write<int32_t>(static_cast<int32_t>(type));
        put(writer, account);
        writer.write<int32_t>(static_cast<int32_t>(key));
        put(writer, value);
      }
    }
  }
  if (!base::replaceFile(folder_ / "phone", writer.bytes(), base::Durable::process)) {
    base::logError("journey", "the login cannot be stored");
  }
}

std::string PhoneMemory::lastAccount(QelLoginType type) {
  std::lock_guard lock(mutex_);
  const auto& accounts = accounts_[type];
  return accounts.empty() ? "" : accounts.rbegin()->first;
}

int PhoneMemory::get(std::map<std::string, std::string>& values) {
  std::lock_guard lock(mutex_);
  for (auto& [name, value] : values) {
    if (const auto kept = values_.find(name); kept != values_.end()) value = kept->second;
  }
  return 0;
}

int PhoneMemory::save(const std::map<std::string, std::string>& values) {
  std::lock_guard lock(mutex_);
  for (const auto& [name, value] : values) values_[name] = value;
  write();
  return 0;
}

int PhoneMemory::getLoginInfo(QelLoginType type, const std::string& account, QelLoginInfo& info) {
  std::lock_guard lock(mutex_);
  const QelLoginInfo& kept = accounts_[type][account];
  for (auto& [key, value] : info) {
    if (const auto found = kept.find(key); found != kept.end()) value = found->second;
  }
  return 0;
}

int PhoneMemory::saveLoginInfo(QelLoginType type, const std::string& account,
                               const QelLoginInfo& info) {
  std::lock_guard lock(mutex_);
  for (const auto& [key, value] : info) accounts_[type][account][key] = value;
  write();
  return 0;
}

int PhoneMemory::delLoginInfo(QelLoginType type, const std::string& account) {
  std::lock_guard lock(mutex_);
  accounts_[type].erase(account);
  write();
  return 0;
}

int PhoneMemory::getLoginInfo(QelLoginType type, std::map<std::string, QelLoginInfo>& accounts) {
  std::lock_guard lock(mutex_);
  accounts = accounts_[type];
  return 0;
}

}  // namespace journey
