#pragma once

#include <QString>
#include <memory>
#include <variant>
#include <vector>

#include "platform/foundation/records/Model.h"

/// One entry of a list: any model, together with its hash, so that 100,000 of them can be selected
/// without a look into each. A value; copies mean the same model.
class ListItem {
 public:
  ListItem() = default;
  template <class T>
  requires std::is_convertible_v<T*, platform::Model*> ListItem(std::shared_ptr<T> model)
      : model_(std::move(model)), hash_(model_ ? model_->hash() : 0) {}

  /// The model as this class; null when it is of another.
  template <class T>
  std::shared_ptr<T> as() const {
    return std::dynamic_pointer_cast<T>(model_);
  }
  const platform::Model* model() const { return model_.get(); }
  explicit operator bool() const { return model_ != nullptr; }

  size_t hash() const { return hash_; }
  bool operator==(const ListItem& other) const {
    if (model_ == other.model_) return true;
    return hash_ == other.hash_ && model_ && other.model_ && model_->isEqual(*other.model_);
  }

 private:
  std::shared_ptr<platform::Model> model_;
  size_t hash_ = 0;
};

using ListSection = std::vector<ListItem>;
using ListSections = std::vector<ListSection>;
/// What a section's header shows: a title, or a model that the header class knows.
using ListHeader = std::variant<QString, ListItem>;
