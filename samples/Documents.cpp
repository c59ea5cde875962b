#include "samples/Documents.h"

#include <cmath>
#include <numbers>

#include "base/Bytes.h"
#include "base/Format.h"
#include "samples/Dice.h"

namespace samples {
namespace {

constexpr double kPi = std::numbers::pi;

base::ByteWriter littleEndian() {
  return base::ByteWriter(base::ByteOrder::little);
}

/// Its content is padded to an even length.
std::string chunk(std::string_view name, const std::string& content) {
  return littleEndian()
      .write(name)
      .write<uint32_t>(content.size())
      .write(content + std::string(content.size() % 2, '\0'))
      .bytes();
}

}  // namespace

std::string song(uint64_t number, int seconds, const SongTags& tags) {
  constexpr int rate = 22'050;
  constexpr double scale[] = {0, 2, 4, 7, 9, 12, 14};
  Dice dice(number);
  base::ByteWriter sound = littleEndian();
  const int notes = seconds * 3;
  for (int note = 0; note < notes; ++note) {
    const double pitch = 220 * std::exp2(scale[static_cast<int>(dice(0, 7))] / 12);
    for (int at = 0; at < rate / 3; ++at) {
      const double time = static_cast<double>(at) / rate;
      const double tone = std::sin(2 * kPi * pitch * time) + 0.4 * std::sin(4 * kPi * pitch * time);
      sound.write<int16_t>(static_cast<int16_t>(9000 * tone * std::exp(-5 * time)));
    }
  }
  const std::string format = littleEndian()
                                 .write<uint16_t>(1)  // plain samples
                                 .write<uint16_t>(1)  // one channel
                                 .write<uint32_t>(rate)
                                 .write<uint32_t>(rate * 2)
                                 .write<uint16_t>(2)
                                 .write<uint16_t>(16)
                                 .bytes();
  std::string names;
  if (!tags.singer.empty()) names += chunk("IART", tags.singer);
  if (!tags.album.empty()) names += chunk("IPRD", tags.album);
  return chunk("RIFF", "WAVE" + chunk("fmt ", format) +
                           (names.empty() ? "" : chunk("LIST", "INFO" + names)) +
                           chunk("data", sound.bytes()));
}

std::string pdf(const std::string& text) {
  const std::string page = "BT /F1 24 Tf 72 720 Td (" + text + ") Tj ET";
  const std::string objects[] = {
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
      "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R "
      "/Resources << /Font << /F1 5 0 R >> >> >>",
      "<< /Length " + std::to_string(page.size()) + " >>\nstream\n" + page + "\nendstream",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
  };
  std::string file = "%PDF-1.4\n";
  std::string places = "0000000000 65535 f \n";
  int number = 0;
  for (const std::string& object : objects) {
    places += base::format("%010zu 00000 n \n", file.size());
    file += std::to_string(++number) + " 0 obj\n" + object + "\nendobj\n";
  }
  const size_t table = file.size();
  return file + "xref\n0 6\n" + places + "trailer\n<< /Size 6 /Root 1 0 R >>\nstartxref\n" +
         std::to_string(table) + "\n%%EOF\n";
}

}  // namespace samples
