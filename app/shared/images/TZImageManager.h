#pragma once

#include <QHash>
#include <map>
#include <memory>

#include "app/shared/images/TZImageOperation.h"
#include "app/shared/images/TZImageRequest.h"

class TZImageLoader;

/// Loads a request's image, at a size and after some operations: at once from memory,
/// else from a load that equal requests share. Main thread.
class TZImageManager : public std::enable_shared_from_this<TZImageManager> {
 public:
  static const std::shared_ptr<TZImageManager>& shareInstance();
  TZImageManager();

  /// One who waits for a picture.
  struct Waiter {
    QString key;
    int64_t number = 0;
  };

  /// Without a filter only a picture of exactly this size is taken from memory. Those who join a
  /// load are completed with the request that began it.
  Waiter imageWithRequest(const TZImageRequest& request, QSizeF size,
                          const TZImageOperations& operationList,
                          const TZImageCacheFiter& cacheFiter, TZImageCallback callback);
  Waiter imageWithRequest(const TZImageRequest& request, QSizeF size,
                          const TZImageOperations& operationList, TZImageCallback callback) {
    return imageWithRequest(request, size, operationList, {}, std::move(callback));
  }
  /// Calls it back no more. A load that has begun goes on, and its picture is kept; one that nobody
  /// waits for never begins.
  void forget(const Waiter& waiter);

  /// What the memory cache knows the picture by.
  static QString keyForRequest(const TZImageRequest& request,
                               const TZImageOperations& operationList);

 private:
  struct Operation {
    std::map<int64_t, TZImageCallback> waiting;  // in the order in which they came
    int64_t load = 0;
  };

  int64_t load(const QString& key, const TZImageRequest& request, QSizeF size,
               const TZImageOperations& operationList);
  void finish(const QString& key, const TZImageRequest& request, const TZImageResult& result,
              float progress);

  const std::shared_ptr<TZImageLoader> loader_;
  QHash<QString, Operation> runningOperation_;
  int64_t lastWaiter_ = 0;
};
