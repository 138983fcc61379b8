#include "engine/render/Camera.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/CanvasScaler.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/RectMask.h"
#include "engine/ui/ScreenPoint.h"
#include "engine/ui/StackLayout.h"
#include "engine/ui/Text.h"
#include "engine/ui/tests/UIFixture.h"

namespace rt {
namespace {

constexpr Color32 kBlack{0, 0, 0, 255};

class CanvasTest : public UIFixture {
 protected:
  static Rect WorldRect(RectTransform& rect) {
    auto corners = rect.GetWorldCorners();
    return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
  }
};

TEST_F(CanvasTest, RectanglesHangOnTheirAnchors) {
  RectTransform& panel = RectTransform::Of(*AddImage("panel", {20, 30, 100, 60})->GetSceneObject());
  EXPECT_EQ(panel.GetWorldCorners(), (std::array<Vector3, 4>{{{20, 30, 0}, {20, 90, 0}, {120, 90, 0}, {120, 30, 0}}}));
  RectTransform& child = RectTransform::Of(*AddImage("child", {}, {}, &panel)->GetSceneObject());
  struct Case {
    Vector2 anchorMin, anchorMax, pivot, position, size;
    Rect wanted;
  };
  const Case cases[] = {
      {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {-20, -10}, {30, 35, 80, 50}},
      {{1, 1}, {1, 1}, {1, 1}, {-5, -5}, {10, 20}, {105, 65, 10, 20}},
      {{0, 0.5f}, {1, 0.5f}, {0, 0}, {4, 0}, {0, 8}, {24, 60, 100, 8}},
      {{0.25f, 0}, {0.75f, 0}, {1, 0}, {0, 2}, {10, 10}, {35, 32, 60, 10}},
  };
  for (const Case& c : cases) {
    child.SetAnchors(c.anchorMin, c.anchorMax);
    child.SetPivot(c.pivot);
    child.SetAnchoredPosition(c.position);
    child.SetSizeDelta(c.size);
    EXPECT_EQ(WorldRect(child), c.wanted);
  }

  // Its parent's size counts on, also through a rectangle between them.
  child.SetAnchors({0, 0}, {1, 1});
  child.SetOffsetMin({10, 5});
  child.SetOffsetMax({-20, -15});
  RectTransform& inner = RectTransform::Of(*AddImage("inner", {}, {}, &child)->GetSceneObject());
  inner.SetAnchors({1, 1}, {1, 1});
  inner.SetPivot({1, 1});
  inner.SetSizeDelta({4, 4});
  panel.SetSizeDelta({200, 100});
  EXPECT_EQ(WorldRect(child), (Rect{30, 35, 170, 80}));
  EXPECT_EQ(WorldRect(inner), (Rect{196, 111, 4, 4}));
  inner.SetSize(Axis::Horizontal, 12.7f);
  EXPECT_EQ(inner.GetSize(), (Vector2{12.7f, 4}));
}

TEST_F(CanvasTest, PositionsAndAnchorsSayTheSame) {
  RectTransform& panel = RectTransform::Of(*AddImage("panel", {50, 50, 100, 100})->GetSceneObject());
  RectTransform& box = RectTransform::Of(*AddImage("box", {10, 10, 20, 20}, {}, &panel)->GetSceneObject());
  box.SetPosition({77, 88, 3});
  EXPECT_EQ(box.GetAnchoredPosition3D(), (Vector3{27, 38, 3}));
  box.SetLocalPosition({5, 6, 0});
  EXPECT_EQ(box.GetAnchoredPosition(), (Vector2{5, 6}));

  // To another parent: either the place in the world stays, or the one in the parent.
  box.SetParent(canvas->GetTransform());
  EXPECT_EQ(WorldRect(box), (Rect{55, 56, 20, 20}));
  EXPECT_EQ(box.GetAnchoredPosition(), (Vector2{55, 56}));
  box.SetParent(&panel, false);
  EXPECT_EQ(WorldRect(box), (Rect{105, 106, 20, 20}));

  // A plain object becomes a rectangle where it is, and those below it hang on it.
  auto plain = New<SceneObject>("plain");
  plain->GetTransform()->SetParent(canvas->GetTransform(), false);
  plain->GetTransform()->SetPosition({100, 120, 0});
  box.SetParent(plain->GetTransform(), false);
  auto rect = plain->AddComponent<RectTransform>();
  EXPECT_EQ(WorldRect(*rect), (Rect{50, 70, 100, 100}));
  EXPECT_EQ(WorldRect(box), (Rect{105, 126, 20, 20}));

  Ref<SceneObject> copy = Copy(plain, &panel);
  EXPECT_EQ(copy->GetTransform()->AsRect()->GetAnchoredPosition(), rect->GetAnchoredPosition());
  EXPECT_EQ(WorldRect(*copy->GetTransform()->GetChild(0)->AsRect()).Size(), (Vector2{20, 20}));
}

TEST_F(CanvasTest, ContentPlacesASignInTheRoomAndSizesCardsInAColumn) {
  const std::string text = R"(
object Sign
  rt.RectTransform
    localPosition: 2 3 4
  object Label
    rt.RectTransform
      anchorMin: 0 0
      anchorMax: 0 0
      localPosition: 9 9 1
object Column
  RectTransform
    sizeDelta: 50 400
  StackLayout
  object Card
    RectTransform
      sizeDelta: 10 40
  object Picture
    RectTransform
      sizeDelta: 90 60
    UIImage
    Text
)";
  auto roots = SceneReader(ContentText(text, "room.scene"), nullptr).ReadObjects();
  const Ref<Transform> sign = roots[0]->GetTransform(), column = roots[1]->GetTransform();
  EXPECT_EQ(sign->GetLocalPosition(), (Vector3{2, 3, 4}));
  EXPECT_EQ(sign->GetChild(0)->GetLocalPosition(), (Vector3{-50, -50, 1})) << "it hangs on its anchors";
  auto copy = Copy(sign->GetChild(0)->GetSceneObject(), column);
  EXPECT_EQ(copy->GetTransform()->GetLocalPosition(), (Vector3{-25, -200, 1}));
  copy->DestroyImmediate();
  column->SetParent(canvas->GetTransform());
  loop.Step();
  EXPECT_EQ(column->GetChild(0)->AsRect()->GetSize(), (Vector2{50, 40}));
  EXPECT_EQ(column->GetChild(0)->GetLocalPosition().y, 180);
  EXPECT_TRUE(log.Contains("One object carries one graphic")) << "the picture is hidden by the text";
  for (auto& root : roots) root->DestroyImmediate();
}

TEST_F(CanvasTest, FitsTheScreen) {
  RectTransform& root = *canvas->GetTransform()->AsRect();
  EXPECT_EQ(WorldRect(root), (Rect{0, 0, 256, 256}));
  auto scaler = canvas->GetSceneObject()->AddComponent<CanvasScaler>();
  scaler->SetScaleMode(ScaleMode::ScaleWithScreenSize);
  scaler->SetReferenceResolution({1920, 1080});
  struct Case {
    int width, height;
    ScreenMatchMode mode;
    float match, wanted;
  };
  const Case cases[] = {
      {960, 1080, ScreenMatchMode::MatchWidthOrHeight, 0, 0.5f},
      {960, 1080, ScreenMatchMode::MatchWidthOrHeight, 1, 1},
      {960, 2160, ScreenMatchMode::MatchWidthOrHeight, 0.5f, 1},
      {960, 2160, ScreenMatchMode::Expand, 0, 0.5f},
      {960, 2160, ScreenMatchMode::Shrink, 0, 2},
  };
  for (const Case& c : cases) {
    Screen::Get().width = c.width;
    Screen::Get().height = c.height;
    scaler->SetScreenMatchMode(c.mode);
    scaler->SetMatchWidthOrHeight(c.match);
    EXPECT_EQ(canvas->GetScaleFactor(), c.wanted);
    EXPECT_EQ(root.GetSize(), (Vector2{c.width / c.wanted, c.height / c.wanted}));
  }
  // An element's position is the one on the screen, whatever the scale.
  Ref<UIImage> image = AddImage("image", {10, 20, 30, 40});
  EXPECT_EQ(WorldRect(*image->GetRectTransform()), (Rect{20, 40, 60, 80}));
  EXPECT_EQ(ScreenPointToLocalPoint(*image->GetTransform(), {50, 100}, nullptr), (Vector2{15, 30}));
  // The screen turns: scripts of the next frame find the new sizes.
  Screen::Get().SetResolution(2160, 960);
  loop.Step();
  EXPECT_EQ(WorldRect(root), (Rect{0, 0, 2160, 960}));
}

TEST_F(CanvasTest, DrawsInOrderWithFewDraws) {
  auto leaf = New<Texture2D>(Image{1, 1, {{255, 255, 0, 255}}});
  for (int i = 0; i < 20; ++i) {
    Ref<UIImage> button = AddImage("button", {i % 5 * 50.0f, i / 5 * 60.0f, 40, 50}, {0, 0, 1, 1});
    Add<RawImage>("icon", {10, 10, 20, 20}, button->GetTransform())->SetTexture(leaf);
  }
  EXPECT_EQ(CountDraws(), 2);
  // This one lies over icons and under the next icon.
  Ref<UIImage> cover = AddImage("cover", {0, 0, 60, 60}, {1, 0, 0, 1});
  Add<RawImage>("top", {5, 5, 10, 10}, cover->GetTransform())->SetTexture(leaf);
  EXPECT_EQ(CountDraws(), 4);

  Image image = DrawFrame();
  EXPECT_EQ(PixelOf(image, 15, 15), (Color32{255, 0, 0, 255}));
  EXPECT_EQ(PixelOf(image, 10, 10), (Color32{255, 255, 0, 255}));
  EXPECT_EQ(PixelOf(image, 105, 5), (Color32{0, 0, 255, 255}));
  EXPECT_EQ(PixelOf(image, 120, 20), (Color32{255, 255, 0, 255}));
  EXPECT_EQ(PixelOf(image, 95, 20), kBlack);

  cover->GetTransform()->SetAsFirstSibling();
  EXPECT_EQ(PixelOf(DrawFrame(), 15, 15), (Color32{255, 255, 0, 255}));
  cover->GetTransform()->SetAsLastSibling();
  cover->GetSceneObject()->SetActive(false);
  EXPECT_EQ(PixelOf(DrawFrame(), 15, 15), (Color32{255, 255, 0, 255}));
}

TEST_F(CanvasTest, AnAuthoredCallShowsTheTextureOfASprite) {
  auto leaf = New<Texture2D>(Image{1, 1, {{255, 255, 0, 255}}});
  auto icon = Add<RawImage>("icon", {10, 10, 20, 20});
  auto event = New<AuthoredEvent<>>();
  event->calls = {{icon, "texture", false, "", New<Sprite>(leaf, Rect(), Vector2())}};
  event->Invoke();
  EXPECT_EQ(icon->GetTexture(), leaf);
}

TEST_F(CanvasTest, GroupsFadeAndMasksCut) {
  Ref<UIImage> panel = AddImage("panel", {50, 50, 100, 100}, {1, 0, 0, 1});
  auto mask = panel->GetSceneObject()->AddComponent<RectMask>();
  Ref<UIImage> child = AddImage("child", {50, 50, 100, 100}, {0, 1, 0, 1}, panel->GetTransform());
  auto group = child->GetSceneObject()->AddComponent<CanvasGroup>();
  Image image = DrawFrame();
  EXPECT_EQ(PixelOf(image, 140, 140), (Color32{0, 255, 0, 255}));
  EXPECT_EQ(PixelOf(image, 160, 160), kBlack);
  group->alpha = 0.5f;
  child->SetMaskable(false);
  image = DrawFrame();
  EXPECT_NEAR(PixelOf(image, 140, 140).r, 127, 2);
  EXPECT_NEAR(PixelOf(image, 160, 160).g, 128, 2);
  mask->SetEnabled(false);
  child->SetMaskable(true);
  EXPECT_NEAR(PixelOf(DrawFrame(), 160, 160).g, 128, 2);
}

TEST_F(CanvasTest, ImagesFillTheirRectangle) {
  // Left half red, right half blue; a border of one pixel on the left.
  Image pixels{4, 1, {{255, 0, 0, 255}, {255, 0, 0, 255}, {0, 0, 255, 255}, {0, 0, 255, 255}}};
  auto texture = New<Texture2D>(pixels);
  texture->SetFilterMode(FilterMode::Point);
  auto sprite = New<Sprite>(texture, Rect{0, 0, 4, 1}, Vector2{0.5f, 0.5f}, 100, Vector4{1, 0, 0, 0});
  Ref<UIImage> image = AddImage("image", {0, 0, 100, 100});
  image->SetSprite(sprite);
  const Color32 red{255, 0, 0, 255}, blue{0, 0, 255, 255}, none = kBlack;
  struct Case {
    ImageType type;
    FillMethod method;
    float amount;
    bool reversed;
    Color32 lowerLeft, lowerRight, upperRight;
  };
  const Case cases[] = {
      {ImageType::Simple, {}, 0.1f, false, red, blue, blue},
      {ImageType::Filled, FillMethod::Horizontal, 0.5f, false, red, none, none},
      {ImageType::Filled, FillMethod::Horizontal, 0.5f, true, none, blue, blue},
      {ImageType::Filled, FillMethod::Vertical, 0.5f, true, none, none, blue},
      {ImageType::Filled, FillMethod::Radial, 0.25f, false, none, none, blue},
      {ImageType::Filled, FillMethod::Radial, 0.6f, false, none, blue, blue},
      {ImageType::Filled, FillMethod::Radial, 0.5f, true, red, none, none},
      {ImageType::Filled, FillMethod::Radial, 0, false, none, none, none},
  };
  for (const Case& c : cases) {
    image->SetImageType(c.type);
    image->SetFillMethod(c.method);
    image->SetFillAmount(c.amount);
    image->SetFillReversed(c.reversed);
    Image drawn = DrawFrame();
    EXPECT_EQ(PixelOf(drawn, 10, 30), c.lowerLeft) << &c - cases;
    EXPECT_EQ(PixelOf(drawn, 90, 30), c.lowerRight) << &c - cases;
    EXPECT_EQ(PixelOf(drawn, 90, 70), c.upperRight) << &c - cases;
  }
  // The border keeps its pixel, the rest is one red and two blue ones.
  image->SetImageType(ImageType::Sliced);
  Image drawn = DrawFrame();
  EXPECT_EQ(PixelOf(drawn, 32, 50), red);
  EXPECT_EQ(PixelOf(drawn, 36, 50), blue);
  image->SetNativeSize();
  EXPECT_EQ(image->GetRectTransform()->GetSize(), (Vector2{4, 1}));
}

TEST_F(CanvasTest, CamerasSeeTheirCanvases) {
  auto eye = New<SceneObject>("eye")->AddComponent<Camera>();
  eye->GetTransform()->SetPositionAndRotation({3, 4, 5}, Quaternion::Euler(10, 50, 0));
  eye->SetClearFlags(CameraClear::SolidColor);
  eye->SetBackgroundColor({0, 0, 0, 1});
  canvas->SetWorldCamera(eye);
  canvas->SetMode(CanvasMode::Camera);
  Ref<UIImage> image = AddImage("image", {100, 20, 50, 50}, {1, 0, 0, 1});
  AddImage("front", {110, 30, 30, 30}, {0, 1, 0, 1});
  auto expectPicture = [&] {
    Image drawn = DrawFrame();
    EXPECT_EQ(PixelOf(drawn, 105, 25), (Color32{255, 0, 0, 255}));
    EXPECT_EQ(PixelOf(drawn, 125, 45), (Color32{0, 255, 0, 255}));
    EXPECT_EQ(PixelOf(drawn, 98, 45), kBlack);
  };
  expectPicture();
  EXPECT_TRUE(RectangleContainsScreenPoint(*image->GetRectTransform(), {149, 69}, eye));
  EXPECT_FALSE(RectangleContainsScreenPoint(*image->GetRectTransform(), {151, 69}, eye));

  // Another camera at the same place does not.
  auto other = New<SceneObject>("other")->AddComponent<Camera>();
  other->CopyFrom(*eye);
  other->SetDepth(1);
  EXPECT_EQ(PixelOf(DrawFrame(), 125, 45), kBlack);
  DestroyImmediate(other->GetSceneObject());

  // In the world it stays where it is.
  canvas->SetMode(CanvasMode::World);
  expectPicture();
  eye->GetTransform()->Rotate({0, 180, 0});
  EXPECT_EQ(PixelOf(DrawFrame(), 125, 45), kBlack);
  // Without its camera it lies over everything.
  canvas->SetMode(CanvasMode::Camera);
  DestroyImmediate(eye->GetSceneObject());
  EXPECT_EQ(canvas->GetEffectiveMode(), CanvasMode::Overlay);
  expectPicture();
}

TEST_F(CanvasTest, CanvasesAreDrawnInTheirOrder) {
  AddImage("below", {0, 0, 100, 100}, {1, 0, 0, 1});
  auto nested = Add<Canvas>("nested", {0, 0, 50, 50});
  EXPECT_FALSE(nested->GetIsRoot());
  EXPECT_EQ(nested->GetRootCanvas(), canvas);
  AddImage("nested image", {0, 0, 50, 50}, {0, 1, 0, 1}, nested->GetTransform());
  AddImage("above", {0, 0, 20, 20}, {0, 0, 1, 1});
  EXPECT_EQ(PixelOf(DrawFrame(), 10, 10), (Color32{0, 0, 255, 255}));
  nested->SetOverrideSorting(true);
  nested->SetSortingOrder(1);
  EXPECT_EQ(PixelOf(DrawFrame(), 10, 10), (Color32{0, 255, 0, 255}));
  canvas->SetSortingOrder(5);
  EXPECT_EQ(PixelOf(DrawFrame(), 40, 40), (Color32{255, 0, 0, 255}));
}

TEST_F(CanvasTest, ACanvasThatIsOffHidesAllThatLiesOnIt) {
  New<SceneObject>("eye")->AddComponent<Camera>()->SetBackgroundColor(Color::Black());
  auto nested = Add<Canvas>("nested", {10, 10, 50, 50});
  AddImage("image", {0, 0, 50, 50}, {1, 0, 0, 1}, nested->GetTransform());
  const Color32 red{255, 0, 0, 255};
  for (bool isSorted : {false, true}) {
    nested->SetOverrideSorting(isSorted);
    for (const Ref<Canvas>& off : {nested, canvas}) {
      EXPECT_EQ(PixelOf(DrawFrame(), 15, 15), red);
      off->SetEnabled(false);
      EXPECT_EQ(PixelOf(DrawFrame(), 15, 15), kBlack) << off->GetName();
      EXPECT_FALSE(nested->GetIsRoot());
      off->SetEnabled(true);
    }
  }
  EXPECT_EQ(PixelOf(DrawFrame(), 15, 15), red);
  EXPECT_EQ(PixelOf(DrawFrame(), 65, 65), kBlack) << "the inner one keeps its place and size";
  DestroyImmediate(nested);
  EXPECT_EQ(PixelOf(DrawFrame(), 15, 15), red) << "without a canvas of its own the image belongs to the next";
}

TEST_F(CanvasTest, ACanvasThatWasNeverActiveLeavesNothingBehind) {
  auto place = New<SceneObject>("place");
  place->SetActive(false);
  DestroyImmediate(place->AddComponent<Canvas>());
  place->SetActive(true);
  auto inner = New<SceneObject>("inner");
  inner->GetTransform()->SetParent(place->GetTransform());
  EXPECT_TRUE(inner->AddComponent<Canvas>()->GetIsRoot());
}

TEST_F(CanvasTest, PixelPerfectElementsBeginAtWholePixels) {
  Ref<UIImage> image = AddImage("image", {10.4f, 10.4f, 20, 20});
  EXPECT_EQ(canvas->PixelAdjustPoint({1.6f, 2.2f}), (Vector2{1.6f, 2.2f}));
  canvas->SetPixelPerfect(true);
  EXPECT_EQ(canvas->PixelAdjustPoint({1.6f, 2.2f}), (Vector2{2, 2}));
  image->GetRectTransform()->SetAnchoredPosition({10.6f, 10.6f});
  EXPECT_EQ(PixelOf(DrawFrame(), 10, 15), kBlack);
  EXPECT_EQ(PixelOf(DrawFrame(), 30, 15), (Color32{255, 255, 255, 255}));
}

}  // namespace
}  // namespace rt
