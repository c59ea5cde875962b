#pragma once

#include <QColor>
#include <memory>
#include <vector>

#include "app/shared/images/TZImageUtil.h"

struct TZImageResult {
  ui::Image image;
  platform::Error error;
};

/// One step that a loaded picture goes through before it is kept and shown. Never changes once it
/// is in use: any thread.
class TZImageOperation {
 public:
  virtual ~TZImageOperation() = default;
  /// Becomes part of the key under which the result is kept.
  virtual QString operationName() const = 0;
  virtual TZImageResult processOperation(const ui::Image& image) const = 0;
};

using TZImageOperations = std::vector<std::shared_ptr<const TZImageOperation>>;

/// Draws the picture once at the size at which it will be shown.
class TZImagePredrawOperation final : public TZImageOperation {
 public:
  TZImagePredrawOperation(QSizeF size, int mode, QPointF focus)
      : size_(size), mode_(mode), focus_(focus) {}
  QString operationName() const override;
  TZImageResult processOperation(const ui::Image& image) const override;

 private:
  const QSizeF size_;
  const int mode_;
  const QPointF focus_;
};

class TZImageBlurOperation final : public TZImageOperation {
 public:
  /// The radius is in points. The tint is laid over the result.
  explicit TZImageBlurOperation(double blurRadius, const QColor& blurTintColor = {})
      : blurRadius_(blurRadius), blurTintColor_(blurTintColor) {}
  QString operationName() const override { return QStringLiteral("TZImageBlurOperation"); }
  TZImageResult processOperation(const ui::Image& image) const override;

 private:
  const double blurRadius_;
  const QColor blurTintColor_;
};

class TZImageGrayOperation final : public TZImageOperation {
 public:
  QString operationName() const override { return QStringLiteral("TZImageGrayOperation"); }
  TZImageResult processOperation(const ui::Image& image) const override;
};

/// Makes the picture stretch between margins that keep their size.
class TZImageResizableImageOperation final : public TZImageOperation {
 public:
  explicit TZImageResizableImageOperation(const QMarginsF& capInsets) : capInsets_(capInsets) {}
  QString operationName() const override {
    return QStringLiteral("TZImageResizableImageOperation");
  }
  TZImageResult processOperation(const ui::Image& image) const override;

 private:
  const QMarginsF capInsets_;
};

/// Makes the picture stretch around its middle.
class TZImageAutoResizableImageOperation final : public TZImageOperation {
 public:
  QString operationName() const override {
    return QStringLiteral("TZImageAutoResizableImageOperation");
  }
  TZImageResult processOperation(const ui::Image& image) const override;
};
