#include "app/shared/actions/BatchedRun.h"

#include "app/common/settings/CommonSources.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/actions/ActionSupport.h"
#include "base/Executor.h"
#include "platform/foundation/queues/Queue.h"

namespace {

constexpr uint64_t kDefaultSize = 100;
constexpr int kNotSignedIn = -2;

struct Run {
  std::vector<BatchedRun::Request> requests;
  QString logText;
  std::function<void(const BatchedRun::Result&)> finished;
  int64_t user = CommonSources::currentUin();
  BatchedRun::Result result = {};
};

void sendNext(const std::shared_ptr<Run>& run) {
  if (run->result.answers == run->requests.size()) return run->finished(run->result);
  const auto done = platform::onMain([run](const platform::Error& error) {
    if (error) actions::logFailure(run->logText, error);
    if (!run->result.firstError) run->result.firstError = error;
    run->result.lastError = error;
    ++run->result.answers;
    sendNext(run);
  });
  if (CommonSources::currentUin() != run->user) return done(cloudErrorWithCodeDesc(kNotSignedIn));
  run->requests[run->result.answers](done);
}

}  // namespace

QString BatchedRun::Result::failureText(const QString& allFailed, const QString& someFailed) const {
  const QString& fallback = answers > 1 ? someFailed : allFailed;
  return lastError ? cloudErrorDesc(lastError, fallback) : fallback;
}

QList<ZelvarItemList> BatchedRun::split(const ZelvarItemList& items, uint64_t size) {
  const auto step =
      static_cast<qsizetype>(std::min<uint64_t>(size ? size : kDefaultSize, items.size()));
  QList<ZelvarItemList> batches;
  for (qsizetype start = 0; start < items.size(); start += step) batches << items.mid(start, step);
  return batches;
}

void BatchedRun::start(std::vector<Request> requests, const QString& logText,
                       std::function<void(const Result&)> finished) {
  const auto run = std::make_shared<Run>(Run{std::move(requests), logText, std::move(finished)});
  base::postToMain([run] { sendNext(run); });
}
