#include "sdk/transfer/upload/testing/InProcessUploads.h"

#include <algorithm>

#include "base/RandomSource.h"
#include "service/content/ContentFaults.h"
#include "service/content/UploadEndpoint.h"

struct InProcessUploads::Running {
  UploadRequest request;
};

namespace {

using Kind = service::ContentFault::Kind;

base::HttpRequest toHttp(const UploadRequest& request) {
  const std::string boundary = "------------------------boundary";
  base::HttpRequest http{"POST", request.url.substr(request.url.find('/', 7)), {}, {}};
  http.headers.emplace("Content-Type", "multipart/form-data; boundary=" + boundary);
  for (const auto& [name, contents] : request.parts) {
    http.body += "--" + boundary + "\r\nContent-Disposition: form-data; name=\"" + name +
                 "\"\r\n\r\n" + *contents + "\r\n";
  }
  http.body += "--" + boundary + "--\r\n";
  return http;
}

/// A fault in what the answer says.
std::optional<service::ContentFault> drawFault() {
  const Kind kinds[] = {Kind::retcode, Kind::badChannel, Kind::badOffset, Kind::fractions};
  const int64_t values[] = {-5, 20, 1LL << 40, -524'288};
  return service::ContentFault{.kind = kinds[base::random().below(4)],
                               .value = values[base::random().below(4)]};
}

}  // namespace

InProcessUploads::InProcessUploads(service::Content& content, Conditions conditions)
    : content_(content), conditions_(conditions) {}

void InProcessUploads::later(const RunningPtr& running, std::function<void()> next) {
  const base::Millis delay(
      base::random().below(static_cast<uint64_t>(conditions_.slowest.count())));
  network_->postAfter(delay, [this, running, next = std::move(next)] {
    const bool stillRuns = std::find(running_.begin(), running_.end(), running) != running_.end();
    if (stillRuns) next();
  });
}

void InProcessUploads::MultiFormPostEx(UploadRequest request) {
  const auto running = std::make_shared<Running>(Running{std::move(request)});
  network_->post([this, running] {
    if (*running->request.dropped) return;
    if (departure) departure(running->request.taskID);
    running_.push_back(running);
    later(running, [this, running] { arrive(running); });
  });
}

void InProcessUploads::arrive(const RunningPtr& running) {
  const bool faulty = base::random().below(100) < conditions_.faults;
  const uint64_t fault = faulty ? base::random().below(5) : 5;
  if (fault == 0) return answer(running, 20'007, {});  // refused
  const int64_t size = static_cast<int64_t>(running->request.parts.back().second->size());
  running->request.progress(size / 2, size);
  const base::HttpResponse response =
      content_.uploads().answer(toHttp(running->request), fault == 1 ? drawFault() : std::nullopt);
  running->request.progress(size, size);
  later(running, [=, this] {
    if (fault == 2) return answer(running, 20'056, {});  // lost on the way back
    if (fault == 3) return answer(running, 0, response.body.substr(0, response.body.size() / 2));
    answer(running, 0, fault == 4 ? "<html>Bad gateway</html>" : response.body);
  });
}

void InProcessUploads::answer(const RunningPtr& running, int32_t code,
                              const std::string& response) {
  std::erase(running_, running);
  running->request.completion(code, "trace", response);
}

void InProcessUploads::Stop(const std::string& taskID) {
  network_->post([this, taskID] {
    for (const RunningPtr& running : std::vector(running_)) {
      if (running->request.taskID == taskID) answer(running, 0, {});
    }
  });
}

int InProcessUploads::postReport(const std::string&, const std::string&) {
  return 200;
}
