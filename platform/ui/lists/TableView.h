#pragma once

#include <QStringList>

#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/lists/TableCell.h"

namespace ui {

class TableView;

class TableDataSource {
 public:
  virtual ~TableDataSource() = default;
  virtual int numberOfSections(TableView&) { return 1; }
  virtual int numberOfRowsInSection(TableView&, int section) = 0;
  virtual CellPtr cellForRowAtIndexPath(TableView&, IndexPath path) = 0;
  virtual QString titleForHeaderInSection(TableView&, int) { return {}; }
  virtual QString titleForFooterInSection(TableView&, int) { return {}; }
  /// Letters at the right edge, one for each section.
  virtual QStringList sectionIndexTitles(TableView&) { return {}; }
  /// The person has swiped the row away or deleted it: change the data, then call deleteRow().
  virtual void commitDeleteForRowAtIndexPath(TableView&, IndexPath) {}
};

/// Where a result is optional, nullopt means the table's default. Heights of 0 and 0.01 hide.
class TableDelegate : public ScrollDelegate {
 public:
  virtual std::optional<double> heightForRowAtIndexPath(TableView&, IndexPath) { return {}; }
  virtual std::optional<double> heightForHeaderInSection(TableView&, int) { return {}; }
  virtual std::optional<double> heightForFooterInSection(TableView&, int) { return {}; }
  virtual ViewPtr viewForHeaderInSection(TableView&, int) { return nullptr; }
  virtual ViewPtr viewForFooterInSection(TableView&, int) { return nullptr; }
  virtual void didSelectRowAtIndexPath(TableView&, IndexPath) {}
  virtual void willDisplayCell(TableView&, CollectionCell&, IndexPath) {}
  /// The button behind a row that is swiped to the left; nullopt for no swipe.
  virtual std::optional<QString> actionTitleForRowAtIndexPath(TableView&, IndexPath) { return {}; }
};

enum class TableStyle { plain, grouped };

/// Rows below one another, on the same engine as the collection view.
class TableView : public CollectionView, public GestureDelegate {
 public:
  explicit TableView(TableStyle style = TableStyle::plain, const QRectF& frame = {});
  ~TableView() override;

  void setDataSource(Weak<TableDataSource> source);
  void setDelegate(Weak<TableDelegate> delegate);
  void setRowHeight(double height) { relayout(rowHeight_, height); }
  void setHeaderView(ViewPtr view);
  void setFooterView(ViewPtr view);
  const ViewPtr& headerView() const { return header_; }
  const ViewPtr& footerView() const { return footer_; }
  void setShowsSeparators(bool shows) { repaint(separators_, shows); }
  bool showsSeparators() const { return separators_; }

  /// Also closes a row that was swiped open.
  void reload() override;
  void deleteRow(IndexPath path);
  /// Each row gets a mark that opens its delete button.
  void setEditing(bool editing, bool animated);
  bool isEditing() const { return editing_; }
  /// Whether a row is swiped open, or on its way there.
  bool hasOpenAction() const { return open_.isValid(); }
  void closeAction(bool animated);

  void layout() override;
  void setHidden(bool hidden) override;
  void willMoveToParent(View* parent) override;
  void touchesBegan(const Touch& touch) override;

 private:
  class Adapter;
  class Letters;

  void swiped();
  void openAction(IndexPath path, double width, bool animated);
  bool gestureShouldBegin(Gesture& gesture) override;

  std::shared_ptr<Adapter> adapter_;
  std::shared_ptr<FlowLayout> rows_;
  std::shared_ptr<PanGesture> swipe_;
  std::shared_ptr<Letters> letters_;
  TableStyle style_;
  ViewPtr header_;
  ViewPtr footer_;
  IndexPath open_;
  double rowHeight_ = 44;
  bool separators_ = true;
  bool editing_ = false;
};

}  // namespace ui
