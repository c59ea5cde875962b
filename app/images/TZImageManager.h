#pragma once

#include <QHash>
#include <memory>

#include "app/images/TZImageOperation.h"
#include "app/images/TZImageRequest.h"

/// Gets anybody the picture of a request, at a size and after some operations: at once from memory,
/// else from a load that equal requests share. Main thread.
class TZImageManager : public std::enable_shared_from_this<TZImageManager> {
 public:
  static const std::shared_ptr<TZImageManager>& shareInstance();

  /// Without a filter only a picture of exactly this size is taken from memory. Those who join a
  /// load are answered with the request that began it.
  void imageWithRequest(const TZImageRequest& request, QSizeF size,
                        const TZImageOperations& operationList, const TZImageCacheFiter& cacheFiter,
                        TZImageCallback callback);
  void imageWithRequest(const TZImageRequest& request, QSizeF size,
                        const TZImageOperations& operationList, TZImageCallback callback) {
    imageWithRequest(request, size, operationList, {}, std::move(callback));
  }

  /// What the memory cache knows the picture by.
  static QString keyForRequest(const TZImageRequest& request,
                               const TZImageOperations& operationList);

 private:
  void load(const QString& key, const TZImageRequest& request, QSizeF size,
            const TZImageOperations& operationList);
  void finish(const QString& key, const TZImageRequest& request, const TZImageResult& result,
              float progress);

  QHash<QString, std::vector<TZImageCallback>> runningOperation_;
};
