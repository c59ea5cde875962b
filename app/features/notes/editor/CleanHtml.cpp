#include "app/features/notes/editor/CleanHtml.h"

#include <gumbo.h>

#include <QRegularExpression>
#include <memory_resource>

namespace {

QSet<QString> words(const char* text) {
  const QStringList list = QString(text).split(' ');
  return {list.begin(), list.end()};
}

const QSet<QString> kElements = words(
    "a abbr acronym address article aside audio b bdi bdo big blockquote br caption center cite "
    "code col colgroup data dd del dfn div dl dt em figcaption figure font footer h1 h2 h3 h4 h5 "
    "h6 header hgroup hr i img input ins kbd label li main mark menu meter nav ol output p pre "
    "progress q rp rt ruby s samp section small source span strike strong sub sup table tbody td "
    "tfoot th thead time tr tt u ul var video");
const QSet<QString> kVoidElements = words("br col hr img input source");
/// Their content is no text for a reader.
const QSet<QString> kDroppedWhole = words("iframe noembed noframes script style title");
const QSet<QString> kPlainAttributes = words(
    "align alt bgcolor border cellpadding cellspacing checked class color colspan controls dir "
    "face height high lang low max min optimum reversed rowspan size start title type valign "
    "value width");

bool matches(const QString& text, const char* pattern) {
  return text.contains(QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption));
}

QString textOf(const GumboStringPiece& piece) {
  return QString::fromUtf8(piece.data, static_cast<qsizetype>(piece.length));
}

template <class T>
std::span<T* const> itemsOf(const GumboVector& vector) {
  return {reinterpret_cast<T* const*>(vector.data), vector.length};
}

/// Before the names of elements that the parser must not know. No page makes up such names.
const QString kVeil = "veiled-";

/// Elements that a page has made up are spans to a browser, too.
QString nameOf(const GumboElement& element) {
  if (element.tag != GUMBO_TAG_UNKNOWN) return gumbo_normalized_tagname(element.tag);
  GumboStringPiece name = element.original_tag;
  gumbo_tag_from_original_text(&name);
  const QString text = textOf(name).toLower();
  return text.startsWith(kVeil) ? text.sliced(kVeil.size()) : "span";
}

QString valueOf(const GumboElement& element, const char* name) {
  const GumboAttribute* const attribute = gumbo_get_attribute(&element.attributes, name);
  return attribute ? QString::fromUtf8(attribute->value) : QString();
}

/// Without declarations that load something or leave the flow of the text. An escape could spell
/// either. Important ones would stand above the note's own rules.
QString cleanStyle(const QString& style) {
  static const QRegularExpression unsafe(
      R"(\\|/\*|url|image[\w-]*\s*\(|expression|position|behavior|@)",
      QRegularExpression::CaseInsensitiveOption);
  QStringList declarations = style.split(';');
  for (QString& each : declarations) each = each.section('!', 0, 0);
  declarations.removeIf([](const QString& each) { return each.contains(unsafe); });
  return declarations.join(';');
}

/// Writes out what is allowed of a parsed tree. Without recursion: the depth is untrusted.
class Writer {
 public:
  explicit Writer(const QStringList& localPictures) : localPictures_(localPictures) {}

  QString write(const GumboNode& root) {
    pending_.emplace_back(&root);
    while (!pending_.empty()) {
      const auto next = std::move(pending_.back());
      pending_.pop_back();
      if (const auto* const endTag = std::get_if<QString>(&next)) {
        html_ += *endTag;
      } else {
        writeNode(*std::get<const GumboNode*>(next));
      }
    }
    return html_;
  }

 private:
  void writeNode(const GumboNode& node) {
    if (node.type == GUMBO_NODE_ELEMENT) return writeElement(node.v.element);
    if (node.type != GUMBO_NODE_TEXT && node.type != GUMBO_NODE_WHITESPACE) return;
    // The source of a text also spans tags that the parser has ignored.
    const QString source = textOf(node.v.text.original_text);
    html_ += source.contains('<') ? QString::fromUtf8(node.v.text.text).toHtmlEscaped() : source;
  }

  void writeElement(const GumboElement& element) {
    const QString name = nameOf(element);
    if (kDroppedWhole.contains(name)) return;
    if (isAllowed(name, element)) {
      html_ += startTag(name, element);
      if (name == "pre") html_ += '\n';  // each parser leaves one out there
      if (!kVoidElements.contains(name)) pending_.emplace_back("</" + name + '>');
    }
    const auto children = itemsOf<GumboNode>(element.children);
    pending_.insert(pending_.end(), children.rbegin(), children.rend());
  }

  bool isAllowed(const QString& name, const GumboElement& element) const {
    if (name == "img") return isPictureSource(valueOf(element, "src"));
    if (name == "input") return valueOf(element, "type").toLower() == "checkbox";
    return kElements.contains(name);
  }

  bool isPictureSource(const QString& source) const {
    return matches(source, "^(https?://|data:image/)") || localPictures_.contains(source);
  }

  /// None when the attribute has to go.
  std::optional<QString> allowedValue(const QString& name, const QString& value) const {
    if (name == "style") return cleanStyle(value);
    const bool isAllowed = kPlainAttributes.contains(name) ||
                           (name == "href" && matches(value, "^(https?://|mailto:|tel:)")) ||
                           ((name == "src" || name == "poster") && isPictureSource(value));
    return isAllowed ? std::optional(value) : std::nullopt;
  }

  QString startTag(const QString& name, const GumboElement& element) const {
    const QString source = textOf(element.original_tag);
    bool isUnchanged = source.startsWith('<' + name) && source.lastIndexOf('<') == 0 &&
                       source.indexOf('>') == source.size() - 1;
    QString tag = '<' + name;
    for (const GumboAttribute* attribute : itemsOf<GumboAttribute>(element.attributes)) {
      const QString key = QString::fromUtf8(attribute->name);
      const QString value = QString::fromUtf8(attribute->value);
      const auto allowed = allowedValue(key, value);
      if (allowed) tag += ' ' + key + "=\"" + allowed->toHtmlEscaped() + '"';
      isUnchanged = isUnchanged && allowed == value;
    }
    return isUnchanged ? source : tag + '>';
  }

  const QStringList& localPictures_;
  /// Nodes to write and the end tags between them, the next one last.
  std::vector<std::variant<const GumboNode*, QString>> pending_;
  QString html_ = "";
};

QString veiled(QString html, const char* names) {
  const QRegularExpression tags(QString("<(/?)(?=(?:%1)\\b)").arg(names),
                                QRegularExpression::CaseInsensitiveOption);
  return html.replace(tags, "<\\1" + kVeil);
}

/// The parser's memory holds all that it takes, and is freed at once: its own way to free a tree
/// recurses.
QString cleanWithin(std::pmr::memory_resource&& memory, const QString& html,
                    const QStringList& localPictures) {
  const QByteArray document = "<!DOCTYPE html><body>" + html.toUtf8();
  GumboOptions options = kGumboDefaultOptions;
  options.userdata = &memory;
  options.allocator = [](void* memory, size_t size) {
    return static_cast<std::pmr::memory_resource*>(memory)->allocate(size);
  };
  options.deallocator = [](void*, void*) {};
  options.max_errors = 0;
  const GumboOutput* const output =
      gumbo_parse_with_options(&options, document.constData(), document.size());
  return Writer(localPictures).write(*output->root);
}

}  // namespace

QString cleanHtml(const QString& html, const QStringList& localPictures) {
  // The parser aborts on some mixtures of these with tables.
  const QString known = veiled(html, "svg|math|select|template|isindex|frameset");
  // Formats that a paragraph leaves open are opened again in each one that follows, which makes
  // 16 MB of a hostile note of 20 KB. Real pages, however untidy, need half of this memory. The
  // exception passes through the parser, which is C and holds nothing but this memory.
  const size_t size = (1 << 20) + 32 * static_cast<size_t>(html.size());
  const auto space = std::make_unique_for_overwrite<std::byte[]>(size);
  try {
    return cleanWithin(
        std::pmr::monotonic_buffer_resource(space.get(), size, std::pmr::null_memory_resource()),
        known, localPictures);
  } catch (const std::bad_alloc&) {
    return cleanWithin(std::pmr::monotonic_buffer_resource(),
                       veiled(known, "a|b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u"),
                       localPictures);
  }
}
