#include "sdk/patch/runtime/Signature.h"

#include <algorithm>
#include <string_view>

namespace patch {
namespace {

constexpr int kMaxDepth = 32;

struct Layout {
  size_t size = 0;
  size_t alignment = 1;
};

constexpr Layout kPointer{sizeof(void*), alignof(void*)};
constexpr std::pair<std::string_view, Layout> kScalars[] = {
    {"v?", {0, 1}},  {"cCB", {1, 1}},   {"sS", {2, 2}},    {"iIf", {4, 4}},
    {"D", {16, 16}}, {"lLqQd", {8, 8}}, {":#*", kPointer},
};

size_t roundUp(size_t size, size_t alignment) {
  return (size + alignment - 1) / alignment * alignment;
}

bool skip(std::string_view& text, char wanted) {
  if (!text.starts_with(wanted)) return false;
  text.remove_prefix(1);
  return true;
}

std::optional<Layout> readType(std::string_view& text, int depth);

std::optional<Layout> readStructure(std::string_view& text, int depth) {
  const size_t nameEnd = text.find_first_of("=}");
  if (nameEnd == std::string_view::npos) return std::nullopt;
  text.remove_prefix(nameEnd);
  skip(text, '=');
  Layout whole;
  while (!skip(text, '}')) {
    const auto field = readType(text, depth + 1);
    if (!field) return std::nullopt;
    whole.size = roundUp(whole.size, field->alignment) + field->size;
    whole.alignment = std::max(whole.alignment, field->alignment);
  }
  return Layout{roundUp(whole.size, whole.alignment), whole.alignment};
}

/// Takes one type off the front of the text.
std::optional<Layout> readType(std::string_view& text, int depth) {
  if (depth > kMaxDepth) return std::nullopt;
  if (skip(text, '{')) return readStructure(text, depth);
  if (skip(text, '^')) return readType(text, depth + 1) ? std::optional(kPointer) : std::nullopt;
  if (skip(text, '@')) {
    skip(text, '?');
    return kPointer;
  }
  for (const auto& [codes, layout] : kScalars) {
    if (std::ranges::any_of(codes, [&](char code) { return skip(text, code); })) return layout;
  }
  return std::nullopt;
}

}  // namespace

std::optional<Signature> Signature::parse(const QByteArray& text) {
  QList<QByteArray> types;
  for (std::string_view rest(text.data(), text.size()); !rest.empty();) {
    const char* const begin = rest.data();
    if (!readType(rest, 0)) return std::nullopt;
    types.append(QByteArray(begin, rest.data() - begin));
    // A type may be followed by its offset in the frame.
    rest.remove_prefix(std::min(rest.size(), rest.find_first_not_of("0123456789")));
  }
  if (types.size() < 3 || types[1] != "@" || types[2] != ":") return std::nullopt;
  return Signature{types[0], types.mid(3)};
}

size_t sizeOf(const QByteArray& type) {
  std::string_view text(type.data(), type.size());
  return readType(text, 0).value_or(Layout()).size;
}

}  // namespace patch
