#include "platform/foundation/text/HtmlText.h"

#include <QHash>

namespace platform {
namespace {

struct Reference {
  char16_t character;
  const char* name;
};

constexpr Reference kSpecial[] = {
    {34, "quot"},     {38, "amp"},      {39, "apos"},     {60, "lt"},       {62, "gt"},
    {338, "OElig"},   {339, "oelig"},   {352, "Scaron"},  {353, "scaron"},  {376, "Yuml"},
    {710, "circ"},    {732, "tilde"},   {8194, "ensp"},   {8195, "emsp"},   {8201, "thinsp"},
    {8204, "zwnj"},   {8205, "zwj"},    {8206, "lrm"},    {8207, "rlm"},    {8211, "ndash"},
    {8212, "mdash"},  {8216, "lsquo"},  {8217, "rsquo"},  {8218, "sbquo"},  {8220, "ldquo"},
    {8221, "rdquo"},  {8222, "bdquo"},  {8224, "dagger"}, {8225, "Dagger"}, {8240, "permil"},
    {8249, "lsaquo"}, {8250, "rsaquo"}, {8364, "euro"}};

constexpr Reference kSymbols[] = {
    {402, "fnof"},    {977, "thetasym"}, {978, "upsih"},   {982, "piv"},     {8226, "bull"},
    {8230, "hellip"}, {8242, "prime"},   {8243, "Prime"},  {8254, "oline"},  {8260, "frasl"},
    {8472, "weierp"}, {8465, "image"},   {8476, "real"},   {8482, "trade"},  {8501, "alefsym"},
    {8592, "larr"},   {8593, "uarr"},    {8594, "rarr"},   {8595, "darr"},   {8596, "harr"},
    {8629, "crarr"},  {8656, "lArr"},    {8657, "uArr"},   {8658, "rArr"},   {8659, "dArr"},
    {8660, "hArr"},   {8704, "forall"},  {8706, "part"},   {8707, "exist"},  {8709, "empty"},
    {8711, "nabla"},  {8712, "isin"},    {8713, "notin"},  {8715, "ni"},     {8719, "prod"},
    {8721, "sum"},    {8722, "minus"},   {8727, "lowast"}, {8730, "radic"},  {8733, "prop"},
    {8734, "infin"},  {8736, "ang"},     {8743, "and"},    {8744, "or"},     {8745, "cap"},
    {8746, "cup"},    {8747, "int"},     {8756, "there4"}, {8764, "sim"},    {8773, "cong"},
    {8776, "asymp"},  {8800, "ne"},      {8801, "equiv"},  {8804, "le"},     {8805, "ge"},
    {8834, "sub"},    {8835, "sup"},     {8836, "nsub"},   {8838, "sube"},   {8839, "supe"},
    {8853, "oplus"},  {8855, "otimes"},  {8869, "perp"},   {8901, "sdot"},   {8968, "lceil"},
    {8969, "rceil"},  {8970, "lfloor"},  {8971, "rfloor"}, {9001, "lang"},   {9002, "rang"},
    {9674, "loz"},    {9824, "spades"},  {9827, "clubs"},  {9829, "hearts"}, {9830, "diams"}};

/// Names of characters that follow each other; a dash stands for one without a name.
constexpr struct {
  char16_t first;
  const char* names;
} kRuns[] = {
    {160,
     "nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn "
     "sup2 sup3 acute micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave "
     "Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc "
     "Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute "
     "THORN szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml "
     "igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave "
     "uacute ucirc uuml yacute thorn yuml"},
    {913,
     "Alpha Beta Gamma Delta Epsilon Zeta Eta Theta Iota Kappa Lambda Mu Nu Xi Omicron Pi Rho - "
     "Sigma Tau Upsilon Phi Chi Psi Omega"},
    {945,
     "alpha beta gamma delta epsilon zeta eta theta iota kappa lambda mu nu xi omicron pi rho "
     "sigmaf sigma tau upsilon phi chi psi omega"}};

const QHash<QString, QChar>& charactersByName() {
  static const QHash<QString, QChar> characters = [] {
    QHash<QString, QChar> all;
    for (const Reference& reference : kSpecial) all.insert(reference.name, reference.character);
    for (const Reference& reference : kSymbols) all.insert(reference.name, reference.character);
    for (const auto& [first, names] : kRuns) {
      char16_t character = first;
      for (const QString& name : QString(names).split(' ')) all.insert(name, character++);
    }
    all.remove("-");
    return all;
  }();
  return characters;
}

/// The characters that the text between "&" and ";" stands for; null when it stands for none.
QString meaning(QStringView reference) {
  if (!reference.startsWith('#')) {
    const auto found = charactersByName().find(reference.toString());
    return found == charactersByName().end() ? QString() : QString(*found);
  }
  const bool isHex = reference.size() > 1 && reference[1].toLower() == 'x';
  bool ok = false;
  const uint number = reference.sliced(isHex ? 2 : 1).toUInt(&ok, isHex ? 16 : 10);
  const char32_t character = number;
  const bool isCharacter = ok && number > 0 && number <= 0x10FFFF && !QChar::isSurrogate(number);
  return isCharacter ? QString::fromUcs4(&character, 1) : QString();
}

}  // namespace

QString decodedHtmlReferences(const QString& text) {
  constexpr qsizetype kLongest = 10;
  QString decoded;
  qsizetype done = 0;
  for (qsizetype at = text.indexOf('&'); at >= 0; at = text.indexOf('&', at + 1)) {
    const qsizetype length = QStringView(text).mid(at, kLongest + 1).indexOf(';');
    if (length < 0) continue;
    const QString characters = meaning(QStringView(text).sliced(at + 1, length - 1));
    if (characters.isNull()) continue;
    decoded += QStringView(text).sliced(done, at - done);
    decoded += characters;
    at += length;
    done = at + 1;
  }
  return done == 0 ? text : decoded + text.mid(done);
}

QString escapedForHtml(const QString& text) {
  static const QHash<QChar, QString> names = [] {
    QHash<QChar, QString> all;
    for (const Reference& reference : kSpecial) {
      all.insert(reference.character, QString("&%1;").arg(reference.name));
    }
    return all;
  }();
  QString escaped;
  for (const QChar character : text) {
    const auto found = names.find(character);
    found == names.end() ? escaped += character : escaped += *found;
  }
  return escaped;
}

}  // namespace platform
