#include "sdk/runtime/testing/SimulatedStreams.h"

#include <cerrno>
#include <utility>

#include "base/PhoneErrors.h"

namespace runtime {
namespace {

/// One socket of the program, driven on the streams' executor.
class StreamSocket : public std::enable_shared_from_this<StreamSocket> {
 public:
  StreamSocket(std::weak_ptr<SimulatedProgram> program, base::ExecutorPtr executor,
               base::StreamEvents events)
      : program_(std::move(program)), executor_(std::move(executor)), events_(std::move(events)) {}
  ~StreamSocket() {
    if (const auto program = program_.lock()) program->close(descriptor_);
  }

  /// Runs the step on the executor, unless the connection has ended by then.
  void later(std::function<void(StreamSocket&, SimulatedProgram&)> step) {
    executor_->post([weak = weak_from_this(), step = std::move(step)] {
      const auto self = weak.lock();
      const auto program = self ? self->program_.lock() : nullptr;
      if (program && !self->ended_) step(*self, *program);
    });
  }

  void connect(SimulatedProgram& program, const std::string& host, uint16_t port) {
    const auto addresses = program.lookUp(host, AF_UNSPEC);
    if (addresses.empty()) return end(base::phoneErrno(EHOSTUNREACH));
    descriptor_ = program.create(XPTransport::tcp, false, addresses[0].raw()->sa_family);
    program.watch(descriptor_, [weak = weak_from_this()] {
      if (const auto self = weak.lock()) self->later(&StreamSocket::update);
    });
    if (const int error = program.connect(descriptor_, addresses[0].withPort(port))) end(error);
  }

  void write(SimulatedProgram& program, const std::string& bytes) {
    const int error = program.send(descriptor_, bytes).error;
    error == 0 ? events_.written() : end(error);
  }

 private:
  void update(SimulatedProgram& program) {
    const bool isUp = program.peerName(descriptor_).port() != 0;
    if (isUp && !std::exchange(connected_, true)) events_.connected();
    for (char bytes[4096];;) {
      const XPTransfer got = program.receive(descriptor_, bytes, sizeof bytes);
      if (got.wouldBlock()) return;
      if (got.bytes == 0) return end(got.error);
      events_.received({bytes, got.bytes});
    }
  }

  void end(int error) {
    ended_ = true;
    events_.ended(error);
  }

  const std::weak_ptr<SimulatedProgram> program_;
  const base::ExecutorPtr executor_;
  const base::StreamEvents events_;
  int64_t descriptor_ = -1;
  bool connected_ = false;
  bool ended_ = false;
};

class SimulatedStream final : public base::Stream {
 public:
  explicit SimulatedStream(std::shared_ptr<StreamSocket> socket) : socket_(std::move(socket)) {}
  void write(std::string bytes) override {
    socket_->later([bytes = std::move(bytes)](StreamSocket& socket, SimulatedProgram& program) {
      socket.write(program, bytes);
    });
  }

 private:
  const std::shared_ptr<StreamSocket> socket_;
};

}  // namespace

std::unique_ptr<base::Stream> SimulatedStreams::open(std::string host, uint16_t port,
                                                     base::StreamEvents events) {
  if (!executor_) executor_ = base::makeExecutor("streams");
  const auto socket = std::make_shared<StreamSocket>(program_, executor_, std::move(events));
  socket->later([host = std::move(host), port](StreamSocket& self, SimulatedProgram& program) {
    self.connect(program, host, port);
  });
  return std::make_unique<SimulatedStream>(socket);
}

}  // namespace runtime
