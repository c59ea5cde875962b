#pragma once

#include <QList>
#include <QString>

/// A piece of a text file that is decoded as a whole, and where its pages begin. A value.
struct ZVTextChapter {
  static constexpr qint64 kMostBytes = 1 << 20;

  // In bytes of the file.
  qint64 offset = 0;
  qint64 length = 0;
  /// The start of each page in the decoded text, then the end of the last one.
  QList<qint32> pageArray = {0};
  /// The number of pages in the chapters before.
  int absPageIndex = 0;

  int pageCount() const { return static_cast<int>(pageArray.size()) - 1; }
  QString stringOfPage(int page, const QString& content) const {
    return content.mid(pageArray[page], pageArray[page + 1] - pageArray[page]);
  }
};
