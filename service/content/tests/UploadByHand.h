#pragma once

#include <string>

#include "base/Digest.h"
#include "base/Text.h"
#include "service/content/ArrivingContent.h"
#include "service/content/Content.h"

/// The upload protocol, spoken by hand. Each function returns the answer's text.
namespace service::byhand {

inline base::HttpRequest form(const std::string& query, const std::string& field,
                              const std::string& json, const std::string& data) {
  base::HttpRequest request{"POST", "/fileup/zelvar?" + query, {}, {}};
  request.headers.emplace("Content-Type", "multipart/form-data; boundary=\"b\"");
  const std::string name = "--b\r\ncontent-disposition: form-data; name=\"";
  request.body = name + field + "\"\r\n\r\n" + json + "\r\n";
  if (!data.empty()) request.body += name + "data\"\r\n\r\n" + data + "\r\n";
  request.body += "--b--";
  return request;
}

inline std::string post(Content& content, const std::string& query, const std::string& field,
                        const std::string& json, const std::string& data) {
  return content.answer(form(query, field, json, data)).body;
}

/// The list of the file's blocks, as a client makes it.
inline std::string blockList(const std::string& file) {
  std::string blocks;
  base::Sha1 sha1;
  for (size_t at = 0; at < file.size(); at += kBlockSize) {
    const std::string block = file.substr(at, kBlockSize);
    sha1.add(block);
    const bool last = at + kBlockSize >= file.size();
    std::string state = last ? sha1.finish() : sha1.chainingValue();
    for (size_t i = 0; !last && i < state.size(); i += 4) {
      std::swap(state[i], state[i + 3]);
      std::swap(state[i + 1], state[i + 2]);
    }
    blocks += (at ? ", " : "") + ("{\"offset\": " + std::to_string(at)) + ", \"sha\": \"" +
              base::toHex(state) + "\", \"size\": " + std::to_string(block.size()) + "}";
  }
  return "[" + blocks + "]";
}

/// With `data`, the file comes along.
inline std::string announce(Content& content, const std::string& file, const std::string& key,
                            const std::string& data = {}) {
  return post(content,
              "method=createfile&uin=7&filesha=" + base::toHex(base::sha1(file)) +
                  "&filesize=" + std::to_string(file.size()),
              "jsoncreate",
              "{\"blocks\": " + blockList(file) + ", \"uploadkey\": \"" + base::toHex(key) + "\"}",
              data);
}

/// Sends the block with the upload key of the announcement's answer.
inline std::string send(Content& content, const std::string& answer, int channel, size_t block,
                        const std::string& bytes) {
  const size_t at = answer.find("\"ukeyid\": \"") + 11;
  return post(content, "method=upload", "json",
              "{\"channel\": {\"id\": " + std::to_string(channel) +
                  ", \"offset\": " + std::to_string(block * kBlockSize) + "}, \"ukeyid\": \"" +
                  answer.substr(at, answer.find('"', at) - at) + "\"}",
              bytes);
}

}  // namespace service::byhand
