#include "engine/fonts/Markup.h"

#include <charconv>

#include "engine/core/text/Text.h"

namespace rt {
namespace {

constexpr size_t kLongestTag = 64;
constexpr float kLargestSize = 1e5f;

// Changes the style as the tag says; false when it is no tag.
bool Apply(std::string_view tag, LetterStyle& style) {
  size_t equals = tag.find('=');
  std::string_view name = tag.substr(0, equals);
  std::string_view value = equals == std::string_view::npos ? std::string_view() : tag.substr(equals + 1);
  const bool isQuoted = value.size() >= 2 && value.front() == value.back() && (value[0] == '"' || value[0] == '\'');
  if (isQuoted) value = value.substr(1, value.size() - 2);
  if (name == "b" && value.empty()) return style.style = FontStyle(int(style.style) | int(FontStyle::Bold)), true;
  if (name == "i" && value.empty()) return style.style = FontStyle(int(style.style) | int(FontStyle::Italic)), true;
  if (name == "color") {
    std::optional<Color> color = Color::Parse(value);
    if (color) style.color = color->To32();
    return color.has_value();
  }
  float size = 0;
  auto end = std::from_chars(value.data(), value.data() + value.size(), size).ptr;
  if (name != "size" || value.empty() || end != value.data() + value.size()) return false;
  if (!(size > 0 && size <= kLargestSize)) return false;
  style.size = size;
  return true;
}

}  // namespace

StyledText ReadMarkup(std::string_view text, const LetterStyle& style) {
  struct Open {
    std::string_view name;
    LetterStyle before;
  };
  StyledText result{{}, {{0, style}}};
  std::vector<Open> open;
  LetterStyle current = style;
  auto change = [&](const LetterStyle& next) {
    current = next;
    if (result.spans.back().start == result.text.size())
      result.spans.back().style = next;
    else
      result.spans.push_back({result.text.size(), next});
  };
  while (!text.empty()) {
    size_t start = text.find('<');
    result.text += ToUtf16(text.substr(0, start));
    if (start == std::string_view::npos) break;
    text.remove_prefix(start);
    size_t end = text.substr(0, kLongestTag).find('>');
    std::string_view tag = text.substr(1, end == std::string_view::npos ? 0 : end - 1);
    LetterStyle next = current;
    if (!tag.empty() && tag[0] == '/' && !open.empty() && open.back().name == tag.substr(1)) {
      change(open.back().before);
      open.pop_back();
    } else if (Apply(tag, next)) {
      open.push_back({tag.substr(0, tag.find('=')), current});
      change(next);
    } else {
      result.text += u'<';
      text.remove_prefix(1);
      continue;
    }
    text.remove_prefix(end + 1);
  }
  return result;
}

}  // namespace rt
