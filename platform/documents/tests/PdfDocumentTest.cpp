#include "platform/documents/PdfDocument.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>
#include <future>

#include "base/RealWorld.h"
#include "base/RunContext.h"
#include "platform/foundation/files/Files.h"
#include "platform/sandbox/Sandbox.h"

namespace platform {
namespace {

TEST(PdfDocument, PaintsPagesAndPartsOfThemAlike) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("a.pdf");
  {
    QPdfWriter writer(path);
    writer.setResolution(72);
    writer.setPageSize(QPageSize(QSizeF(400, 600), QPageSize::Point));
    writer.setPageMargins({});
    QPainter painter(&writer);
    painter.fillRect(QRectF(100, 200, 50, 50), Qt::red);
    writer.newPage();
  }
  const PdfDocument document(path);
  ASSERT_EQ(document.state(), PdfDocument::State::ready);
  EXPECT_EQ(document.pageCount(), 2);
  EXPECT_EQ(document.pageSize(0), QSizeF(400, 600));
  const QImage whole = document.picture(0, 2);
  EXPECT_EQ(whole.size(), QSize(800, 1200));
  const QImage part = document.picture(0, 2, QRectF(90, 190, 100, 100));
  EXPECT_EQ(part.size(), QSize(200, 200));
  for (const QPoint at : {QPoint(10, 10), QPoint(25, 25), QPoint(115, 115), QPoint(125, 60)}) {
    EXPECT_EQ(part.pixel(at), whole.pixel(at + QPoint(180, 380))) << at.x() << "," << at.y();
  }
  EXPECT_EQ(part.pixel(60, 60), qRgb(255, 0, 0));
  EXPECT_TRUE(document.picture(7, 1).isNull());
  EXPECT_TRUE(document.picture(0, 1e5).isNull()) << "too large to be meant";
}

class DamagedPdf : public ::testing::Test {
 protected:
  QString write(const QByteArray& content) {
    const QString path = folder.filePath(QString::number(++count));
    files::replace(path, content);
    return path;
  }
  /// From what lies between "obj" and "endobj"; the first one is the catalogue.
  QString writeObjects(const std::vector<QByteArray>& objects) {
    QByteArray content = "%PDF-1.4\n";
    for (size_t i = 0; i < objects.size(); ++i) {
      content += QByteArray::number(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    return write(content + "trailer<</Root 1 0 R>>\n%%EOF\n");
  }
  static QByteArray stream(const QByteArray& entries, const QByteArray& content) {
    return "<<" + entries + "/Length " + QByteArray::number(content.size()) + ">>stream\n" +
           content + "\nendstream";
  }
  /// The second page is sound, and red.
  QString writeEndlessPage() {
    const QByteArray page =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 20 20]/Resources 4 0 R/Contents ";
    return writeObjects({
        "<</Type/Catalog/Pages 2 0 R>>",
        "<</Type/Pages/Count 2/Kids[3 0 R 7 0 R]>>",
        page + "5 0 R>>",
        "<</XObject<</F 6 0 R>>>>",
        stream({}, "/F Do"),
        stream("/Type/XObject/Subtype/Form/BBox[0 0 20 20]/Resources 4 0 R", "/F Do /F Do"),
        page + "8 0 R>>",
        stream({}, "1 0 0 rg 0 0 20 20 re f"),
    });
  }

  const QTemporaryDir folder;
  int count = 0;
};

TEST_F(DamagedPdf, IsBroken) {
  const QString damaged[] = {
      folder.filePath("none"),
      write("%PDF-1.4 and then nothing"),
      writeObjects({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[9 0 R]>>"}),
  };
  for (const QString& path : damaged) {
    EXPECT_EQ(PdfDocument(path).state(), PdfDocument::State::broken) << path.toStdString();
    EXPECT_EQ(PdfDocument(path).pageCount(), 0);
  }
}

TEST_F(DamagedPdf, AnEndlessPageHasNoPictureNorOneOfItsParts) {
  const PdfDocument document(writeObjects({
      "<</Type/Catalog/Pages 2 0 R>>",
      "<</Type/Pages/Count 1/Kids[3 0 R]>>",
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 1" + QByteArray(30, '0') + ".5 20]>>",
  }));
  ASSERT_EQ(document.state(), PdfDocument::State::ready);
  for (const QRectF& part : {QRectF(), QRectF(0, 0, 10, 10)}) {
    EXPECT_TRUE(document.picture(0, 1, part).isNull()) << document.pageSize(0).width();
  }
}

TEST_F(DamagedPdf, HoldsUpNothingElseWhenItNeverEnds) {
  const QString endlessTree = writeObjects({
      "<</Type/Catalog/Pages 2 0 R>>",
      "<</Type/Pages/Count 9/Kids[3 0 R 3 0 R]>>",
      "<</Type/Pages/Parent 2 0 R/Count 9/Kids[2 0 R 2 0 R]>>",
  });
  const QString endlessPage = writeEndlessPage();
  // A good page takes longer on a busy machine, too.
  const int64_t begin = base::clock().monotonicMs();
  ASSERT_FALSE(PdfDocument(endlessPage).picture(1, 1).isNull());
  const base::Millis limit(std::max<int64_t>(2000, 20 * (base::clock().monotonicMs() - begin)));
  const PdfDocument document(endlessPage, limit);
  ASSERT_EQ(document.pageCount(), 2);
  auto neverOpens = std::async([&] { return PdfDocument(endlessTree, limit).state(); });
  auto neverPaints = std::async([&] { return document.picture(0, 1); });
  const PdfDocument other(endlessPage);
  EXPECT_EQ(other.picture(1, 1).pixel(10, 10), qRgb(255, 0, 0));
  EXPECT_EQ(neverPaints.wait_for(std::chrono::seconds(0)), std::future_status::timeout);

  EXPECT_EQ(neverOpens.get(), PdfDocument::State::broken);
  EXPECT_TRUE(neverPaints.get().isNull());
  EXPECT_EQ(document.picture(1, 1).pixel(10, 10), qRgb(255, 0, 0)) << "its other page";
}

TEST_F(DamagedPdf, TheEndOfTheProgramDoesNotWaitForIt) {
  base::RealWorld world;
  base::Process program(world);
  const base::RunContext context(&program, nullptr);
  const PdfDocument document(writeEndlessPage());
  auto neverPaints = std::async(std::launch::async, [&] {
    const base::RunContext context(&program, nullptr);
    return document.picture(0, 1);
  });
  EXPECT_EQ(neverPaints.wait_for(std::chrono::milliseconds(300)), std::future_status::timeout);
  endSandboxJobs();
  EXPECT_EQ(neverPaints.wait_for(std::chrono::seconds(5)), std::future_status::ready);
}

TEST_F(DamagedPdf, IsReadApartAlsoWithoutASandbox) {
  const QByteArray programs = qgetenv("PATH");
  ASSERT_TRUE(QFile::link("/bin/false", folder.filePath("bwrap")));
  qputenv("PATH", folder.path().toUtf8());
  const QString path = writeObjects({
      "<</Type/Catalog/Pages 2 0 R>>",
      "<</Type/Pages/Count 1/Kids[3 0 R]>>",
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 20 20]>>",
  });
  EXPECT_EQ(PdfDocument(path).picture(0, 1).size(), QSize(20, 20));
  qputenv("PATH", programs);
}

}  // namespace
}  // namespace platform
