#include "engine/fonts/TextLayout.h"

#include <hb.h>
#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include "engine/core/text/Text.h"
#include "engine/fonts/TextSettings.h"

namespace rt {

// Puts a text into lines, paragraph by paragraph: letters are grouped into runs of one font, script, style and
// direction, these become glyphs, and the glyphs' widths decide where the lines end.
class TextComposer {
 public:
  TextComposer(TextLayout& layout, std::string_view text, const TextFormat& format)
      : _layout(layout), _format(format), _font(layout._font) {
    if (format.richText)
      _styled = ReadMarkup(text, format.letters);
    else
      _styled = {ToUtf16(text), {{0, format.letters}}};
    auto isBlank = [](char16_t unit) { return unit == u'\t' || unit == u'\r'; };
    std::replace_if(_styled.text.begin(), _styled.text.end(), isBlank, u' ');
  }

  void Compose() {
    const std::u16string& text = _styled.text;
    for (size_t start = 0; start <= text.size();) {
      size_t end = std::min(text.find(u'\n', start), text.size());
      ComposeParagraph(start, end - start);
      start = end + 1;
    }
  }

 private:
  struct Run {
    size_t start, end;  // units of the paragraph
    const FontFace* face;
    uint32_t script;
    UBiDiLevel level;
    LetterStyle style;
    std::vector<ShapedGlyph> glyphs;
  };

  const LetterStyle& StyleAt(size_t unit) const {
    auto after = std::upper_bound(_styled.spans.begin(), _styled.spans.end(), unit,
                                  [](size_t at, const StyledText::Span& span) { return at < span.start; });
    return std::prev(after)->style;
  }

  void ComposeParagraph(size_t start, size_t length) {
    _paragraph = std::u16string_view(_styled.text).substr(start, length);
    _offset = start;
    FindLevels();
    FindRuns();
    _advances.assign(length + 1, 0);
    for (Run& run : _runs) {
      if (auto face = run.face->shared_from_this(); !std::ranges::count(_layout._faces, face))
        _layout._faces.push_back(face);
      run.glyphs = run.face->Shape(_paragraph, run.start, run.end - run.start, run.script, run.level & 1);
      for (const ShapedGlyph& glyph : run.glyphs) _advances[glyph.unit] += glyph.advance * run.style.size;
    }
    BreakLines();
  }

  void FindLevels() {
    static UBiDi* order = ubidi_open();
    UErrorCode error = U_ZERO_ERROR;
    int length = int(_paragraph.size());
    ubidi_setPara(order, _paragraph.data(), length, UBIDI_DEFAULT_LTR, nullptr, &error);
    _isRightToLeft = U_SUCCESS(error) && (ubidi_getParaLevel(order) & 1);
    const UBiDiLevel* levels = length && U_SUCCESS(error) ? ubidi_getLevels(order, &error) : nullptr;
    if (levels && U_SUCCESS(error))
      _levels.assign(levels, levels + length);
    else
      _levels.assign(length, 0);
  }

  void FindRuns() {
    _runs.clear();
    for (size_t at = 0; at < _paragraph.size();) {
      size_t next = at;
      UChar32 c;
      U16_NEXT(_paragraph.data(), next, _paragraph.size(), c);
      auto script = uint32_t(hb_unicode_script(hb_unicode_funcs_get_default(), hb_codepoint_t(c)));
      bool isShared = script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED;  // spaces, marks, digits
      const LetterStyle& style = StyleAt(_offset + at);
      Run* last = _runs.empty() ? nullptr : &_runs.back();
      bool staysInFont = last && isShared && (last->face->Has(c) || u_hasBinaryProperty(c, UCHAR_JOIN_CONTROL));
      const FontFace* face = staysInFont ? last->face : &_font->FindFace(c);
      if (last && last->script == HB_SCRIPT_COMMON && !isShared) last->script = script;
      if (last && last->face == face && last->level == _levels[at] && last->style == style &&
          (isShared || last->script == script)) {
        last->end = next;
      } else {
        _runs.push_back({at, next, face, isShared ? uint32_t(HB_SCRIPT_COMMON) : script, _levels[at], style, {}});
      }
      at = next;
    }
  }

  static bool IsSpace(char16_t unit) { return unit == u' ' || unit == 0x3000; }

  void BreakLines() {
    if (_paragraph.empty()) return AddLine(0, 0);
    std::vector<size_t> places = FindPlacesToBreak();
    size_t lineStart = 0, lastPlace = 0;
    float width = 0, widthAtPlace = 0;  // of the line, up to here and up to the last place to break it
    size_t place = 0;
    for (size_t unit = 0; unit < _paragraph.size(); ++unit) {
      while (place < places.size() && places[place] <= unit) {
        lastPlace = places[place++];
        widthAtPlace = width;
      }
      width += _advances[unit];
      if (_advances[unit] == 0 || IsSpace(_paragraph[unit])) continue;
      while (width > _format.width && unit != lineStart) {
        // A word that has no room on a line of its own is cut where the room ends.
        bool isCut = lastPlace <= lineStart;
        size_t lineEnd = isCut ? unit : lastPlace;
        AddLine(lineStart, lineEnd);
        width -= isCut ? width - _advances[unit] : widthAtPlace;
        widthAtPlace = 0;
        lineStart = lineEnd;
      }
    }
    AddLine(lineStart, _paragraph.size());
  }

  std::vector<size_t> FindPlacesToBreak() const {
    std::vector<size_t> places;
    if (std::isinf(_format.width)) return places;
    UErrorCode error = U_ZERO_ERROR;
    const char* language = TextSettings::Get().isThai ? "th" : "";
    UBreakIterator* iterator = ubrk_open(UBRK_LINE, language, _paragraph.data(), int(_paragraph.size()), &error);
    if (U_FAILURE(error)) return places;
    ubrk_first(iterator);
    for (int at = ubrk_next(iterator); at != UBRK_DONE; at = ubrk_next(iterator)) places.push_back(size_t(at));
    ubrk_close(iterator);
    return places;
  }

  // A run may be as long as the whole text. Its glyphs are in the order of their units, or in the opposite one.
  static std::span<const ShapedGlyph> GetGlyphsBetween(const Run& run, size_t start, size_t end) {
    bool isBackwards = run.level & 1;
    auto find = [&](size_t unit) {
      return std::ranges::partition_point(run.glyphs,
                                          [&](const ShapedGlyph& g) { return (g.unit < unit) != isBackwards; });
    };
    auto from = find(isBackwards ? end : start);
    return {from, std::max(from, find(isBackwards ? start : end))};
  }

  // The glyphs of a part of the paragraph, from left to right.
  void AddLine(size_t start, size_t end) {
    size_t last = end;
    while (last > start && IsSpace(_paragraph[last - 1])) --last;
    std::vector<const Run*> runs;
    std::vector<UBiDiLevel> levels;
    float largest = 0;
    auto first = std::ranges::partition_point(_runs, [&](const Run& run) { return run.end <= start; });
    for (const Run& run : std::span(first, _runs.end())) {
      if (run.start >= std::max(last, start + 1)) break;
      largest = std::max(largest, run.style.size);
      runs.push_back(&run);
      levels.push_back(run.level);
    }
    if (runs.empty()) largest = StyleAt(std::min(_offset + start, _styled.text.size())).size;
    std::vector<int32_t> order(runs.size());
    ubidi_reorderVisual(levels.data(), int(levels.size()), order.data());

    TextLayout::Line line;
    const FontFace& face = _font->GetFace();
    line.firstGlyph = _layout._glyphs.size();
    line.height = (face.GetAscent() + face.GetDescent()) * largest;
    if (!_layout._lines.empty()) {
      const TextLayout::Line& above = _layout._lines.back();
      line.top = above.top - above.height - line.height * (_format.lineSpacing - 1);
    }
    line.isRightToLeft = _isRightToLeft;
    float baseline = line.top - face.GetAscent() * largest;
    for (int32_t index : order) {
      const Run& run = *runs[index];
      for (const ShapedGlyph& glyph : GetGlyphsBetween(run, start, last)) {
        float size = run.style.size;
        _layout._glyphs.push_back({run.face, glyph.glyph, uint32_t(_offset + glyph.unit), line.width + glyph.x * size,
                                   baseline + glyph.y * size, run.style});
        line.width += glyph.advance * size;
      }
    }
    line.glyphCount = _layout._glyphs.size() - line.firstGlyph;
    _layout._lines.push_back(line);
  }

  TextLayout& _layout;
  const TextFormat& _format;
  const Ref<Font>& _font;
  StyledText _styled;
  // Of the present paragraph.
  std::u16string_view _paragraph;
  size_t _offset = 0;
  bool _isRightToLeft = false;
  std::vector<UBiDiLevel> _levels;
  std::vector<Run> _runs;
  std::vector<float> _advances;  // of what begins with each unit
};

TextLayout::TextLayout(std::string_view text, const TextFormat& format)
    : _font(format.font ? format.font : TextSettings::Get().GetDefaultFont()) {
  TextComposer(*this, text, format).Compose();
}

float TextLayout::GetWidth() const {
  float width = 0;
  for (const Line& line : _lines) width = std::max(width, line.width);
  return width;
}
float TextLayout::GetHeight() const { return _lines.empty() ? 0 : _lines.back().height - _lines.back().top; }

}  // namespace rt
