#include "engine/fonts/TextSettings.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Fitters.h"
#include "engine/ui/LayoutElement.h"
#include "engine/ui/StackLayout.h"
#include "engine/ui/Text.h"
#include "engine/ui/tests/UIFixture.h"

namespace rt {
namespace {

class TextTest : public UIFixture {
 protected:
  Ref<Text> AddText(const char* text, Rect area) {
    Ref<Text> added = Add<Text>(text, area);
    added->SetText(text);
    added->SetFontSize(24);
    return added;
  }
  // Around everything that isn't black.
  static RectInt GetDrawnArea(const Image& image) {
    int left = image.width, bottom = image.height, right = -1, top = -1;
    for (int y = 0; y < image.height; ++y) {
      for (int x = 0; x < image.width; ++x) {
        Color32 pixel = PixelOf(image, x, y);
        if (pixel.r + pixel.g + pixel.b < 120) continue;
        left = std::min(left, x), right = std::max(right, x), bottom = std::min(bottom, y), top = std::max(top, y);
      }
    }
    return {left, bottom, right - left + 1, top - bottom + 1};
  }
};

TEST_F(TextTest, StandsWhereItIsAligned) {
  Ref<Text> text = AddText("HHH", {50, 60, 120, 90});
  struct Case {
    TextAnchor alignment;
    int left, right, bottom, top;  // the edges that the letters touch; -1: any
  };
  const Case cases[] = {
      {TextAnchor::UpperLeft, 52, -1, -1, 145},
      {TextAnchor::UpperRight, -1, 168, -1, 145},
      {TextAnchor::LowerLeft, 52, -1, 66, -1},
      {TextAnchor::LowerRight, -1, 168, 66, -1},
  };
  for (const Case& c : cases) {
    text->SetAlignment(c.alignment);
    RectInt area = GetDrawnArea(DrawFrame());
    if (c.left >= 0) EXPECT_NEAR(area.x, c.left, 2);
    if (c.right >= 0) EXPECT_NEAR(area.x + area.width, c.right, 2);
    if (c.bottom >= 0) EXPECT_NEAR(area.y, c.bottom, 2);
    if (c.top >= 0) EXPECT_NEAR(area.y + area.height, c.top, 2);
    EXPECT_NEAR(area.height, 24 * 0.73f, 1);
  }
  text->SetAlignment(TextAnchor::MiddleCenter);
  RectInt area = GetDrawnArea(DrawFrame());
  EXPECT_NEAR(area.x + area.width / 2, 110, 2);
  EXPECT_NEAR(area.y + area.height / 2, 105, 3);

  text->SetAlignment(TextAnchor::UpperLeft);
  text->SetText("سلام");
  EXPECT_LT(GetDrawnArea(DrawFrame()).x, 60);
  TextSettings::Get().isRightAlignedForArabic = true;
  area = GetDrawnArea(DrawFrame());
  EXPECT_NEAR(area.x + area.width, 169, 2);
  TextSettings::LoadDefaults();
}

TEST_F(TextTest, ShowsAsManyCharactersAsItMay) {
  Ref<Text> text = AddText("H<b>😀</b>HH", {10, 10, 240, 100});  // the picture takes two units
  auto countLetters = [&](int most) {
    text->SetMaxVisibleCharacters(most);
    Canvas::ForceUpdateCanvases();
    size_t corners = 0;
    for (auto& part : text->GetGeometry(1).parts) corners += part.corners.size();
    return int(corners / 4);
  };
  EXPECT_EQ(countLetters(0), 0);
  EXPECT_EQ(countLetters(1), 1);
  EXPECT_EQ(countLetters(3), countLetters(2));
  EXPECT_EQ(countLetters(4), countLetters(3) + 1);
  EXPECT_EQ(countLetters(1000), countLetters(5));

  text->SetText("H\nH\nH\nH");
  text->GetRectTransform()->SetSizeDelta({100, text->GetPreferredHeight() - 1});
  EXPECT_EQ(countLetters(1000), 4);
  text->SetIsTruncated(true);
  for (TextAnchor anchor : {TextAnchor::UpperLeft, TextAnchor::MiddleLeft, TextAnchor::LowerLeft}) {
    text->SetAlignment(anchor);
    EXPECT_EQ(countLetters(1000), 3);
    const Rect rect = text->GetRectTransform()->GetRect();
    for (auto& part : text->GetGeometry(1).parts)
      for (auto& corner : part.corners) EXPECT_TRUE(rect.Contains(corner.position.XY())) << int(anchor);
  }
}

TEST_F(TextTest, ChangesOfTheMaterialStayWithTheText) {
  const auto authored = New<Material>(Shader::Find("Text/Default"));
  const Color32 white{255, 255, 255, 255}, red{255, 0, 0, 255}, blue{0, 0, 255, 255};
  Ref<Text> first = AddText("H", {10, 10, 100, 100}), second = AddText("H", {10, 10, 100, 100});
  first->SetMaterial(authored);
  second->SetMaterial(authored);
  first->SetFaceColor(red);
  EXPECT_EQ(second->GetFaceColor(), white);
  Ref<Text> copy = Copy(first->GetSceneObject())->GetComponent<Text>();
  copy->SetFaceColor(blue);
  EXPECT_EQ(first->GetFaceColor(), red);
  first->SetMaterial(authored);
  first->SetFaceColor(blue);
  EXPECT_EQ(authored->GetColor().To32(), white);
}

TEST_F(TextTest, ColoursFadeAndOutlinesGlow) {
  Ref<Text> text = AddText("<color=red>I</color>", {20, 20, 200, 200});
  text->SetFontSize(100);
  auto middleOf = [&](const Image& image) {
    RectInt area = GetDrawnArea(image);
    return PixelOf(image, area.x + area.width / 2, area.y + area.height / 2);
  };
  EXPECT_EQ(middleOf(DrawFrame()), (Color32{255, 0, 0, 255}));
  text->SetColor({0, 1, 0, 0.8f});
  EXPECT_NEAR(middleOf(DrawFrame()).r, 204, 2);
  EXPECT_EQ(middleOf(DrawFrame()).g, 0);

  text->SetText("I");
  text->SetColor(Color::White());
  int width = GetDrawnArea(DrawFrame()).width;
  text->SetFaceColor({0, 0, 255, 255});
  text->SetOutlineColor({255, 255, 0, 255});
  text->SetOutlineWidth(0.25f);
  EXPECT_EQ(text->GetOutlineColor(), (Color32{255, 255, 0, 255}));
  Image image = DrawFrame();
  EXPECT_EQ(middleOf(image), (Color32{0, 0, 255, 255}));
  RectInt area = GetDrawnArea(image);
  EXPECT_GT(area.width, width + 6);
  Color32 edge = PixelOf(image, area.x + 2, area.y + area.height / 2);
  EXPECT_GT(edge.r, 200);
  EXPECT_LT(edge.b, 60);
  text->GetFontMaterial()->SetColor("_GlowColor", {1, 1, 1, 1});
  EXPECT_GT(GetDrawnArea(DrawFrame()).width, area.width + 2);

  const Ref<Text> copy = Copy(text);
  text->SetOutlineColor({});
  EXPECT_EQ(copy->GetOutlineColor(), (Color32{255, 255, 0, 255}));
}

TEST_F(TextTest, LettersOfAnySizeAreDrawnInTime) {
  Ref<Text> text = AddText("<size=1500>█</size>", {-200, -400, 2000, 1000});
  EXPECT_EQ(PixelOf(DrawFrame(), 128, 128), (Color32{255, 255, 255, 255}));
  text->SetText("<size=30000>█▉▊▋</size>");
  DrawFrame();
}

TEST_F(TextTest, FontsAreReplaced) {
  Ref<Text> text = AddText("HHHHH", {10, 10, 240, 100});
  int builtIn = GetDrawnArea(DrawFrame()).width;
  Ref<Font> narrow = Font::FromFile("/usr/share/fonts/truetype/tlwg/Loma.ttf");
  text->SetFont(narrow);
  int own = GetDrawnArea(DrawFrame()).width;
  EXPECT_NE(own, builtIn);
  text->SetFont(nullptr);
  EXPECT_EQ(GetDrawnArea(DrawFrame()).width, builtIn);
  // Also for texts that are shown already.
  TextSettings::Get().defaultFont = narrow;
  EXPECT_EQ(GetDrawnArea(DrawFrame()).width, own);
  TextSettings::LoadDefaults();
  EXPECT_EQ(GetDrawnArea(DrawFrame()).width, builtIn);

  // A text outlives a font that it has borrowed letters from.
  narrow->fallbacks = {Font::FromFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf")};
  text->SetFont(narrow);
  text->SetText("Жук");
  int borrowed = GetDrawnArea(DrawFrame()).width;
  narrow->fallbacks.clear();
  text->SetAlpha(0.99f);
  EXPECT_NEAR(GetDrawnArea(DrawFrame()).width, borrowed, 1);
}

// Counts how often it is asked to arrange.
class Counter : public LayoutController {
  RT_LOCAL_OBJECT(Counter, LayoutController)
  void Arrange(Axis) override { ++calls; }
  int calls = 0;
};

class LayoutTest : public TextTest {
 protected:
  LayoutTest() {
    stack = Add<StackLayout>("stack", {0, 0, 100, 200});
    for (float size : {30.0f, 50.0f}) {
      items.push_back(Add<LayoutElement>("item", {}, stack->GetTransform()));
      items.back()->SetPreferredHeight(size);
      items.back()->SetMinHeight(20);
    }
  }
  Rect AreaOf(const Ref<Component>& component) {
    Canvas::ForceUpdateCanvases();
    auto corners = component->GetTransform()->AsRect()->GetWorldCorners();
    return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
  }
  Ref<StackLayout> stack;
  std::vector<Ref<LayoutElement>> items;
};

TEST_F(LayoutTest, StacksShareTheirRoom) {
  EXPECT_EQ(AreaOf(items[0]), (Rect{0, 170, 100, 30}));
  EXPECT_EQ(AreaOf(items[1]), (Rect{0, 120, 100, 50}));
  stack->SetPadding({10, 5, 20, 15});
  stack->SetSpacing(10);
  EXPECT_EQ(AreaOf(items[1]), (Rect{10, 95, 70, 50}));
  items[0]->SetFlexibleHeight(1);
  items[1]->SetFlexibleHeight(3);  // 90 are left over
  EXPECT_EQ(AreaOf(items[0]), (Rect{10, 132.5f, 70, 52.5f}));
  EXPECT_EQ(AreaOf(items[1]), (Rect{10, 5, 70, 117.5f}));
  // Too little room: half way between the least sizes and the preferred ones.
  stack->GetTransform()->AsRect()->SetSizeDelta({100, 90});
  EXPECT_EQ(AreaOf(items[0]), (Rect{10, 50, 70, 25}));
  EXPECT_EQ(AreaOf(items[1]), (Rect{10, 5, 70, 35}));

  stack->SetAxis(Axis::Horizontal);
  items[0]->SetPreferredWidth(20);
  items[1]->SetIgnoreLayout(true);
  EXPECT_EQ(AreaOf(items[0]), (Rect{10, 5, 20, 70}));
  stack->SetAlignment({1, 0});
  EXPECT_EQ(AreaOf(items[0]), (Rect{60, 5, 20, 70}));
}

TEST_F(LayoutTest, RectanglesFitTheirContent) {
  auto fitter = stack->GetSceneObject()->AddComponent<ContentSizeFitter>();
  fitter->SetVerticalFit(FitMode::PreferredSize);
  EXPECT_EQ(AreaOf(stack), (Rect{0, 0, 100, 80}));
  EXPECT_EQ(Layout::GetPreferredSize(*stack->GetTransform()->AsRect()), (Vector2{0, 80}));
  Ref<Text> text = Add<Text>("text", {}, stack->GetTransform());
  text->SetFontSize(20);
  text->SetText("one");
  AreaOf(stack);
  float line = text->GetPreferredHeight();
  EXPECT_FLOAT_EQ(AreaOf(stack).height, 80 + line);
  text->SetText("one two three four five six");  // does not fit into 100
  EXPECT_FLOAT_EQ(AreaOf(stack).height, 80 + line * 3);
  EXPECT_EQ(text->GetLayoutSize(Axis::Vertical).preferred, text->GetPreferredHeight());

  auto picture = AddImage("picture", {}, Color::White(), stack->GetTransform());
  picture->SetSprite(New<Sprite>(New<Texture2D>(64, 32), Rect{0, 0, 64, 32}, Vector2()));
  EXPECT_EQ(AreaOf(picture).height, 32);
  picture->GetSceneObject()->SetActive(false);
  EXPECT_FLOAT_EQ(AreaOf(stack).height, 80 + line * 3);
}

TEST_F(LayoutTest, AspectRatiosAreKept) {
  auto fitter = Add<AspectRatioFitter>("video", {0, 0, 60, 10}, stack->GetTransform()->GetParent());
  fitter->SetAspectRatio(2);
  fitter->SetAspectMode(AspectMode::WidthControlsHeight);
  EXPECT_EQ(AreaOf(fitter).Size(), (Vector2{60, 30}));
  fitter->SetAspectMode(AspectMode::FitInParent);
  EXPECT_EQ(AreaOf(fitter).Size(), (Vector2{256, 128}));
  fitter->SetAspectMode(AspectMode::EnvelopeParent);
  EXPECT_EQ(AreaOf(fitter).Size(), (Vector2{512, 256}));

  // Pictures in a column or row lie beside each other, whatever size they have themselves.
  auto first = AddImage("picture", {}, Color::White(), stack->GetTransform());
  first->SetSprite(New<Sprite>(New<Texture2D>(64, 32), Rect{0, 0, 64, 32}, Vector2()));
  first->GetSceneObject()->AddComponent<AspectRatioFitter>()->SetAspectMode(AspectMode::WidthControlsHeight);
  auto second = Copy(first, stack->GetTransform());
  const Rect upper = AreaOf(first), lower = AreaOf(second);
  EXPECT_EQ(upper.height, upper.width);
  EXPECT_FLOAT_EQ(upper.y, lower.Max().y + stack->GetSpacing());
  stack->SetAxis(Axis::Horizontal);
  for (auto& each : {first, second})
    each->GetComponent<AspectRatioFitter>()->SetAspectMode(AspectMode::HeightControlsWidth);
  EXPECT_EQ(AreaOf(first).Size(), (Vector2{200, 200}));
  EXPECT_EQ(AreaOf(second).x, AreaOf(first).Max().x);
}

TEST_F(LayoutTest, OnlyWhatChangedIsArranged) {
  auto counter = stack->GetSceneObject()->AddComponent<Counter>();
  loop.Step();
  EXPECT_EQ(counter->calls, 2);  // once for each axis
  loop.Step();
  EXPECT_EQ(counter->calls, 2);
  for (int i = 0; i < 10; ++i) items[0]->SetPreferredHeight(40 + float(i));
  loop.Step();
  EXPECT_EQ(counter->calls, 4);
  items[1]->GetTransform()->SetAsFirstSibling();
  loop.Step();
  EXPECT_EQ(counter->calls, 6);
  Layout::MarkForRebuild(*stack);
  loop.Step();
  EXPECT_EQ(counter->calls, 8);

  // A row would stretch a picture that keeps its shape.
  stack->SetAxis(Axis::Horizontal);
  items[0]->SetFlexibleWidth(1);
  items[0]->GetSceneObject()->AddComponent<AspectRatioFitter>()->SetAspectMode(AspectMode::HeightControlsWidth);
  loop.Step();
  counter->calls = 0;
  loop.Step();
  EXPECT_EQ(counter->calls, 0);
}

}  // namespace
}  // namespace rt
