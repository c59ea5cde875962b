#include "platform/text/TextDecoding.h"

#include <gtest/gtest.h>
#include <unicode/ucnv.h>

namespace {

QByteArray inEncoding(const char* encoding, const QString& text) {
  QByteArray bytes(4 * text.size(), '\0');
  UErrorCode status = U_ZERO_ERROR;
  UConverter* const converter = ucnv_open(encoding, &status);
  bytes.resize(ucnv_fromUChars(converter, bytes.data(), static_cast<int32_t>(bytes.size()),
                               reinterpret_cast<const char16_t*>(text.utf16()),
                               static_cast<int32_t>(text.size()), &status));
  ucnv_close(converter);
  return bytes;
}

TEST(TextDecoding, TellsTheLanguagesApart) {
  const struct {
    const char* encoding;
    QString text;
  } kTexts[] = {
      {"windows-1252", "Kündigung"},
      {"windows-1252", "Name;Ort;Straße\nMüller;Köln;Hauptstraße 5\nSchmidt;Düsseldorf;\n"},
      {"windows-1252", "café crème, déjà vu à la plage où l'été"},
      {"windows-1252", "¡Hola señor!"},
      {"windows-1252", "Björk"},
      {"windows-1252", "Déjà vu"},
      {"windows-1252", "Nää yöt"},
      {"windows-1252", QString(20'000, u'a') + "\nStraße und Brücke\n"},
      {"windows-1250", "Dziękuję bardzo za wiadomość, pozdrawiam serdecznie"},
      {"windows-1251", "Привет, как дела? Сегодня хорошая погода, пойдём гулять в парк."},
      {"windows-1251", "ДОГОВОР АРЕНДЫ"},
      {"GB18030", "你好，世界"},
      {"GB18030", "log: 上传失败 error=5\nlog: 下载完成\n"},
      {"GB18030", "TODO: buy milk 牛奶"},
      {"GB18030", "①②③ 25℃ α"},
      {"GB18030", "朱镕基 囍 喆 堃"},
      {"Big5", "你好"},
      {"Big5", "臺北市信義區"},
      {"Shift_JIS", "こんにちは"},
      {"Shift_JIS", "空も飛べるはず\nスピッツ"},
  };
  for (const auto& [encoding, text] : kTexts) {
    const auto decoded = platform::decodeText(inEncoding(encoding, text));
    EXPECT_EQ(decoded.value_or(platform::DecodedText()).text, text) << encoding;
  }
}

}  // namespace
