#include "app/services/account/reports/TZCommDataReportManager.h"

#include <QJsonDocument>

#include "base/Process.h"
#include "base/RandomSource.h"
#include "platform/foundation/text/Url.h"

namespace {

constexpr int kMostRunning = 3;
constexpr int kRetriesAfterTimeout = 3;
constexpr base::Millis kTimeout{30'000};
constexpr double kBackupDelaySeconds = 0.2;

}  // namespace

const std::shared_ptr<TZCommDataReportManager>& TZCommDataReportManager::sharedInstance() {
  return base::shared<TZCommDataReportManager>();
}

void TZCommDataReportManager::startReportData(const TZCommDataReportModel& record) {
  const bool isSampled = record.errcode == 0 && record.reportSample > 1;
  if (isSampled && base::random().below(static_cast<uint64_t>(record.reportSample)) != 0) return;
  queue_.async([self = shared_from_this(), record] { self->collect(record); });
}

void TZCommDataReportManager::collect(const TZCommDataReportModel& record) {
  QJsonArray& batch = batches_[record.reportName];
  batch.append(record.reportData);
  if (batch.size() < record.reportBatchCnt) return;
  const QJsonObject document{{"count", batch.size()}, {"data", batch}};
  batch = {};
  enqueue({.request = {.method = "POST",
                       .url = record.reportUrl,
                       .headers = {{"Content-Type", "text/plain"}},
                       .body = QJsonDocument(document).toJson(QJsonDocument::Indented),
                       .silence = kTimeout},
           .backUrl = record.reportBackUrl});
}

void TZCommDataReportManager::enqueue(Post post) {
  waiting_.push_back(std::move(post));
  sendWaiting();
}

void TZCommDataReportManager::sendWaiting() {
  for (; running_ < kMostRunning && !waiting_.empty(); waiting_.pop_front()) {
    ++running_;
    const Post& post = waiting_.front();
    platform::HttpClient().fetch(
        post.request,
        [weak = weak_from_this(), post](const auto& response, const platform::Error& error) {
          if (const auto self = weak.lock()) self->ended(post, response.status, error);
        },
        queue_);
  }
}

void TZCommDataReportManager::ended(Post post, int status, const platform::Error& error) {
  --running_;
  if (error.code == platform::httpTimedOut && post.timeouts++ < kRetriesAfterTimeout) {
    waiting_.push_front(std::move(post));
  } else if ((error || status >= 300) && !post.backUrl.isEmpty()) {
    Post backup{.request = post.request};
    backup.request.url = post.backUrl;
    backup.request.headers.append({"host", platform::Url(post.request.url).host().toUtf8()});
    queue_.after(kBackupDelaySeconds, [weak = weak_from_this(), backup] {
      if (const auto self = weak.lock()) self->enqueue(backup);
    });
  }
  sendWaiting();
}
