#include "app/shared/filelist/ListLoader.h"

#include "base/Executor.h"

void ListLoader::load(Request request, Show show) {
  const auto isCurrent = [newest = newestRequest_, own = ++*newestRequest_] {
    return *newest == own;
  };
  const auto newestAnswer = std::make_shared<Counter>();
  const Reply reply = [=, queue = queue_](Status status, std::function<Content()> build) {
    // An error brings no content, so the answer before it is still needed.
    const uint64_t number = status.error ? newestAnswer->load() : ++*newestAnswer;
    queue.async([=, build = std::move(build)] {
      if (!isCurrent() || *newestAnswer != number) return;
      const auto content = std::make_shared<Content>(status.error ? Content() : build());
      base::postToMain([=] {
        if (isCurrent()) show(*content, status);
      });
    });
  };
  queue_.async([request = std::move(request), reply] { request(reply); });
}
