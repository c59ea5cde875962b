#include "sdk/webnet/wire/Http2Connection.h"

#include <nghttp2/nghttp2.h>

#include "platform/net/UrlProtocol.h"

namespace webnet {
namespace {

constexpr uint32_t kMostStreams = 100;
constexpr int32_t kWindowBytes = 4 << 20;
constexpr size_t kMostHeaderBytes = 256 << 10;

QByteArray bytesOf(const uint8_t* bytes, size_t size) {
  return {reinterpret_cast<const char*>(bytes), static_cast<qsizetype>(size)};
}

/// They point into the headers. The library copies them, and the names in lower case.
std::vector<nghttp2_nv> fieldsOf(const platform::HttpHeaders& headers) {
  const auto raw = [](const QByteArray& bytes) {
    return reinterpret_cast<uint8_t*>(const_cast<char*>(bytes.constData()));
  };
  std::vector<nghttp2_nv> fields;
  for (const auto& [name, value] : headers) {
    if (platform::isHopByHop(name)) continue;
    fields.push_back({raw(name), raw(value), size_t(name.size()), size_t(value.size()), 0});
  }
  return fields;
}

}  // namespace

struct Http2Connection::Callbacks {
  static Http2Connection& owner(void* self) { return *static_cast<Http2Connection*>(self); }

  static int beginHeaders(nghttp2_session*, const nghttp2_frame*, void* self) {
    owner(self).block_.clear();
    owner(self).blockBytes_ = 0;
    return 0;
  }

  static int header(nghttp2_session*, const nghttp2_frame*, const uint8_t* name, size_t nameSize,
                    const uint8_t* value, size_t valueSize, uint8_t, void* self) {
    owner(self).blockBytes_ += nameSize + valueSize;
    if (owner(self).blockBytes_ > kMostHeaderBytes) return NGHTTP2_ERR_CALLBACK_FAILURE;
    owner(self).block_.append({bytesOf(name, nameSize), bytesOf(value, valueSize)});
    return 0;
  }

  static int frame(nghttp2_session*, const nghttp2_frame* frame, void* self) {
    Http2Connection& connection = owner(self);
    const nghttp2_frame_hd& head = frame->hd;
    if (head.type == NGHTTP2_SETTINGS) connection.isEstablished_ = true;
    if (head.type == NGHTTP2_HEADERS) connection.events_.headers(head.stream_id, connection.block_);
    const bool isMessage = head.type == NGHTTP2_HEADERS || head.type == NGHTTP2_DATA;
    if (isMessage && head.flags & NGHTTP2_FLAG_END_STREAM) connection.events_.ended(head.stream_id);
    return 0;
  }

  /// One slow reader must not hold up the connection's other streams.
  static int data(nghttp2_session* session, uint8_t, int32_t stream, const uint8_t* bytes,
                  size_t size, void* self) {
    nghttp2_session_consume_connection(session, size);
    owner(self).events_.data(stream, bytesOf(bytes, size));
    return 0;
  }

  static int closed(nghttp2_session*, int32_t stream, uint32_t error, void* self) {
    owner(self).bodies_.erase(stream);
    owner(self).events_.closed(stream, error == NGHTTP2_NO_ERROR         ? Closing::complete
                                       : error == NGHTTP2_REFUSED_STREAM ? Closing::refused
                                                                         : Closing::broken);
    return 0;
  }

  static ssize_t readBody(nghttp2_session*, int32_t stream, uint8_t* to, size_t room,
                          uint32_t* flags, nghttp2_data_source*, void* self) {
    Body& body = owner(self).bodies_[stream];
    const qsizetype size = std::min(static_cast<qsizetype>(room), body.bytes.size() - body.sent);
    std::copy_n(body.bytes.constData() + body.sent, size, to);
    body.sent += size;
    if (body.sent == body.bytes.size()) *flags |= NGHTTP2_DATA_FLAG_EOF;
    return size;
  }

  static const nghttp2_data_provider* providerOf(const QByteArray& body) {
    static const nghttp2_data_provider provider{{}, readBody};
    return body.isEmpty() ? nullptr : &provider;
  }
};

Http2Connection::Http2Connection(Role role, Events events) : events_(std::move(events)) {
  nghttp2_session_callbacks* callbacks = nullptr;
  nghttp2_session_callbacks_new(&callbacks);
  nghttp2_session_callbacks_set_on_begin_headers_callback(callbacks, Callbacks::beginHeaders);
  nghttp2_session_callbacks_set_on_header_callback(callbacks, Callbacks::header);
  nghttp2_session_callbacks_set_on_frame_recv_callback(callbacks, Callbacks::frame);
  nghttp2_session_callbacks_set_on_data_chunk_recv_callback(callbacks, Callbacks::data);
  nghttp2_session_callbacks_set_on_stream_close_callback(callbacks, Callbacks::closed);
  nghttp2_option* options = nullptr;
  nghttp2_option_new(&options);
  nghttp2_option_set_no_auto_window_update(options, 1);
  const auto make =
      role == Role::client ? nghttp2_session_client_new2 : nghttp2_session_server_new2;
  make(&session_, callbacks, this, options);
  nghttp2_option_del(options);
  nghttp2_session_callbacks_del(callbacks);

  const nghttp2_settings_entry settings[] = {
      {NGHTTP2_SETTINGS_ENABLE_PUSH, 0},
      {NGHTTP2_SETTINGS_MAX_CONCURRENT_STREAMS, kMostStreams},
      {NGHTTP2_SETTINGS_INITIAL_WINDOW_SIZE, kWindowBytes}};
  nghttp2_submit_settings(session_, 0, settings, std::size(settings));
  nghttp2_session_set_local_window_size(session_, 0, 0, kWindowBytes);
}

Http2Connection::~Http2Connection() {
  nghttp2_session_del(session_);
}

bool Http2Connection::receive(std::string_view bytes) {
  const auto* const raw = reinterpret_cast<const uint8_t*>(bytes.data());
  return nghttp2_session_mem_recv(session_, raw, bytes.size()) >= 0;
}

std::string Http2Connection::takeOutput() {
  std::string output;
  const uint8_t* bytes = nullptr;
  for (ssize_t size = 0; (size = nghttp2_session_mem_send(session_, &bytes)) > 0;) {
    output.append(reinterpret_cast<const char*>(bytes), static_cast<size_t>(size));
  }
  return output;
}

bool Http2Connection::acceptsRequests() const {
  return nghttp2_session_check_request_allowed(session_) != 0;
}

size_t Http2Connection::mostStreams() const {
  return nghttp2_session_get_remote_settings(session_, NGHTTP2_SETTINGS_MAX_CONCURRENT_STREAMS);
}

int Http2Connection::submitRequest(const platform::HttpHeaders& headers, const QByteArray& body,
                                   int priority) {
  nghttp2_priority_spec weight;
  nghttp2_priority_spec_init(&weight, 0, NGHTTP2_MAX_WEIGHT >> priority, 0);
  const auto fields = fieldsOf(headers);
  const int stream = nghttp2_submit_request(session_, &weight, fields.data(), fields.size(),
                                            Callbacks::providerOf(body), nullptr);
  if (stream > 0) bodies_[stream] = {body};
  return stream;
}

void Http2Connection::submitResponse(int stream, const platform::HttpHeaders& headers,
                                     const QByteArray& body) {
  const bool isOpen = nghttp2_session_get_stream_local_close(session_, stream) == 0;
  if (!isOpen) return;  // the peer has cancelled it
  const auto fields = fieldsOf(headers);
  bodies_[stream] = {body};
  nghttp2_submit_response(session_, stream, fields.data(), fields.size(),
                          Callbacks::providerOf(body));
}

void Http2Connection::consume(int stream, size_t bytes) {
  nghttp2_session_consume_stream(session_, stream, bytes);
}

void Http2Connection::reset(int stream) {
  nghttp2_submit_rst_stream(session_, 0, stream, NGHTTP2_CANCEL);
}

}  // namespace webnet
