#pragma once

#include <QMarginsF>

#include "platform/ui/lists/CollectionLayout.h"

namespace ui {

/// Lines of cells, as many in each as fit, in sections with header and footer. Thousands of
/// sections and 100,000 items cost nothing but a search. The view's delegate may decide for single
/// items and sections.
class FlowLayout : public CollectionLayout {
 public:
  QSizeF itemSize() const { return itemSize_; }
  void setItemSize(QSizeF size) { change(itemSize_, size); }
  /// The least room between the items of a line.
  double itemSpacing() const { return itemSpacing_; }
  void setItemSpacing(double spacing) { change(itemSpacing_, spacing); }
  double lineSpacing() const { return lineSpacing_; }
  void setLineSpacing(double spacing) { change(lineSpacing_, spacing); }
  QMarginsF sectionInset() const { return sectionInset_; }
  void setSectionInset(const QMarginsF& inset) { change(sectionInset_, inset); }
  /// Only the length along the scroll direction counts; 0 is no header.
  QSizeF headerSize() const { return headerSize_; }
  void setHeaderSize(QSizeF size) { change(headerSize_, size); }
  QSizeF footerSize() const { return footerSize_; }
  void setFooterSize(QSizeF size) { change(footerSize_, size); }
  void setScrollsSideways(bool sideways) { change(sideways_, sideways); }
  /// The header of the section at the top stays in view.
  bool pinsHeaders() const { return pinsHeaders_; }
  void setPinsHeaders(bool pins) { change(pinsHeaders_, pins); }
  /// Room before the first and after the last section.
  void setRoom(double before, double after);

  void prepare() override;
  QSizeF contentSize() const override;
  std::vector<ElementLook> elementsIn(const QRectF& rect) const override;
  std::optional<ElementLook> element(ElementKind kind, IndexPath path) const override;

 private:
  struct Line {
    double start;
    double length;
    int first;
    int count;
  };
  /// Lengths run along the scroll direction ("main") and across it.
  struct Section {
    double start = 0;
    double end = 0;
    double header = 0;
    double footer = 0;
    QMarginsF inset;  // left and top are "across before" and "main before"
    int count = 0;
    // All items alike: worked out, not stored.
    QSizeF item;
    int columns = 1;
    double gap = 0;
    double line = 0;
    // Items of different sizes.
    std::vector<QSizeF> sizes;
    std::vector<Line> lines;

    /// Where the items begin.
    double top() const { return start + header + inset.top(); }
  };

  template <class T>
  void change(T& field, const T& value) {
    if (field == value) return;
    field = value;
    invalidate();
  }
  QSizeF turned(QSizeF size) const { return sideways_ ? size.transposed() : size; }
  QRectF placed(double across, double main, QSizeF size) const;
  double room() const;
  double roomIn(const Section& section) const;
  void fill(Section& section, int index);
  bool askForSizes(Section& section, int index);
  double fillGrid(Section& section) const;
  double breakLines(Section& section) const;
  QRectF itemFrame(const Section& section, int item) const;
  std::pair<int, int> itemsBetween(const Section& section, double low, double high) const;
  ElementLook header(int index) const;

  QSizeF itemSize_{50, 50};
  double itemSpacing_ = 10;
  double lineSpacing_ = 10;
  QMarginsF sectionInset_;
  QSizeF headerSize_{0, 0};
  QSizeF footerSize_{0, 0};
  double before_ = 0;
  double after_ = 0;
  bool sideways_ = false;
  bool pinsHeaders_ = false;
  std::vector<Section> sections_;
  double end_ = 0;
};

}  // namespace ui
