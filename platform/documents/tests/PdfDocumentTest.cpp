#include "platform/documents/PdfDocument.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>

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

TEST(PdfDocument, IsBrokenWhenItsPagesAreMissing) {
  const QTemporaryDir folder;
  QFile file(folder.filePath("a.pdf"));
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write(
      "%PDF-1.4\n1 0 obj\n<</Type/Catalog/Pages 2 0 R>>\nendobj\n"
      "2 0 obj\n<</Type/Pages/Count 1/Kids[9 0 R]>>\nendobj\n"
      "xref\n0 3\n0000000000 65535 f \n0000000009 00000 n \n0000000054 00000 n \n"
      "trailer<</Size 3/Root 1 0 R>>\nstartxref\n105\n%%EOF\n");
  file.close();
  EXPECT_EQ(PdfDocument(file.fileName()).state(), PdfDocument::State::broken);
}

TEST(PdfDocument, SaysWhenAFileIsNone) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("b.pdf");
  QFile file(path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write("%PDF-1.4 and then nothing");
  file.close();
  EXPECT_EQ(PdfDocument(path).state(), PdfDocument::State::broken);
  EXPECT_EQ(PdfDocument(folder.filePath("none.pdf")).pageCount(), 0);
}

}  // namespace
}  // namespace platform
