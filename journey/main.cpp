#include <unistd.h>

#include <QCoreApplication>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "base/Executor.h"
#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "journey/ControlClient.h"
#include "journey/Folders.h"
#include "samples/Photo.h"
#include "samples/Video.h"

namespace {

namespace fs = std::filesystem;
using namespace journey;

constexpr const char* kHelp =
    "zelvar-journey CLOUD PHONE [FOLDER]\n"
    "Travels once through the cloud that runs on the folder CLOUD: signs in, looks around, sends\n"
    "FOLDER (or one made up), fetches it back and compares. The folder PHONE keeps what a phone\n"
    "would; killed and started again, the journey goes on where it was.\n";

const std::string kFolderName = "旅行 ";

/// Prints one line for each step, and for many files a counter that stays in its line.
class Report {
 public:
  void step(const std::string& text) const { std::cout << text << std::endl; }
  Progress counter(const std::string& verb) {
    files_ = 0;
    bytes_ = 0;
    sent_ = 0;
    return [this, verb](const std::string& name, int64_t bytes, bool isNew) {
      ++files_;
      bytes_ += bytes;
      sent_ += isNew ? 1 : 0;
      if (!isTerminal_) return;
      std::printf("\r\033[K  %s %d files, %.1f MB: %s", verb.c_str(), files_,
                  static_cast<double>(bytes_) / 1e6, name.c_str());
      std::fflush(stdout);
    };
  }
  void endCounter() const {
    std::printf("%s  %d files, %d of them new\n", isTerminal_ ? "\r\033[K" : "", files_, sent_);
    std::fflush(stdout);
  }

 private:
  const bool isTerminal_ = ::isatty(STDOUT_FILENO) != 0;
  int files_ = 0;
  int sent_ = 0;
  int64_t bytes_ = 0;
};

/// Some folders with small files and one of several blocks; made only once, under a name of its
/// own.
fs::path madeUpFolder(const fs::path& phone) {
  for (const auto& entry : fs::directory_iterator(phone)) {
    if (entry.path().filename().string().starts_with(kFolderName)) return entry.path();
  }
  const fs::path folder = phone / (kFolderName + base::random().uuid().substr(0, 4));
  const fs::path draft = phone / "draft";
  fs::remove_all(draft);
  const auto write = [](const fs::path& path, const std::string& bytes) {
    if (!base::replaceFile(path, bytes, base::Durable::process)) {
      throw std::runtime_error("cannot write " + path.string());
    }
  };
  const QDateTime now = QDateTime::fromMSecsSinceEpoch(base::clock().wallMs());
  const char* const days[] = {"第一天", "第二天", "第三天"};
  for (int each = 0; each < 36; ++each) {
    const samples::Photo photo{.number = 3001 + each,
                               .taken = now.addDays(each / 12 - 3).addSecs(each * 60)};
    write(draft / days[each / 12] / photo.fileName(), photo.jpeg());
  }
  write(draft / "电影.mp4", samples::video(20));
  fs::rename(draft, folder);
  return folder;
}

/// The user agrees to the sign-in, as soon as there is a cloud to ask.
std::string authorisation(const base::Deployment& deployment) {
  for (int tries = 0;; ++tries) {
    try {
      return askControl(deployment, "authorise?user=" + deployment.text("home.user"));
    } catch (const std::runtime_error&) {
      if (tries == 300) throw;
    }
    base::pause(base::Millis(200));
  }
}

/// Later steps are tried for a long time, but a cloud that does not answer at all is reported. One
/// that starts at the same moment may take a while on a busy machine.
base::Delayed giveUpLater(const base::Deployment& deployment) {
  constexpr base::Millis kPatience(60'000);
  return base::mainExecutor()->postAfter(kPatience, [port = deployment.text("access.ports")] {
    std::cerr << "Cannot sign in: no cloud answers on port " << port << ". Is it running?"
              << std::endl;
    std::_Exit(1);  // like a kill, which the phone is made to survive
  });
}

int travel(const fs::path& cloudFolder, const fs::path& phoneFolder, fs::path folder) {
  const auto deployment = base::Deployment::load(cloudFolder / "deployment");
  if (!deployment) {
    std::cerr << "There is no cloud in " << cloudFolder.string() << ".\n";
    return 1;
  }
  Report report;
  Phone phone(*deployment, phoneFolder);
  const base::Delayed deadline = giveUpLater(*deployment);
  const auto account = phone.signIn([&] { return authorisation(*deployment); });
  base::mainExecutor()->cancel(deadline);
  report.step("Signed in as " + account->name().toStdString() + ", " +
              std::to_string(account->used_space() / 1'000'000) + " MB in the cloud");

  size_t folders = 0;
  size_t files = 0;
  phone.walk(account->mainkey(), [&](const Phone::Listing& listing) {
    ++folders;
    files += listing.files.size();
  });
  report.step("Looked around: " + std::to_string(folders) + " folders, " + std::to_string(files) +
              " files");

  if (folder.empty()) folder = madeUpFolder(phoneFolder);
  report.step("Sending " + folder.string());
  const QByteArray sent = sendFolder(phone, folder, account->mainkey(), report.counter("sending"));
  report.endCounter();

  const fs::path back = phoneFolder / "back" / folder.filename();
  report.step("Fetching it into " + back.string());
  fetchFolder(phone, sent, back, report.counter("fetching"));
  report.endCounter();

  const bool isSame = contentsOf(folder) == contentsOf(back);
  report.step(isSame ? "Both folders are the same: nothing lost, nothing doubled."
                     : "The folders DIFFER.");
  return isSame ? 0 : 1;
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 3) {
    std::cout << kHelp;
    return 2;
  }
  // Only so that the program finds its resources.
  const QCoreApplication application(count, arguments);
  int result = 1;
  try {
    result = travel(arguments[1], arguments[2], count > 3 ? fs::path(arguments[3]) : fs::path());
  } catch (const std::exception& error) {
    std::cerr << "The journey ended early: " << error.what() << std::endl;
  }
  // As the app ends: the workers are not joined, so no static object may be destroyed under them.
  std::fflush(nullptr);
  std::_Exit(result);
}
