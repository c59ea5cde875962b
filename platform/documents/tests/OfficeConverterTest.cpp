#include "platform/documents/OfficeConverter.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <future>
#include <ranges>

#include "base/Simulation.h"
#include "base/net/LoopbackServer.h"
#include "platform/documents/PdfDocument.h"
#include "platform/foundation/files/Files.h"
#include "platform/sandbox/Sandbox.h"

namespace platform {
namespace {

class Documents : public ::testing::Test {
 protected:
  QString write(const QString& name, const QByteArray& content) {
    files::replace(folder.filePath(name), content);
    return folder.filePath(name);
  }
  /// The output; nullopt for a failure.
  std::optional<QByteArray> run(SandboxJob job) {
    job.input = write("input", "given").toStdString();
    job.inputName = "file";
    const QString output = folder.filePath("output");
    if (!runInSandbox(job, *files::open(output, base::FileMode::write))) return std::nullopt;
    return files::read(output);
  }

  const QTemporaryDir folder;
  OfficeConverter converter{folder.filePath("cache")};
};

TEST_F(Documents, ASandboxReachesNothingButItsInput) {
  EXPECT_EQ(run({.script = "cp /in/file /tmp/copy && cat copy"}), "given");

  const base::LoopbackServer server([](base::Connection&) {});
  const std::string secret = write("secret", "mine").toStdString();
  qputenv("ZELVAR_TEST_SECRET", "mine");
  for (const std::string& script : {
           "cat " + secret,
           std::string("grep -aqs ZELVAR_TEST_SECRE[T] /proc/*/environ"),
           std::string("echo changed > /in/file"),
           std::string("test -w /usr"),
           "bash -c ': > /dev/tcp/127.0.0.1/" + std::to_string(server.port()) + "'",
       }) {
    EXPECT_EQ(run({.script = script}), std::nullopt) << script;
  }
}

TEST_F(Documents, ASandboxIsEndedAtItsLimits) {
  EXPECT_EQ(run({.script = "exec >&-; sleep 9999", .timeLimit = base::Millis(300)}), std::nullopt);
  EXPECT_EQ(run({.script = "yes", .mostOutputBytes = 1 << 20}), std::nullopt);
  EXPECT_EQ(run({.script = "dd if=/dev/zero of=/dev/null bs=3G count=1"}), std::nullopt);
  EXPECT_EQ(run({.script = "sleep 9999", .isWanted = [] { return false; }}), std::nullopt);
  base::Simulation machine(1);
  machine.call(machine.start("a program that ends"), [this] {
    endSandboxJobs();
    EXPECT_EQ(run({.script = "echo too late"}), std::nullopt);
  });
}

TEST_F(Documents, OfficeFilesBecomePagesOncePerContent) {
  for (const QString name : {"report.docx", "budget.xlsx", "slides.pptx"}) {
    SCOPED_TRACE(name.toStdString());
    const QString path = OFFICE_FILES "/" + name;
    const QString result = converter.convert({path, name.section('.', -1)});
    const QImage page = PdfDocument(result).picture(0, 1);
    ASSERT_FALSE(page.isNull());
    EXPECT_EQ(page.pixelColor(page.rect().center()), Qt::red);
    const QString copy = write("copy", files::read(path).value());
    EXPECT_EQ(converter.convert({copy, "doc"}, [] { return false; }), result);
  }
}

/// Runs files as scripts.
struct ScriptRunner : SandboxConverter {
  explicit ScriptRunner(const QString& folder) : SandboxConverter(folder, "sh /in/*", ".txt") {}
  bool accepts(QFile&, const QString&) const override { return true; }
};

TEST_F(Documents, WhatTakesLongIsConvertedWithoutHoldingUpOthers) {
  ScriptRunner runner(folder.filePath("cache"));
  const QString tables = write("tables", "sleep 7; echo done");
  auto slow = std::async(std::launch::async, [&] { return runner.convert({tables, "sh"}); });
  EXPECT_EQ(slow.wait_for(std::chrono::seconds(1)), std::future_status::timeout);
  EXPECT_EQ(files::read(runner.convert({write("letter", "echo short"), "sh"})), "short\n");
  EXPECT_EQ(slow.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
  EXPECT_EQ(files::read(slow.get()), "done\n");
}

/// The lines of a page, as far as white lies between them.
int printedLines(const QImage& page) {
  int lines = 0;
  for (bool wasWhite = true; const int y : std::views::iota(0, page.height())) {
    const QImage row = page.copy(0, y, page.width(), 1);
    QImage blank = row;
    blank.fill(Qt::white);
    const bool isWhite = row == blank;
    lines += wasWhite && !isWhite;
    wasWhite = isWhite;
  }
  return lines;
}

TEST_F(Documents, TablesOfTextAreReadInTheirOwnCharacters) {
  const auto page = [this](const QByteArray& table) {
    return PdfDocument(converter.convert({write("table", table), "csv"})).picture(0, 1);
  };
  const QImage utf8 = page("\xE9\xA1\xB9\xE7\x9B\xAE,420\n");
  ASSERT_FALSE(utf8.isNull());
  EXPECT_EQ(printedLines(utf8), 1) << "nothing but the table";
  EXPECT_EQ(page("\xEF\xBB\xBF\xE9\xA1\xB9\xE7\x9B\xAE,420\n"), utf8);
  EXPECT_EQ(page("\xCF\xEE\xC4\xBF,420\n"), utf8) << "GB18030";
  EXPECT_EQ(page(QByteArray("\xFF\xFE\x79\x98\xEE\x76,\0004\0002\0000\0\n\0", 16)), utf8)
      << "UTF-16";
  for (const char* table : {"\xE9\xA1\xB9\xE7\x9B\xAE;420\n", "\xE9\xA1\xB9\xE7\x9B\xAE\t420\n"}) {
    EXPECT_EQ(page(table), utf8) << table;
  }
  EXPECT_EQ(page("1,5;2,5\n"), page("\"1,5\",\"2,5\"\n"));
  EXPECT_EQ(page("a; b,c\n1,2\n"), page("\"a; b\",c\n1,2\n"));
}

TEST_F(Documents, DamagedAndLockedOfficeFilesGiveNoPages) {
  const QByteArray whole = files::read(OFFICE_FILES "/report.docx").value();
  for (const QByteArray& content : {whole.left(3000), QByteArray(), QByteArray("plain text")}) {
    const QString path = write("damaged", content);
    EXPECT_TRUE(converter.convert({path, "docx"}).isNull()) << content.size();
    EXPECT_FALSE(OfficeConverter::isLocked(path));
  }
  for (const QString name : {"locked.docx", "locked.doc", "locked.xls"}) {
    const QString path = OFFICE_FILES "/" + name;
    EXPECT_TRUE(converter.convert({path, name.section('.', -1)}).isNull());
    EXPECT_TRUE(OfficeConverter::isLocked(path)) << name.toStdString();
  }
  EXPECT_EQ(files::list(folder.filePath("cache")), QStringList());
}

}  // namespace
}  // namespace platform
