#include "sdk/transfer/upload/testing/InProcessUploads.h"

#include <algorithm>
#include <regex>

#include "base/RandomSource.h"

struct InProcessUploads::Running {
  UploadRequest request;
};

namespace {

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

/// The answer with a fault in what it says.
std::string spoilt(const std::string& answer) {
  const uint64_t fault = base::random().below(4);
  const int64_t values[] = {-5, 20, 1LL << 40, -524'288};
  const int64_t value = values[base::random().below(4)];
  const auto replaced = [&](const std::string& name, const std::string& number) {
    return std::regex_replace(answer, std::regex("(\"" + name + "\": )([0-9]+)"), "$01" + number);
  };
  if (fault == 0) return replaced("retcode", std::to_string(static_cast<int>(value)));
  if (fault == 1) return replaced("id", "0");
  if (fault == 2) return replaced("offset", std::to_string(value));
  return replaced("(?:id|offset|uploadeddatalen)", "$02.0");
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
  const std::string response = content_.answer(toHttp(running->request)).body;
  running->request.progress(size, size);
  later(running, [=, this] {
    if (fault == 2) return answer(running, 20'056, {});  // lost on the way back
    if (fault == 3) return answer(running, 0, response.substr(0, response.size() / 2));
    if (fault == 4) return answer(running, 0, "<html>Bad gateway</html>");
    answer(running, 0, fault == 1 ? spoilt(response) : response);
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
