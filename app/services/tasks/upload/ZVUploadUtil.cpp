#include "app/services/tasks/upload/ZVUploadUtil.h"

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
    if (self->prepared_.fileId == fileId) return;
    self->prepared_ = {
        .fileId = fileId, .path = path, .state = base::fileState(path.toStdString())};
  }
  caclQueue().async([self, fileId] {
    const ShaList list = calculate(fileId);
    const std::lock_guard lock(self->mutex_);
    if (self->prepared_.fileId == fileId) self->prepared_.list = list;
  });
}

ZVUploadUtil::ShaList ZVUploadUtil::preparedSHA(const QString& fileId) {
  const auto& self = sharedInstance();
  const std::lock_guard lock(self->mutex_);
  const Prepared& prepared = self->prepared_;
  const bool isCurrent = prepared.fileId == fileId && !prepared.state.empty() &&
                         prepared.state == base::fileState(prepared.path.toStdString());
  return isCurrent ? prepared.list : ShaList();
}
