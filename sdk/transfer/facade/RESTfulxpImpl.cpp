#include "sdk/transfer/facade/RESTfulxpImpl.h"

#include <algorithm>
#include <utility>

#include "sdk/transfer/upload/JsonText.h"

namespace {

constexpr size_t kLongestLine = 2047;
/// The application gives each piece in memory of its own. The allocator has small ones at hand and
/// must ask the system for large ones, which takes longer than reading them.
constexpr uint64_t kPiece = 64 << 10;

class RESTfulFilexpImpl final : public xpRESTfulFile {
 public:
  RESTfulFilexpImpl(std::weak_ptr<RESTfulSDKDelegate> context, const std::string& descriptor)
      : context_(std::move(context)) {
    const upload::JsonReader file(descriptor);
    fileID_ = QString::fromStdString(file["fileID"].text());
    fileType_ = file["fileType"].number();
  }

  bool openFile() override {
    const auto context = context_.lock();
    return context && context->openFile(fileID_, fileType_);
  }
  bool closeFile() override {
    const auto context = context_.lock();
    return context && context->closeFile(fileID_, fileType_);
  }
  bool readFile(char* buffer, uint64_t& length, int64_t offset) override {
    const auto context = context_.lock();
    const uint64_t wanted = std::exchange(length, 0);
    while (context && length < wanted) {
      const uint64_t size = std::min(wanted - length, kPiece);
      const QByteArray data =
          context->getData(fileID_, fileType_, static_cast<uint64_t>(offset) + length, size);
      const uint64_t delivered = std::min(size, static_cast<uint64_t>(data.size()));
      std::copy_n(data.constData(), delivered, buffer + length);
      length += delivered;
      if (delivered < size) break;
    }
    return true;
  }
  int64_t getFileLength() override {
    const auto context = context_.lock();
    return context ? static_cast<int64_t>(context->getFileLength(fileID_, fileType_)) : 0;
  }

 private:
  const std::weak_ptr<RESTfulSDKDelegate> context_;
  QString fileID_;
  int64_t fileType_ = 0;
};

/// Tells the owner of a task, if both still live.
template <class Tell>
void tellOwner(const std::string& taskID, const Tell& tell) {
  const auto task = RESTfulSDK::sharedInstance()->getUploadTask(QString::fromStdString(taskID));
  const auto owner = task ? task->delegate.lock() : nullptr;
  if (owner) tell(*owner, task);
}

}  // namespace

std::string RESTfulxpImpl::descriptor(const QString& fileID, int64_t fileType) {
  return upload::JsonObject().set("fileID", fileID.toStdString()).set("fileType", fileType).text();
}

std::unique_ptr<xpRESTfulFile> RESTfulxpImpl::createFile(const std::string& descriptor) {
  return std::make_unique<RESTfulFilexpImpl>(context_, descriptor);
}

void RESTfulxpImpl::uploadFinish(const std::string& taskID, int32_t errCode,
                                 const std::string& errMsg) {
  tellOwner(taskID, [&](ZVUploadTaskDelegate& owner, const auto& task) {
    owner.uploadFinished(task, errCode, QString::fromStdString(errMsg));
  });
  RESTfulSDK::sharedInstance()->deleteUploadTask(QString::fromStdString(taskID));
}

void RESTfulxpImpl::uploadCancelled(const std::string& taskID) {
  tellOwner(taskID,
            [](ZVUploadTaskDelegate& owner, const auto& task) { owner.uploadCancelled(task); });
  RESTfulSDK::sharedInstance()->deleteUploadTask(QString::fromStdString(taskID));
}

void RESTfulxpImpl::uploadProgress(const std::string& taskID, int64_t fileSize, int64_t uploaded,
                                   int64_t speed, int64_t exSpeed) {
  const auto figure = [](int64_t value) { return static_cast<uint64_t>(value); };
  tellOwner(taskID, [&](ZVUploadTaskDelegate& owner, const auto& task) {
    owner.uploadProgress(task, figure(fileSize), figure(uploaded), figure(speed), figure(exSpeed));
  });
}

void RESTfulxpImpl::traceLogEx(const LogLine& line) {
  const auto context = context_.lock();
  if (!context) return;
  const std::string path = line.file;
  const size_t slash = path.rfind('/');
  const char* const name = line.file + (slash == std::string::npos ? 0 : slash);
  const QString text = QString::fromUtf8(line.text.substr(0, kLongestLine).c_str());
  context->traceLog(line.level, name, line.function.c_str(), line.line,
                    "thread:" + QString::fromStdString(line.threadID) + ", " + text);
}

int RESTfulxpImpl::getAPN() {
  const auto context = context_.lock();
  return context ? static_cast<int>(context->getAPN()) : 0;
}
