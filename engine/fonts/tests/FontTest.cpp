#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/fonts/GlyphAtlas.h"
#include "engine/fonts/TextLayout.h"
#include "engine/fonts/TextSettings.h"
#include "tests/support/LogCapture.h"

namespace rt {
namespace {

TextLayout LayOut(std::string_view text, float width = std::numeric_limits<float>::infinity()) {
  TextFormat format;
  format.letters.size = 20;
  format.width = width;
  return TextLayout(text, format);
}
// The text of each line, from left to right.
std::vector<std::string> GetLines(std::string_view text, float width = std::numeric_limits<float>::infinity()) {
  TextLayout layout = LayOut(text, width);
  std::u16string units = ReadMarkup(text, {}).text;
  std::vector<std::string> lines;
  for (const TextLayout::Line& line : layout.GetLines()) {
    std::u16string seen;
    for (size_t i = 0; i < line.glyphCount; ++i) seen += units[layout.GetGlyphs()[line.firstGlyph + i].unit];
    lines.push_back(ToUtf8(seen));
  }
  return lines;
}
std::set<std::string> GetFaces(const TextLayout& layout) {
  std::set<std::string> names;
  for (const TextLayout::Glyph& glyph : layout.GetGlyphs()) {
    EXPECT_NE(glyph.glyph, 0u);
    names.insert(glyph.face->GetName().substr(glyph.face->GetName().rfind('/') + 1));
  }
  return names;
}

TEST(FontTest, EveryScriptHasItsLetters) {
  using Names = std::set<std::string>;
  struct Case {
    const char* text;
    Names faces;
  };
  const Case cases[] = {
      {"Grüße, Привет, γειά", {"DejaVuSans.ttf"}},
      {"مرحبا بالعالم", {"DejaVuSans.ttf"}},
      {"你好世界", {"DroidSansFallback.ttf"}},
      {"こんにちは、カタカナ", {"DroidSansFallback.ttf"}},
      {"안녕하세요", {"DroidSansFallback.ttf"}},
      {"สวัสดีชาวโลก", {"Loma.ttf"}},
      {"फिर से खेलें", {"Lohit-Devanagari.ttf"}},
      {"OK 好 ดี", {"DejaVuSans.ttf", "DroidSansFallback.ttf", "Loma.ttf"}},
  };
  for (const Case& c : cases) EXPECT_EQ(GetFaces(LayOut(c.text)), c.faces) << c.text;
}

TEST(FontTest, ArabicIsJoinedAndRunsFromTheRight) {
  EXPECT_EQ(GetLines("سلام"), std::vector<std::string>{"ملس"});  // lam and alef become one
  EXPECT_EQ(GetLines("ab سلم 12 cd"), std::vector<std::string>{"ab 12 ملس cd"});
  EXPECT_TRUE(LayOut("سلم ab").GetLines()[0].isRightToLeft);
  // A letter between others has another form than one that stands alone.
  EXPECT_NE(LayOut("ععع").GetGlyphs()[1].glyph, LayOut("ع").GetGlyphs()[0].glyph);
  EXPECT_EQ(ShapeArabic("ععع"), "ﻋﻌﻊ");
  EXPECT_EQ(ShapeArabic("Hello 你好"), "Hello 你好");
}

TEST(FontTest, LinesAreBrokenWhereTheLanguageAllows) {
  using Lines = std::vector<std::string>;
  float wide = LayOut("wwww wwww").GetWidth();
  EXPECT_EQ(GetLines("wwww wwww wwww", wide + 1), (Lines{"wwww wwww", "wwww"}));
  EXPECT_EQ(GetLines("wwww wwww   wwww", wide + 1), (Lines{"wwww wwww", "wwww"}));
  EXPECT_EQ(GetLines("wwww\n\nwwww"), (Lines{"wwww", "", "wwww"}));
  EXPECT_EQ(GetLines("wwwwwwwwww", LayOut("wwww").GetWidth() + 1), (Lines{"wwww", "wwww", "ww"}));
  EXPECT_EQ(GetLines("你好，世界", 45), (Lines{"你", "好，", "世界"}));  // no comma begins a line
  EXPECT_EQ(GetLines("ภาษาไทย", LayOut("ภาษา").GetWidth() + 5), (Lines{"ภาษา", "ไทย"}));
  EXPECT_EQ(GetLines("سلم ععع", LayOut("سلم").GetWidth() + 5), (Lines{"ملس", "ععع"}));
  EXPECT_EQ(GetLines("ii wwwwww", LayOut("wwww").GetWidth() + 1), (Lines{"ii", "wwww", "ww"}));
  EXPECT_EQ(GetLines("i wwwwwwiii", LayOut("wwwwww").GetWidth()), (Lines{"i", "wwwwww", "iii"}));
  EXPECT_EQ(GetLines("w", 1), (Lines{"w"}));
  EXPECT_EQ(GetLines(""), (Lines{""}));
}

TEST(FontTest, SizesFollowFromTheLetters) {
  TextLayout one = LayOut("w"), two = LayOut("ww\nw");
  EXPECT_NEAR(two.GetWidth(), one.GetWidth() * 2, 1e-4f);
  EXPECT_NEAR(two.GetHeight(), one.GetHeight() * 2, 1e-4f);
  EXPECT_NEAR(LayOut("<size=40>w</size>").GetWidth(), two.GetWidth(), 1e-4f);
  EXPECT_NEAR(LayOut("w <size=40>w</size>").GetHeight(), one.GetHeight() * 2, 1e-4f);
  TextFormat spaced;
  spaced.letters.size = 20;
  spaced.lineSpacing = 1.5f;
  EXPECT_NEAR(TextLayout("w\nw", spaced).GetHeight(), one.GetHeight() * 2.5f, 1e-4f);
}

TEST(FontTest, TagsStyleWhatTheyEnclose) {
  const LetterStyle plain{20, FontStyle::Normal, {}};
  auto read = [&](std::string_view text) {
    StyledText styled = ReadMarkup(text, plain);
    std::string all;
    for (size_t i = 0; i < styled.spans.size(); ++i) {
      auto& [start, style] = styled.spans[i];
      size_t end = i + 1 < styled.spans.size() ? styled.spans[i + 1].start : styled.text.size();
      std::string color = style.color ? Color::From32(*style.color).ToHtmlRGB() : "-";
      all += fmt::format("[{} {} {} {}]", ToUtf8(styled.text.substr(start, end - start)), style.size, int(style.style),
                         color);
    }
    return all;
  };
  EXPECT_EQ(read("a<color=#FF8000>b<b>c</b></color>d"), "[a 20 0 -][b 20 0 FF8000][c 20 1 FF8000][d 20 0 -]");
  EXPECT_EQ(read("<size=30><i>a</i></size>"), "[a 30 2 -][ 20 0 -]");
  for (const char* text : {"<color=\"red\">a", "<color='red'>a"}) EXPECT_EQ(read(text), "[a 20 0 FF0000]");
  EXPECT_EQ(read("1 < 2 <x> </b> <size=big> <color=>"), "[1 < 2 <x> </b> <size=big> <color=> 20 0 -]");
  EXPECT_EQ(read("<size=nan><size=inf><size=0><size=1e30>"), "[<size=nan><size=inf><size=0><size=1e30> 20 0 -]");
}

TEST(FontTest, DamagedFontsAreNamed) {
  std::vector<uint8_t> whole = File::ReadAllBytes("/usr/share/fonts/truetype/tlwg/Loma.ttf");
  auto load = [&](size_t length, size_t damageAt = SIZE_MAX) {
    std::vector<uint8_t> bytes(whole.begin(), whole.begin() + length);
    if (damageAt < length) std::fill(bytes.begin() + damageAt, bytes.begin() + std::min(length, damageAt + 200), 0xFF);
    return Font::FromBytes(bytes, "font/title.ttf");
  };
  EXPECT_EQ(load(whole.size())->GetName(), "font/title.ttf");
  for (auto [length, damage] :
       {std::pair(size_t(0), SIZE_MAX), {200, SIZE_MAX}, {whole.size() / 2, SIZE_MAX}, {whole.size(), 0}}) {
    try {
      load(length, damage);
      ADD_FAILURE() << "took " << length << " bytes";
    } catch (const InvalidDataException& error) {
      EXPECT_NE(error.GetMessage().find("font/title.ttf"), std::string::npos);
    }
  }
  EXPECT_THROW(Font::FromFile("/nowhere/a.ttf"), IOException);
}

TEST(FontTest, DamagedLettersAreNamedOnce) {
  std::vector<uint8_t> bytes = File::ReadAllBytes("/usr/share/fonts/truetype/tlwg/Loma.ttf");
  auto entry = std::ranges::search(bytes, std::string_view("glyf")).begin();
  auto number = [&](int at) { return entry[at] << 24 | entry[at + 1] << 16 | entry[at + 2] << 8 | entry[at + 3]; };
  std::fill_n(bytes.begin() + number(8), number(12), 0x7F);
  TextFormat format{Font::FromBytes(bytes, "font/title.ttf")};
  LogCapture log;
  TextLayout layout("abc", format);
  for (const TextLayout::Glyph& glyph : layout.GetGlyphs())
    EXPECT_TRUE(glyph.face->Draw(glyph.glyph, 20, FontStyle::Normal, false).pixels.empty());
  ASSERT_EQ(log.Lines(LogType::Error).size(), 1u);
  EXPECT_NE(log.Lines(LogType::Error)[0].find("font/title.ttf"), std::string::npos);
}

// Their outlines lie over themselves, or do so once they are bold.
TEST(FontTest, FieldsHaveNoHoles) {
  for (auto [text, style] : {std::pair{"ç", FontStyle::Normal}, {"굴", FontStyle::Normal}, {"a", FontStyle::Bold}}) {
    const TextLayout layout = LayOut(text);
    const TextLayout::Glyph& glyph = layout.GetGlyphs()[0];
    const GlyphPicture picture = glyph.face->Draw(glyph.glyph, 48, style, false);
    const GlyphPicture field = glyph.face->Draw(glyph.glyph, 48, style, true);
    auto at = [](const GlyphPicture& drawn, int x, int y) {
      x -= drawn.left, y -= drawn.bottom;
      const bool isThere = x >= 0 && y >= 0 && x < drawn.width && y < drawn.height;
      return isThere ? drawn.pixels[size_t(y) * drawn.width + x] : 0;
    };
    int holes = 0;
    for (int y = field.bottom; y < field.bottom + field.height; ++y) {
      for (int x = field.left; x < field.left + field.width; ++x) {
        bool isInside = true;
        for (int side : {-1, 0, 1}) isInside &= at(picture, x + side, y) == 255 && at(picture, x, y + side) == 255;
        holes += isInside && at(field, x, y) < 120;
      }
    }
    EXPECT_EQ(holes, 0) << text;
  }
}

TEST(FontTest, GlyphsAreDrawnOnce) {
  const FontFace& face = Font::GetBuiltIn()->GetFace();
  uint32_t glyph = LayOut("I").GetGlyphs()[0].glyph;
  GlyphPicture picture = face.Draw(glyph, 40, FontStyle::Normal, false);
  EXPECT_NEAR(picture.height, 40 * 0.73f, 1);
  EXPECT_EQ(picture.bottom, 0);
  EXPECT_EQ(picture.pixels[size_t(picture.height / 2) * picture.width + picture.width / 2], 255);
  EXPECT_GT(face.Draw(glyph, 40, FontStyle::Bold, false).width, picture.width);
  GlyphPicture field = face.Draw(glyph, 48, FontStyle::Normal, true);
  EXPECT_LT(field.pixels[0], 64);
  EXPECT_GT(field.pixels[size_t(field.height / 2) * field.width + field.width / 2], 128);

  GlyphAtlas atlas;
  const AtlasGlyph& first = atlas.Find(face, glyph, 40, FontStyle::Normal, false);
  EXPECT_EQ(&first, &atlas.Find(face, glyph, 40, FontStyle::Normal, false));
  EXPECT_EQ(first.page->GetPixel(int(first.uv.Center().x * 1024), int(first.uv.Center().y * 1024)).r, 1);
  EXPECT_FALSE(atlas.Find(face, LayOut(" ").GetGlyphs().empty() ? 3 : 0, 40, FontStyle::Normal, false).page);
  // Many large ones fill the pages; the oldest are given up.
  Ref<Texture2D> page = first.page;
  for (int size = 300; size < 420; ++size) atlas.Find(face, glyph + size % 20, size, FontStyle::Normal, false);
  EXPECT_EQ(atlas.GetPageCount(), 8u);
  EXPECT_NE(atlas.Find(face, glyph, 40, FontStyle::Normal, false).page, page);
}

}  // namespace
}  // namespace rt
