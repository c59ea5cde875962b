#include "journey/ControlClient.h"

#include <stdexcept>

#include "base/Text.h"
#include "base/net/LoopbackServer.h"

namespace journey {

std::string askControl(const base::Deployment& deployment, const std::string& question) {
  const std::string url = deployment.text("control.url");
  const size_t colon = url.rfind(':');
  const size_t slash = url.find('/', colon);
  const auto port = base::toNumber<uint16_t>(url.substr(colon + 1, slash - colon - 1)).value_or(0);
  const auto line = base::Connection::open(url.substr(7, colon - 7), port);
  if (!line) throw std::runtime_error("no cloud answers at " + url);
  line->write("POST " + url.substr(slash) + question +
              " HTTP/1.1\r\nHost: cloud\r\nContent-Length: 0\r\n\r\n");
  const std::string head = line->readUntil("\r\n\r\n").value_or("");
  const size_t length = base::toLower(head).find("content-length:");
  if (!head.starts_with("HTTP/1.1 200") || length == std::string::npos) {
    throw std::runtime_error("the cloud refuses " + question);
  }
  const size_t size =
      base::toNumber<size_t>(base::trim(base::split(head.substr(length + 15), '\r').front()))
          .value_or(0);
  return line->read(size).value_or("");
}

}  // namespace journey
