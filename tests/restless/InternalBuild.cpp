#include "tests/restless/InternalBuild.h"

#include <cstdlib>

#include "base/Files.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/records/PropertyList.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace restless {

void useInternalBuild(const std::filesystem::path& folder) {
  const std::filesystem::path usual = platform::Bundle().folder().toStdString();
  std::filesystem::create_directories(folder);
  for (const auto& entry : std::filesystem::directory_iterator(usual)) {
    if (entry.path().filename() == "Info.plist") continue;
    std::filesystem::create_symlink(entry.path(), folder / entry.path().filename());
  }
  const std::string usualFacts = base::readFile(usual / "Info.plist").value();
  QVariantMap facts = platform::PropertyList::read(QByteArray::fromStdString(usualFacts)).toMap();
  facts["Market version"] = "BLX";
  if (!base::replaceFile(folder / "Info.plist",
                         platform::PropertyList::write(facts).toStdString())) {
    throw std::runtime_error("cannot write the internal build's facts");
  }
  ::setenv("ZELVAR_RESOURCES", folder.c_str(), 1);
}

void leaveTestServer() {
  platform::UserDefaults::standard()->remove("QelIPv2");
  NewQelSdkHelper::sharedInstance()->setDebugIP({}, 0);
}

}  // namespace restless
