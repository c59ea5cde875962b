#include "app/tasks/upload/ZVUploadUtil.h"

#include "app/local/ZelvarUploadContext.h"
#include "base/Digest.h"
#include "base/Process.h"

namespace {

/// The engine does not tell an empty file from one that it cannot read.
bool isEmptyFile(const QString& fileId) {
  const auto& context = ZelvarUploadContext::sharedInstance();
  if (!context->openFile(fileId, 0)) return false;
  const bool isEmpty = context->getFileLength(fileId, 0) == 0;
  context->closeFile(fileId, 0);
  return isEmpty;
}

}  // namespace

const std::shared_ptr<ZVUploadUtil>& ZVUploadUtil::sharedInstance() {
  return base::shared<ZVUploadUtil>();
}

void ZVUploadUtil::asynCaclueteSHA(const QString& fileId,
                                   std::function<void(const ShaList&)> block) {
  if (!block) return;
  caclQueue().async([fileId, block = std::move(block)] {
    ShaList list = RESTfulSDK::sharedInstance()->calcSHA(fileId, 0);
    if (list.isEmpty() && isEmptyFile(fileId)) list << QByteArray::fromStdString(base::sha1(""));
    block(list);
  });
}
