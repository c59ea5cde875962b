#include "service/content/Multipart.h"

namespace service {
namespace {

/// As standardised. It is looked for in all of the body.
constexpr size_t kLongestBoundary = 70;

/// The value behind name= or name="..." in a header.
std::string parameter(std::string_view header, std::string_view name) {
  const std::string start = std::string(name) + "=";
  for (const std::string_view raw : base::split(header, ';')) {
    std::string_view part = base::trim(raw);
    if (!part.starts_with(start)) continue;
    part.remove_prefix(start.size());
    if (part.size() >= 2 && part.front() == '"') part = part.substr(1, part.size() - 2);
    return std::string(part);
  }
  return {};
}

std::string fieldName(std::string_view head) {
  for (const std::string_view line : base::split(head, '\n')) {
    if (base::toLower(line.substr(0, 20)) == "content-disposition:") {
      return parameter(base::trim(line.substr(20)), "name");
    }
  }
  return {};
}

}  // namespace

std::optional<std::map<std::string, std::string_view>> readForm(const base::HttpRequest& request) {
  const std::string boundary = parameter(request.header("Content-Type"), "boundary");
  if (boundary.empty() || boundary.size() > kLongestBoundary) return std::nullopt;
  const std::string mark = "--" + boundary;
  const std::string next = "\r\n" + mark;

  std::string_view rest = request.body;
  const size_t first = rest.find(mark);
  if (first == std::string_view::npos) return std::nullopt;
  rest.remove_prefix(first + mark.size());

  std::map<std::string, std::string_view> fields;
  while (!rest.starts_with("--")) {
    const size_t head = rest.find("\r\n\r\n");
    if (head == std::string_view::npos) return std::nullopt;
    const size_t end = rest.find(next, head + 2);
    if (end == std::string_view::npos) return std::nullopt;
    const size_t from = std::min(head + 4, end);
    fields[fieldName(rest.substr(0, head))] = rest.substr(from, end - from);
    rest.remove_prefix(end + next.size());
  }
  return fields;
}

}  // namespace service
