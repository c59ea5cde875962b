#include <QDateTime>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>
#include <algorithm>

#include "platform/foundation/records/PropertyListForms.h"

namespace platform {
namespace {

bool fitsIntoXml(const QString& text) {
  return std::all_of(text.begin(), text.end(),
                     [](QChar c) { return c >= QChar(32) || c == '\t' || c == '\n' || c == '\r'; });
}

bool write(QXmlStreamWriter& xml, const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::Bool:
      xml.writeEmptyElement(value.toBool() ? "true" : "false");
      return true;
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
      xml.writeTextElement("integer", value.toString());
      return true;
    case QMetaType::Double:
      xml.writeTextElement("real", QString::number(value.toDouble(), 'g', 17));
      return true;
    case QMetaType::QDateTime:
      xml.writeTextElement("date", value.toDateTime().toUTC().toString(Qt::ISODate));
      return true;
    case QMetaType::QByteArray:
      xml.writeTextElement("data", QString::fromLatin1(value.toByteArray().toBase64()));
      return true;
    case QMetaType::QString:
      xml.writeTextElement("string", value.toString());
      return fitsIntoXml(value.toString());
    case QMetaType::QVariantList: {
      const QVariantList list = value.toList();
      xml.writeStartElement("array");
      const bool ok = std::all_of(list.begin(), list.end(),
                                  [&](const QVariant& element) { return write(xml, element); });
      xml.writeEndElement();
      return ok;
    }
    default: {
      const QVariantMap map = value.toMap();
      xml.writeStartElement("dict");
      bool ok = true;
      for (auto entry = map.begin(); entry != map.end(); ++entry) {
        xml.writeTextElement("key", entry.key());
        ok = ok && fitsIntoXml(entry.key()) && write(xml, entry.value());
      }
      xml.writeEndElement();
      return ok;
    }
  }
}

/// Reads the element on which the reader stands, up to its end. Invalid when anything is wrong.
QVariant read(QXmlStreamReader& xml, int depth);

QVariant readList(QXmlStreamReader& xml, int depth) {
  QVariantList list;
  while (xml.readNextStartElement()) {
    list << read(xml, depth - 1);
    if (!list.back().isValid()) return {};
  }
  return list;
}

QVariant readMap(QXmlStreamReader& xml, int depth) {
  QVariantMap map;
  while (xml.readNextStartElement()) {
    if (xml.name() != QLatin1String("key")) return {};
    const QString key = xml.readElementText();
    if (!xml.readNextStartElement()) return {};
    const QVariant value = read(xml, depth - 1);
    if (!value.isValid()) return {};
    map.insert(key, value);
  }
  return map;
}

QVariant readInteger(const QString& text) {
  bool ok = false;
  const qlonglong number = text.toLongLong(&ok);
  if (ok) return number;
  const qulonglong large = text.toULongLong(&ok);
  return ok ? QVariant(large) : QVariant();
}

QVariant readBytes(const QString& text) {
  QByteArray packed = text.toLatin1();
  packed.removeIf([](char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; });
  const auto bytes =
      QByteArray::fromBase64Encoding(packed, QByteArray::AbortOnBase64DecodingErrors);
  if (!bytes) return {};
  return bytes.decoded.isNull() ? QByteArray("") : bytes.decoded;
}

QVariant read(QXmlStreamReader& xml, int depth) {
  if (depth == 0) return {};
  const QString kind = xml.name().toString();
  if (kind == "dict") return readMap(xml, depth);
  if (kind == "array") return readList(xml, depth);

  const QString text = xml.readElementText();
  if (xml.hasError()) return {};
  if (kind == "true" || kind == "false") return kind == "true";
  if (kind == "string") return text.isNull() ? QString("") : text;
  if (kind == "integer") return readInteger(text.trimmed());
  if (kind == "data") return readBytes(text);
  if (kind == "date") {
    const auto date = QDateTime::fromString(text.trimmed(), Qt::ISODate);
    return date.isValid() ? QVariant(date) : QVariant();
  }
  if (kind == "real") {
    bool ok = false;
    const double number = text.trimmed().toDouble(&ok);
    return ok ? QVariant(number) : QVariant();
  }
  return {};
}

}  // namespace

QByteArray writeXmlPropertyList(const QVariant& value) {
  QByteArray bytes;
  QXmlStreamWriter xml(&bytes);
  xml.setAutoFormatting(true);
  xml.setAutoFormattingIndent(-1);
  xml.writeStartDocument();
  xml.writeStartElement("plist");
  xml.writeAttribute("version", "1.0");
  const bool ok = write(xml, value);
  xml.writeEndDocument();
  return ok && !xml.hasError() ? bytes : QByteArray();
}

QVariant readXmlPropertyList(const QByteArray& bytes) {
  QXmlStreamReader xml(bytes);
  if (!xml.readNextStartElement() || xml.name() != QLatin1String("plist")) return {};
  if (!xml.readNextStartElement()) return {};
  const QVariant value = read(xml, kDeepestPropertyList);
  while (!xml.atEnd()) xml.readNext();
  return xml.hasError() ? QVariant() : value;
}

}  // namespace platform
