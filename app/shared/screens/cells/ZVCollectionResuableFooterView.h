#pragma once

#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "platform/ui/lists/CollectionCell.h"
#include "platform/ui/view/Label.h"

/// The last line of a list: a short text, with a spinner in front of them while more is loading.
/// Main thread.
class ZVCollectionResuableFooterView final : public ui::CollectionCell {
 public:
  ZVCollectionResuableFooterView();

  QString text() const { return label_->text(); }
  void setText(const QString& text);
  void startAnimating() { spinner_->startAnimating(); }
  void stopAnimating() { spinner_->stopAnimating(); }
  bool isAnimating() const { return spinner_->isAnimating(); }

  void layout() override;

 private:
  const std::shared_ptr<ui::Label> label_;
  const std::shared_ptr<XKActivityIndicatorView> spinner_;
};
