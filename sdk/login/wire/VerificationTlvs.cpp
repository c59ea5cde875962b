#include "sdk/login/wire/VerificationTlvs.h"

namespace {

constexpr size_t kLongestWording = 131;
constexpr int kKeyTooLong = -50;
constexpr int kTextTooLong = -57;

template <class Width>
void shortText(Fields& f, QString& text, int tooLong) {
  const size_t size = f.count<Width>(static_cast<size_t>(text.toUtf8().size()));
  if (size > kLongestWording) f.fail(tooLong);
  f.raw(text, size);
}

struct Wording {
  QString key;
  QString text;
  void fields(Fields& f) {
    shortText<uint8_t>(f, key, kKeyTooLong);
    shortText<uint32_t>(f, text, kTextTooLong);
  }
};

}  // namespace

void AuthexTlv_0x165::fields(Fields& f) {
  std::vector<Wording> wordings;
  for (const auto& [key, text] : picWordings.toStdMap()) wordings.push_back({key, text});
  f(field::list<uint32_t>(wordings));
  if (!f.reads()) return;
  if (!f.ok() && !wordings.empty()) wordings.pop_back();
  for (const auto& [key, text] : wordings) picWordings.insert(key, text);
}
