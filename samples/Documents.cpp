#include "samples/Documents.h"

#include <zlib.h>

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

/// An archive of files as they are, not compressed.
std::string zip(const std::vector<std::pair<std::string, std::string>>& files) {
  constexpr uint16_t version = 20;
  constexpr uint16_t utf8Names = 1 << 11;
  constexpr uint32_t firstDay = 33 << 16;  // 1 January 1980, midnight
  std::string all;
  std::string directory;
  for (const auto& [name, content] : files) {
    const auto sum =
        crc32(0, reinterpret_cast<const Bytef*>(content.data()), static_cast<uInt>(content.size()));
    const std::string facts = littleEndian()
                                  .write<uint16_t>(version)
                                  .write<uint16_t>(utf8Names)
                                  .write<uint16_t>(0)  // stored
                                  .write<uint32_t>(firstDay)
                                  .write<uint32_t>(static_cast<uint32_t>(sum))
                                  .write<uint32_t>(static_cast<uint32_t>(content.size()))
                                  .write<uint32_t>(static_cast<uint32_t>(content.size()))
                                  .write<uint16_t>(static_cast<uint16_t>(name.size()))
                                  .write<uint16_t>(0)  // nothing more
                                  .bytes();
    const auto place = static_cast<uint32_t>(all.size());
    all += "PK\x03\x04" + facts + name + content;
    directory += "PK\x01\x02" + littleEndian().write<uint16_t>(version).bytes() + facts +
                 std::string(10, '\0') + littleEndian().write<uint32_t>(place).bytes() + name;
  }
  const auto count = static_cast<uint16_t>(files.size());
  return all + directory + "PK\x05\x06" +
         littleEndian()
             .write<uint32_t>(0)  // one disk
             .write<uint16_t>(count)
             .write<uint16_t>(count)
             .write<uint32_t>(static_cast<uint32_t>(directory.size()))
             .write<uint32_t>(static_cast<uint32_t>(all.size()))
             .write<uint16_t>(0)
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

std::string docx(const std::vector<std::string>& lines) {
  const std::string xml = R"(<?xml version="1.0" encoding="UTF-8"?>)";
  const std::string formats = "http://schemas.openxmlformats.org/";
  std::string paragraphs;
  for (const std::string& line : lines) {
    paragraphs += "<w:p><w:r><w:t>" + line + "</w:t></w:r></w:p>";
  }
  return zip({
      {"[Content_Types].xml",
       xml + "<Types xmlns=\"" + formats +
           R"(package/2006/content-types">)"
           R"(<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.)"
           R"(relationships+xml"/>)"
           R"(<Override PartName="/word/document.xml" ContentType="application/vnd.)"
           R"(openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>)"},
      {"_rels/.rels", xml + "<Relationships xmlns=\"" + formats +
                          R"(package/2006/relationships">)" +
                          R"(<Relationship Id="text" Target="word/document.xml" Type=")" + formats +
                          R"(officeDocument/2006/relationships/officeDocument"/></Relationships>)"},
      {"word/document.xml", xml + "<w:document xmlns:w=\"" + formats +
                                R"(wordprocessingml/2006/main"><w:body>)" + paragraphs +
                                "</w:body></w:document>"},
  });
}

}  // namespace samples
