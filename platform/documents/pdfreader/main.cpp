// Reads one PDF file, its standard input, for the program at the other end of its standard output.
// The file may be made to crash or to hang what reads it.
#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <QFile>
#include <QPainter>
#include <QPdfDocument>
#include <cstring>

#include "base/net/LoopbackServer.h"
#include "platform/documents/PdfRequest.h"

namespace {

using platform::PdfRequest;
using platform::PdfSummary;

constexpr rlim_t kMostMemory = rlim_t{2} << 30;
constexpr int kKeptMemory = 32 << 20;
constexpr int kProbedPages = 10;
/// The client waits less long, but it may be gone.
constexpr int kMostSeconds = 60;

template <class Value>
std::string bytesOf(const Value& value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

/// The count of pages is only a claim of the file.
bool hasPages(const QPdfDocument& document) {
  for (int page = 0; page < std::min(document.pageCount(), kProbedPages); ++page) {
    if (!document.pagePointSize(page).isEmpty()) return true;
  }
  return false;
}

PdfSummary open(QPdfDocument& document, QFile& file, const std::string& password) {
  document.setPassword(QString::fromStdString(password));
  document.load(&file);
  if (document.error() == QPdfDocument::Error::IncorrectPassword) return {PdfSummary::locked, 0};
  const bool isSound = document.error() == QPdfDocument::Error::None && hasPages(document);
  if (!isSound) return {PdfSummary::broken, 0};
  return {PdfSummary::ready, document.pageCount()};
}

std::string paint(QPdfDocument& document, const PdfRequest& request) {
  const QSize size(request.width, request.height);
  QPdfDocumentRenderOptions options;
  if (request.pageWidth > 0) {
    options.setScaledSize({request.pageWidth, request.pageHeight});
    options.setScaledClipRect({{request.left, request.top}, size});
  }
  const QImage painted = document.render(request.page, size, options);
  if (painted.isNull()) return {};
  std::string pixels(size_t{4} * request.width * request.height, '\xFF');
  QImage paper(reinterpret_cast<uchar*>(pixels.data()), request.width, request.height,
               QImage::Format_RGB32);
  QPainter(&paper).drawImage(0, 0, painted);
  return pixels;
}

}  // namespace

int main() {
  // Memory for a picture is used again for the next, and not fetched anew, which takes longer than
  // to draw a page.
  mallopt(M_MMAP_THRESHOLD, kKeptMemory);
  mallopt(M_TRIM_THRESHOLD, kKeptMemory);
#ifndef __SANITIZE_ADDRESS__  // it reserves more than anybody has
  const rlimit memory{kMostMemory, kMostMemory};
  setrlimit(RLIMIT_DATA, &memory);
#endif
  base::Connection client(STDOUT_FILENO);
  client.write("!");
  QFile file;
  file.open(STDIN_FILENO, QFile::ReadOnly);
  QPdfDocument document;
  while (const auto bytes = client.read(sizeof(PdfRequest))) {
    PdfRequest request;
    std::memcpy(&request, bytes->data(), sizeof request);
    alarm(kMostSeconds);
    std::string answer;
    if (request.action == PdfRequest::open) {
      answer = bytesOf(open(document, file, client.read(request.page).value_or("")));
    } else if (request.action == PdfRequest::measure) {
      answer = bytesOf(document.pagePointSize(request.page));
    } else {
      answer = paint(document, request);
    }
    alarm(0);
    client.write(bytesOf(static_cast<uint32_t>(answer.size())));
    client.write(answer);
  }
}
