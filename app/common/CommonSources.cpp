#include "app/common/CommonSources.h"

#include "base/Process.h"
#include "platform/foundation/Settable.h"

namespace {

CommonSources current() {
  return base::shared<platform::Settable<CommonSources>>()->get();
}

template <class T>
T ask(const std::function<T()>& source) {
  return source ? source() : T{};
}

}  // namespace

void CommonSources::set(CommonSources sources) {
  base::shared<platform::Settable<CommonSources>>()->set(std::move(sources));
}

int64_t CommonSources::currentUin() {
  return ask(current().uin);
}
QString CommonSources::currentOfficeSupportEditFormat() {
  return ask(current().officeSupportEditFormat);
}
QVariantMap CommonSources::currentFilePreviewConfigDict() {
  return ask(current().filePreviewConfigDict);
}
