#include "app/services/tasks/upload/ZVUploadUtil.h"

#include <algorithm>

#include "app/services/tasks/upload/ZelvarUploadContext.h"
#include "base/Digest.h"
#include "base/FileState.h"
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

ZVUploadUtil::ShaList calculate(const QString& fileId) {
  ZVUploadUtil::ShaList list = RESTfulSDK::sharedInstance()->calcSHA(fileId, 0);
  if (list.isEmpty() && isEmptyFile(fileId)) list << QByteArray::fromStdString(base::sha1(""));
  return list;
}

}  // namespace

const std::shared_ptr<ZVUploadUtil>& ZVUploadUtil::sharedInstance() {
  return base::shared<ZVUploadUtil>();
}

void ZVUploadUtil::asynCaclueteSHA(const QString& fileId,
                                   std::function<void(const ShaList&)> block) {
  if (!block) return;
  caclQueue().async([fileId, block = std::move(block)] {
    const ShaList prepared = preparedSHA(fileId);
    block(prepared.isEmpty() ? calculate(fileId) : prepared);
  });
}

void ZVUploadUtil::prepareSHA(const QString& fileId, const QString& path) {
  const auto& self = sharedInstance();
  {
    const std::lock_guard lock(self->mutex_);
    if (self->find(fileId)) return;
    if (self->prepared_.size() == kMostPrepared) self->prepared_.pop_front();
    self->prepared_.push_back(
        {.fileId = fileId, .path = path, .state = base::fileState(path.toStdString())});
  }
  caclQueue().async([self, fileId] {
    const ShaList list = calculate(fileId);
    const std::lock_guard lock(self->mutex_);
    if (Prepared* const prepared = self->find(fileId)) prepared->list = list;
  });
}

ZVUploadUtil::ShaList ZVUploadUtil::preparedSHA(const QString& fileId) {
  const auto& self = sharedInstance();
  const std::lock_guard lock(self->mutex_);
  const Prepared* const prepared = self->find(fileId);
  const bool isCurrent = prepared && !prepared->state.empty() &&
                         prepared->state == base::fileState(prepared->path.toStdString());
  return isCurrent ? prepared->list : ShaList();
}

ZVUploadUtil::Prepared* ZVUploadUtil::find(const QString& fileId) {
  const auto found = std::ranges::find(prepared_, fileId, &Prepared::fileId);
  return found == prepared_.end() ? nullptr : &*found;
}
