// links: app_preview samples platform_ui platform_foundation
#include <sched.h>

#include <QGuiApplication>
#include <QTemporaryDir>
#include <cstdio>
#include <ctime>

#include "app/features/preview/Viewers.h"
#include "app/features/preview/pdf/PDFReader.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "bench/Measure.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/view/Window.h"
#include "samples/Photo.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// From the tap on a file that lies on the phone to the first frame that shows its content, on one
/// core. Each round opens a file that no cache knows. Then the pages of the PDF, one after another.
namespace {

const int kRounds = roundsOr(7);

class Opener final : public ui::ViewController, public ZVContainerDataSource {
 public:
  ZelvarFilePtr file;

 private:
  int numberOfItemsInContainerViewController(ZVContainerViewController&) override { return 1; }
  ListItem previewItemAtIndexPath(ZVContainerViewController&, ui::IndexPath) override {
    return file;
  }
};

struct Sample {
  const char* title;
  const char* extension;
  ZelvarFile::Category category;
  QByteArray content;
  /// Tells the content from placeholders, by one frame.
  std::function<bool(const QImage&)> isShown;
};

/// 5 MB in GB 18030.
QByteArray novel() {
  const QByteArray line =
      QByteArray("\xC9\xBD\xB8\xDF\xD4\xC2\xD0\xA1\xA3\xAC").repeated(20) + '\n';
  return line.repeated(5'000'000 / line.size());
}

bool hasInk(const QImage& frame) {
  for (int x = 20; x < 200; ++x) {
    if (qGray(frame.pixel(x, 170)) < 100) return true;
  }
  return false;
}

/// Prints the time on the clock, and the processor's, which a busy machine hardly changes.
class Timings {
 public:
  void add(const std::function<void()>& work) {
    const std::clock_t before = std::clock();
    wall_.push_back(1e3 * seconds(work));
    processor_.push_back(1e3 * double(std::clock() - before) / CLOCKS_PER_SEC);
  }
  void print(const char* title) const {
    std::printf("%-28s first %4.0f ms (processor %3.0f)  median %4.0f ms (processor %3.0f)\n",
                title, wall_.front(), processor_.front(), median(wall_), median(processor_));
  }

 private:
  static double median(std::vector<double> times) {
    std::ranges::sort(times);
    return times[times.size() / 2];
  }

  std::vector<double> wall_;
  std::vector<double> processor_;
};

ZelvarFilePtr newFile(const Sample& sample, int round) {
  const auto file = std::make_shared<ZelvarFile>();
  file->setName(QString("%1.%2").arg(round).arg(sample.extension));
  file->setType(sample.category);
  file->setFilePath(platform::documentsFolder() + '/' + file->name());
  if (!platform::files::replace(file->filePath(), sample.content)) std::abort();
  return file;
}

void measure(ui::ImageHost& host, ui::Window& window, const Sample& sample) {
  Timings timings;
  for (int round = 0; round < kRounds; ++round) {
    const auto opener = std::make_shared<Opener>();
    const auto navigation = std::make_shared<ui::NavigationController>(opener);
    opener->file = newFile(sample, round);
    window.setRootController(navigation);
    timings.add([&] {
      const auto container = std::make_shared<ZVContainerViewController>();
      container->setDataSource(opener.get());
      navigation->push(container, false);
      while (host.takePainted().isEmpty() || !sample.isShown(host.picture())) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
      }
    });
    navigation->pop(false);
  }
  timings.print(sample.title);
}

void turnPages(const QString& path) {
  const auto reader = std::make_shared<PDFReader>(path);
  bool isReady = false;
  reader->parsePDFFile({}, [&](PDFReader::State, int) { isReady = true; });
  const auto waitFor = [](const bool& done) {
    while (!done) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  };
  waitFor(isReady);
  Timings timings;
  for (int page = 0; page < 100; ++page) {
    timings.add([&] {
      bool isShown = false;
      reader->pageThumbAtIndex(page, {750, 1334}, reader, [&](auto...) { isShown = true; });
      waitFor(isShown);
    });
  }
  timings.print("another page of the PDF");
}

void useOneCore() {
  cpu_set_t cores;
  CPU_ZERO(&cores);
  CPU_SET(sched_getcpu(), &cores);
  sched_setaffinity(0, sizeof(cores), &cores);
}

}  // namespace

int main(int argc, char** argv) {
  useOneCore();
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  const platform::MainQueue main;
  const QTemporaryDir folder;
  platform::setRootFolder(folder.path());
  ui::ImageHost host;
  const auto window = std::make_shared<ui::Window>();
  window->makeKeyAndVisible();
  preview::start();

  const auto photo = QByteArray::fromStdString(samples::Photo{1, {4000, 3000}}.jpeg());
  const Sample files[] = {
      {"picture of 12 megapixels", "jpg", ZelvarFile::picture, photo,
       [](const QImage& frame) { return frame.pixelColor(4, 667) != Qt::white; }},
      {"PDF of 500 pages", "pdf", ZelvarFile::document, platform::files::read(LONG_PDF).value(),
       [](const QImage& frame) { return frame.pixelColor(375, 667) == Qt::red; }},
      {"5 MB of text in GB 18030", "txt", ZelvarFile::document, novel(), hasInk},
  };
  for (const Sample& sample : files) measure(host, *window, sample);
  turnPages(LONG_PDF);

  Timings decoding;
  for (int round = 0; round < kRounds; ++round)
    decoding.add([&] { (void)QImage::fromData(photo); });
  decoding.print("decoding the picture alone");
}
