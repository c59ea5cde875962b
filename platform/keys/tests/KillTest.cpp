#include <gtest/gtest.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QProcess>

#include "base/Database.h"
#include "base/Format.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "base/RunContext.h"
#include "base/Wait.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/files/KeyValueStore.h"
#include "platform/foundation/records/Archive.h"
#include "platform/foundation/text/Text.h"
#include "platform/keys/Keychain.h"

namespace platform {
namespace {

/// A number with a tail that belongs to it, so that a torn value shows.
QString valueOf(int64_t number) {
  return QString::number(number) + ' ' +
         QString(number * 7919 % 5000, QChar(char16_t('a' + number % 26)));
}

/// 0 for a value that nobody wrote.
int64_t numberOf(const QString& value) {
  const int64_t number = integerValue(value);
  return value == valueOf(number) ? number : 0;
}

/// Everything that keeps one value, written and read in the same way.
struct Store {
  const char* name;
  std::function<bool(const QString&)> write;
  std::function<QString()> read;
};

std::vector<Store> openStores() {
  const auto levels = KeyValueStore::open("kill.db");
  const auto database =
      std::make_shared<base::Database>((rootFolder() + "/kill.sqlite").toStdString());
  database->execute("CREATE TABLE IF NOT EXISTS place (id INTEGER PRIMARY KEY, value TEXT)");
  const QString archive = documentsFolder() + "/archive";
  return {
      {"defaults", [](const QString& value) { return UserDefaults::standard()->set("k", value); },
       [] { return UserDefaults::standard()->text("k"); }},
      {"keychain",
       [](const QString& value) { return Keychain::shared()->replace("k", value.toUtf8()); },
       [] {
         const Keychain::Item item = Keychain::shared()->load("k");
         return item.state == Keychain::State::unreadable ? "unreadable" : QString(item.bytes);
       }},
      {"archive",
       [=](const QString& value) {
         return files::replace(archive, Archive::write(QVariantMap{{"k", value}}));
       },
       [=] {
         const auto bytes = files::read(archive);
         return bytes ? Archive::read<>(*bytes).toMap()["k"].toString() : "";
       }},
      {"levels", [=](const QString& value) { return levels->put("k", value.toUtf8()); },
       [=] { return QString(levels->get("k").value_or("")); }},
      {"database",
       [=](const QString& value) {
         SQLite::Statement& statement =
             database->statement("INSERT OR REPLACE INTO place VALUES (1, ?)");
         statement.bind(1, value.toStdString());
         return statement.exec() == 1;
       },
       [=] {
         SQLite::Statement& statement = database->statement("SELECT value FROM place");
         return statement.executeStep() ? QString(statement.getColumn(0).getText()) : QString();
       }},
  };
}

/// The program that gets killed: it says which writes were confirmed, as soon as they are.
void writeUntilKilled() {
  const std::vector<Store> stores = openStores();
  for (int64_t number = qEnvironmentVariableIntValue("ZELVAR_KILL_FROM");; ++number) {
    for (const Store& store : stores) {
      if (!store.write(valueOf(number))) std::abort();
      const std::string line = base::format("confirmed %s %ld\n", store.name, number);
      if (::write(STDOUT_FILENO, line.data(), line.size()) < 0) return;
    }
  }
}

TEST(Kill, LosesAndTearsNothingThatWasConfirmed) {
  if (qEnvironmentVariableIsSet("ZELVAR_KILL_FROM")) return writeUntilKilled();
  const base::testing::TempFolder folder;
  const QString root = QString::fromStdString(folder.path().string());
  const int runs = base::testing::seeds(12);
  std::map<QString, int64_t> confirmed;
  for (int run = 0; run < runs; ++run) {
    QProcess writer;
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("ZELVAR_PHONE", root);
    environment.insert("ZELVAR_KILL_FROM", QString::number(1 + run * 1'000'000));
    writer.setProcessEnvironment(environment);
    writer.start(QCoreApplication::applicationFilePath(), {"--gtest_filter=Kill.*"});
    QByteArray said;
    // On a busy machine, one store may take longer than the pause.
    const char* const enough = run == 0 ? "confirmed" : "confirmed database";
    while (!said.contains(enough) && writer.waitForReadyRead()) said += writer.readAll();
    base::pause(base::Millis(base::random().below(60)));
    writer.kill();
    writer.waitForFinished();
    said += writer.readAll();
    for (const QString& line : QString(said).split('\n')) {
      const QStringList words = line.split(' ');
      if (words.size() == 3 && words[0] == "confirmed") confirmed[words[1]] = words[2].toLongLong();
    }

    // A fresh program reads; its shared objects are made anew.
    base::Process reader(base::Process::current().world());
    const base::RunContext context(&reader, nullptr);
    setRootFolder(root);
    for (const Store& store : openStores()) {
      EXPECT_GE(numberOf(store.read()), confirmed[store.name]) << store.name << " in run " << run;
    }
  }
  EXPECT_EQ(confirmed.size(), 5u);
}

}  // namespace
}  // namespace platform
