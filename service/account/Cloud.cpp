#include "service/account/Cloud.h"

#include <mutex>
#include <unordered_map>

#include "base/Log.h"
#include "base/Text.h"
#include "service/account/Account.h"
#include "service/account/Sql.h"

namespace service {
namespace {

constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS user (user INTEGER PRIMARY KEY, nickname TEXT NOT NULL);
)";

std::unordered_map<uint32_t, Command> allCommands() {
  std::unordered_map<uint32_t, Command> all;
  for (const auto& part : {folderCommands()}) {
    for (const Command& each : part) all.emplace(each.number, each);
  }
  return all;
}

/// "zelvar.disk_get.2222" is 2222; 0 for anything else.
uint32_t commandNumber(std::string_view text) {
  return base::toNumber<uint32_t>(text.substr(text.rfind('.') + 1)).value_or(0);
}

}  // namespace

/// The database and what works on it, for one caller at a time.
class Cloud::Model {
 public:
  Model(const std::filesystem::path& folder, Content& content)
      : database_(folder / "accounts.db"), tree_(database_), content_(content) {
    database_.execute(kTables);
  }

  /// Runs the work in a transaction, with the user's part of the model.
  template <class Work>
  void with(uint64_t user, Work work) {
    std::lock_guard lock(mutex_);
    database_.transaction([&] {
      Account account{database_, tree_, content_, user};
      work(account);
    });
  }

 private:
  std::mutex mutex_;
  base::Database database_;
  Tree tree_;
  Content& content_;
};

Cloud::Cloud(const std::filesystem::path& folder, std::shared_ptr<Content> content)
    : content_(content ? std::move(content) : std::make_shared<Content>(folder / "content")),
      model_(std::make_unique<Model>(folder, *content_)) {
  content_->onUploaded([this](const UploadPermit& permit) { return finishUpload(permit); });
}

Cloud::~Cloud() {
  content_->onUploaded(nullptr);
}

void Cloud::addUser(uint64_t user, const std::string& nickname) {
  model_->with(user, [&](Account& account) {
    run(account.database, "INSERT OR IGNORE INTO user VALUES (?, ?)", user, nickname);
    account.tree.addUser(user);
  });
}

bool Cloud::hasUser(uint64_t user) const {
  bool found = false;
  model_->with(user, [&](Account& account) {
    found = number(account.database, "SELECT count(*) FROM user WHERE user = ?", user) > 0;
  });
  return found;
}

Answer Cloud::answer(uint64_t user, const std::string& command, const std::string& request) {
  static const std::unordered_map<uint32_t, Command> commands = allCommands();
  const auto found = commands.find(commandNumber(command));
  if (found == commands.end()) {
    base::logWarning("cloud", "nobody answers " + command);
    return {static_cast<int>(Code::badRequest), {}};
  }
  Answer answer;
  try {
    model_->with(user,
                 [&](Account& account) { answer.body = found->second.work(account, request); });
  } catch (const Refusal& refusal) {
    return {static_cast<int>(refusal.code), {}};
  } catch (const std::exception& error) {
    base::logError("cloud", command + ": " + error.what());
    return {static_cast<int>(Code::failed), {}};
  }
  return answer;
}

bool Cloud::finishUpload(const UploadPermit&) {
  return false;
}

}  // namespace service
