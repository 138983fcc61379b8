/*
 * Paints with touches, screen points, UVs and rays, then compares the pixels of the paintings and
 * the reported progress with values worked out by hand. The fixture sets up a camera and a sheet,
 * and Start initialises a painter and shows its painting on that sheet. As the painters are single
 * instances, a test can fetch the same one again through GetInstance. Screen pixels and painting
 * pixels are equally large on the sheet, so taking 64 from a screen position gives the place in
 * the painting.
 */
#include <sys/resource.h>

#include <csignal>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/files/File.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/ScreenPoint.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "play/paint/PaintManager.h"
#include "play/paint/WithAlphaBlendPaintManager.h"
#include "play/paint/tests/Pictures.h"
#include "tests/support/TempFolder.h"

namespace Kestrum::Nimbo::Paint {
namespace {

using rt::New, rt::Ref, rt::Vector2, rt::RectInt;
using test::kBlack, test::kBlue, test::kClear, test::kGreen, test::kRed, test::kWhite, test::Picture;

// A sheet covers the middle 128 x 128 pixels of the screen, and its painting has as many. Stamps are 16 pixels wide.
class PaintTest : public rt::UIFixture {
 protected:
  PaintTest() {
    // Start passes no camera, so the painter looks for the main one, which this tag marks.
    camera->GetSceneObject()->SetTag("MainCamera");
    camera->SetIsOrthographic(true);
    // The view is two units high, so the quad of one unit fills half of it, from pixel 64 to 192.
    camera->SetOrthographicSize(1);
    camera->GetTransform()->SetPosition({0, 0, -5});
    collider->mesh = sheet->AddComponent<rt::MeshFilter>()->mesh = rt::MakeQuad();
    renderer->SetSharedMaterial(New<rt::Material>(rt::Shader::Find("Unlit/Texture")));
  }
  template <class T = NoAlphaCoverPaintManager>
  Ref<T> Start() {
    Ref<T> painter = T::GetInstance();
    painter->Init("Sheet", brush, picture, test::MakePlain(2, 2), 0.5f, nullptr, 128);
    renderer->GetMaterial()->SetMainTexture(painter->GetRenderTexture());
    return painter;
  }
  // Red is twice x and green twice y, at most 254, so no two pixels of a 128 x 128 picture are
  // alike and a shift by a single pixel shows.
  static rt::Color32 PictureAt(int x, int y) { return {uint8_t(2 * x), uint8_t(2 * y), uint8_t(x * y % 200), 255}; }

  Ref<rt::Camera> camera = New<rt::SceneObject>("camera")->AddComponent<rt::Camera>();
  // The painter is given "Sheet", which may stand anywhere in an object's name.
  Ref<rt::SceneObject> sheet = New<rt::SceneObject>("First Sheet");
  Ref<rt::MeshCollider> collider = sheet->AddComponent<rt::MeshCollider>();
  Ref<rt::MeshRenderer> renderer = sheet->AddComponent<rt::MeshRenderer>();
  Ref<rt::Texture> brush = test::MakePlain(32, 32), picture = test::MakeTexture(128, 128, PictureAt);
};

TEST_F(PaintTest, AFingerRevealsThePictureWhereItWentAndNowhereElse) {
  auto painter = Start();
  // 0.05 of 128 is 6.4 pixels, less than a stamp's 16, so the stamps of a stroke overlap and leave
  // no gaps.
  painter->PaintMaxDistance = 0.05f;
  auto follow = [&] {
    loop.Step();
    painter->Painting(rt::Input::GetTouch(0).position, true, true);
  };
  // Screen point (84, 94) is (20, 30) in the painting, and its stamp covers x from 12 to 28 and y
  // from 22 to 38.
  rt::InputFeed::TouchDown(0, {84, 94});
  follow();
  // Right, off the sheet, and onto it again far from there.
  for (Vector2 point : {Vector2{164, 94}, {250, 94}, {84, 164}}) {
    rt::InputFeed::TouchMove(0, point);
    follow();
  }
  DrawFrame();
  const Picture screen(rt::TargetId::CameraTarget());
  screen.Show("paint");
  int wrong = 0, samples = 0, painted = 0;
  for (int y = 0; y < 128; ++y) {
    for (int x = 0; x < 128; ++x) {
      const Vector2 pixel{float(x), float(y)};
      // The first rectangle is the stroke from x = 20 to x = 100 with half a stamp at both ends.
      // The second is a lone stamp at (20, 100), since leaving the sheet has broken the stroke.
      const bool isPainted = rt::Rect{12, 22, 96, 16}.Contains(pixel) || rt::Rect{12, 92, 16, 16}.Contains(pixel);
      wrong += screen.At(64 + x, 64 + y) != (isPainted ? PictureAt(x, y) : kWhite);
      // Progress is expected to look at every tenth pixel in both directions. That makes 13 x 13 =
      // 169 samples, of which nine lie in the stroke and one in the lone stamp.
      if (x % 10 == 0 && y % 10 == 0) ++samples, painted += isPainted;
    }
  }
  EXPECT_EQ(wrong, 0);
  EXPECT_FLOAT_EQ(painter->GetProgress(0.5f), float(painted) / float(samples));
  // The first four numbers are an area's corner and size: 16 to 80 across and 24 to about 37 up,
  // which lies wholly within the stroke.
  EXPECT_EQ(painter->GetProgress(0.125f, 0.1875f, 0.5f, 0.1f, 0.5f), 1);
  // An area 0.128 pixels wide holds no sample, so the share is zero divided by zero.
  EXPECT_TRUE(std::isnan(painter->GetProgress(0, 0, 0.001f, 1, 0.5f)));
  // An area that begins at 0.5 and is 1 wide would end outside the painting.
  EXPECT_THROW(painter->GetProgress(0.5f, 0, 1, 1, 0.5f), rt::ArgumentOutOfRangeException);
  const auto upperHalf = test::MakeTexture(1, 2, [](int, int y) { return y ? kBlack : kClear; });
  // The clear lower half leaves the long stroke out. What remains is the stamp of 16 x 16 pixels,
  // 1/64 of the whole 128 x 128, not of the upper half alone.
  EXPECT_FLOAT_EQ(painter->GetProgress(0, 0, 1, 1, upperHalf, 0.5f), 1.0f / 64);
  EXPECT_EQ(painter->GetProgressTextureRValue({0.15f, 0.8f}), 1);
  EXPECT_EQ(painter->GetProgressTextureRValue({1, 1}), 0);
}

TEST_F(PaintTest, OnlyAMeshOfTheNameIsHitInTheChosenCoordinates) {
  auto painter = Start();
  // All four corners get the same second coordinates, so a hit anywhere on the sheet gives (0.9,
  // 0.1) once they are chosen.
  collider->mesh->SetUVs(1, std::vector(4, Vector2{0.9f, 0.1f}));
  EXPECT_LT(Distance(painter->ScreenPosToUV({96, 160}), {0.25f, 0.75f}), 1e-3);
  painter->SetUVIndex(2);
  EXPECT_LT(Distance(painter->ScreenPosToUV({96, 160}), {0.9f, 0.1f}), 1e-3);
  const Ref<rt::Mesh> mapped = std::exchange(collider->mesh, rt::MakeQuad());
  // With both sets empty the ray still hits the mesh, but there is no UV to return.
  for (int channel : {0, 1}) collider->mesh->SetUVs(channel, std::span<const Vector2>());
  EXPECT_EQ(painter->ScreenPosToUV({96, 160}), PaintBase::kNoPoint);
  collider->mesh = mapped;
  // The search for the name minds capitals, so "sheet" does not contain "Sheet".
  sheet->SetName("sheet");
  EXPECT_EQ(painter->ScreenPosToUV({96, 160}), PaintBase::kNoPoint);
  // The box has a fitting name, yet it is no mesh and has no texture coordinates.
  New<rt::SceneObject>("Sheet box")->AddComponent<rt::BoxCollider>();
  EXPECT_EQ(painter->ScreenPosToUV({96, 160}), PaintBase::kNoPoint);
}

TEST_F(PaintTest, OfAModelsPartsTheFrontOneIsPainted) {
  auto painter = Start();
  std::vector<Ref<rt::Transform>> parts;
  for (int i = 0; i < 4; ++i) {
    const auto part = New<rt::SceneObject>("Sheet part");
    parts.emplace_back(part->GetTransform())->SetPosition({0, 0, float(i)});
    const Ref<rt::Mesh> mesh = part->AddComponent<rt::MeshCollider>()->mesh = rt::MakeQuad();
    // A part has one UV at all its corners, so the u that is found tells which part was hit: 0,
    // 0.2, 0.4 or 0.6.
    mesh->SetUVs(0, std::vector(4, Vector2{0.2f * float(i), 0.5f}));
  }
  for (int i = 0; i < 4; ++i) {
    // Part i goes from depth i to i - 4, between -4 and -1. That is in front of the other parts
    // and of the sheet at 0, but still beyond the camera at -5.
    parts[i]->Translate({0, 0, -4});
    EXPECT_NEAR(painter->ScreenPosToUV({128, 128}).x, 0.2f * float(i), 1e-3);
    parts[i]->Translate({0, 0, 4});
  }
}

TEST_F(PaintTest, AStrokeOverTheSeamOfABallLeavesItsBackAlone) {
  auto painter = Start();
  painter->PaintMaxDistance = 0.05f;
  collider->mesh = rt::MakeSphere();
  for (float angle : {0, 90, 180, 270}) {
    sheet->GetTransform()->SetEulerAngles({0, angle, 0});
    // Ends the stroke, so that the first point at the new angle is not joined to the last one at
    // the old angle.
    painter->EndPaint();
    painter->ResetProgressTexture();
    const float left = painter->ScreenPosToUV({100, 128}).x, right = painter->ScreenPosToUV({156, 128}).x;
    for (Vector2 point : {Vector2{100, 128}, {156, 128}}) painter->Painting(point, true, true);
    // Two near points whose u differ by more than a half have the seam between them. With 0.93 and
    // 0.07, say, the mean of 0.5 is at the back of the ball and must stay blank; elsewhere the
    // mean lies between the points and must be painted.
    const bool isSeam = std::abs(left - right) > 0.5f;
    EXPECT_EQ(painter->GetProgressTextureRValue({(left + right) / 2, 0.5f}), isSeam ? 0 : 1) << angle;
    EXPECT_EQ(painter->GetProgressTextureRValue({painter->ScreenPosToUV({128, 128}).x, 0.5f}), 1) << angle;
  }
}

TEST_F(PaintTest, AFingerHeldOnAFastTurningBallPaintsAnUnbrokenRing) {
  auto painter = Start();
  painter->PaintMaxDistance = 0.05f;
  collider->mesh = rt::MakeSphere();
  // The finger stays where it is and the ball turns under it, a sixth of its circumference at a
  // time. That is far more than PaintMaxDistance, so the gaps have to be filled along the surface.
  for (float angle = 0; angle <= 360; angle += 60) {
    sheet->GetTransform()->SetEulerAngles({0, angle, 0});
    painter->Painting({128, 128}, true, true);
    // Three turns have gone half way round, and the width of the stamps adds a little to that
    // half. The area is 0.01 high, little more than one row of pixels.
    if (angle == 180) EXPECT_NEAR(painter->GetProgress(0, 0.5f, 1, 0.01f, 0.5f), 0.55f, 0.1f);
  }
  EXPECT_EQ(painter->GetProgress(0, 0.5f, 1, 0.01f, 0.5f), 1);
}

TEST_F(PaintTest, AFingerThatJumpsFromPartToPartLeavesTheOthersAlone) {
  auto painter = Start();
  painter->PaintMaxDistance = 0.05f;
  // Takes the sheet itself out of the way, so that rays meet just the parts added below.
  collider->mesh = nullptr;
  const auto addPart = [](float x, float width, float u) {
    const auto part = New<rt::SceneObject>("Sheet part");
    part->GetTransform()->SetPosition({x, 0, 0});
    part->GetTransform()->SetLocalScale({width, 1, 1});
    const Ref<rt::Mesh> mesh = part->AddComponent<rt::MeshCollider>()->mesh = rt::MakeQuad();
    // The single UV means that a part, wherever it is touched, is stamped in one place of the
    // painting.
    mesh->SetUVs(0, std::vector(4, Vector2{u, 0.5f}));
  };
  const auto countStamps = [&] {
    for (Vector2 point : {Vector2{90, 128}, {166, 128}}) painter->Painting(point, true, true);
    painter->EndPaint();
    // A stamp has 16 x 16 = 256 pixels. The places u = 0.2, 0.6 and 0.8 are at least 25 pixels
    // apart, so stamps there do not overlap and the quotient is their number.
    return Picture(painter->GetProgressTexture()).Count(kWhite) / 256.0;
  };
  addPart(-0.3f, 0.2f, 0.2f);
  addPart(0.3f, 0.2f, 0.8f);
  // Nothing lies between the two parts yet, so the jump from u = 0.2 to 0.8 must not leave stamps
  // along the straight line in the painting.
  EXPECT_EQ(countStamps(), 2);
  // This part fills the space between the others, so the finger now crosses it and it gets a stamp
  // of its own. The two earlier stamps are painted again in the same places.
  addPart(0, 0.4f, 0.6f);
  EXPECT_EQ(countStamps(), 3);
}

TEST_F(PaintTest, AFastFingerPaintsUpToBothEdgesOfAGap) {
  auto painter = Start();
  painter->PaintMaxDistance = 0.05f;
  collider->mesh = nullptr;
  for (float side : {0, 1}) {
    const auto part = New<rt::SceneObject>("Sheet part");
    part->GetTransform()->SetPosition({side - 0.5f, 0, 0});
    part->GetTransform()->SetLocalScale({0.6f, 1, 1});
    const Ref<rt::Mesh> mesh = part->AddComponent<rt::MeshCollider>()->mesh = rt::MakeQuad();
    std::vector<Vector2> uvs = mesh->GetUVs(0);
    // The left part has u from 0 to 0.5 and the right one from 0.5 to 1. Their facing edges thus
    // share a place in the painting, though 0.4 units lie between them on the screen.
    for (Vector2& uv : uvs) uv.x = (uv.x + side) / 2;
    mesh->SetUVs(0, uvs);
  }
  for (Vector2 point : {Vector2{64, 128}, {192, 128}}) painter->Painting(point, true, true);
  // The finger goes from u = 0.25 to 0.75, and the whole way must be painted, up to the edges that
  // it jumped over.
  EXPECT_EQ(painter->GetProgress(0.25f, 0.5f, 0.5f, 0.01f, 0.5f), 1);
}

TEST_F(PaintTest, LongStepsGetEvenlySpacedStamps) {
  auto painter = Start();
  // A quarter is 32 pixels, twice a stamp's width, so the stamps stay apart and can be counted.
  painter->PaintMaxDistance = 0.25f;
  auto stamps = [&](std::initializer_list<float> places, bool lerp = true) {
    painter->ResetProgressTexture();
    for (float u : places) painter->PaintingProgressByUV({u, 0.5f}, lerp);
    painter->EndPaint();
    return Picture(painter->GetProgressTexture()).Count(kWhite) / 256.0;
  };
  // The distance is exactly the greatest one allowed, so nothing is added between.
  EXPECT_EQ(stamps({0.125f, 0.375f}), 2);
  // 0.625 divided by 0.25 is 2.5, which takes three steps, so two stamps are added to the two
  // ends.
  EXPECT_EQ(stamps({0.125f, 0.75f}), 4);
  EXPECT_EQ(stamps({0.125f, 0.75f}, false), 2);
  // 1.01 lies outside the painting: it gets no stamp and breaks the stroke, so the last point is
  // not joined to the first.
  EXPECT_EQ(stamps({0.125f, 1.01f, 0.75f}), 2);
  // Both stamps are centred on an edge and lose half their width, and the two halves make up one.
  EXPECT_EQ(stamps({0, 1}, false), 1);
  painter->PaintMaxDistance = 0;
  // A distance of zero gives an unbroken band: 32 pixels from centre to centre and 16 for the ends
  // make 48, the area of three stamps.
  EXPECT_EQ(stamps({0.125f, 0.375f}), 3);
  // PaintingProgressByUV marks the mask alone, so the painting is still white throughout.
  EXPECT_EQ(Picture(painter->GetRenderTexture()).Count(kWhite), 128 * 128);
}

TEST_F(PaintTest, ColoursDiscsTilesAndInvertedProgress) {
  // Set before Start, so that the mask is begun with its colours the other way round: black now
  // stands for painted.
  WithAlphaCoverPaintManager::GetInstance()->progressAntiColor = true;
  auto painter = Start<WithAlphaCoverPaintManager>();
  EXPECT_EQ(painter->GetProgress(0.5f), 0);
  painter->SetPaintColor(test::MakePlain(128, 128), {1, 0, 0, 1}, true);
  painter->PaintingByUV({0.5f, 0.5f}, false, false);
  // The brush of 128 pixels at a scale of 0.5 gives a radius of 32. The disc is a polygon with
  // sixteen corners, whose area is 8 * r * r * sin(pi / 8), about 3135 pixels.
  EXPECT_NEAR(Picture(painter->GetRenderTexture()).Count(kRed), 8 * 32 * 32 * std::sin(rt::kPi / 8), 20);
  EXPECT_EQ(painter->GetProgress(0.5f), 0);
  // The corners are given from right to left, and the area between them is filled all the same.
  painter->AreaPaint({1, 0}, {0, 0.5f}, true);
  EXPECT_EQ(painter->GetProgress(0, 0, 1, 0.5f, 0.5f), 1);
  EXPECT_EQ(Picture(painter->GetProgressTexture()).Around(kBlack), (RectInt{0, 0, 128, 64}));

  painter->SetBrushTexture(brush, picture, true);
  painter->SetPaintTextureScale({3, 1});
  painter->PaintingByUV({0.75f, 0.75f}, true, false);
  // With three tiles across, the centre of pixel 98 is at 3 * 98.5 = 295.5 in the picture, and 295
  // less two widths of 128 is column 39.
  EXPECT_EQ(Picture(painter->GetRenderTexture()).At(98, 95), PictureAt((3 * 98 + 1) % 128, 95));
  painter->SetProgressTexture(nullptr);
  // With no mask to read, the inverted painter reports 1.
  EXPECT_EQ(painter->GetProgress(0.5f), 1);
}

TEST_F(PaintTest, APicturesOneSideDoesNotShowAlongTheOther) {
  picture = test::MakeTexture(4, 4, [](int x, int) { return x == 0 ? kRed : kBlue; });
  // Bilinear filtering mixes neighbours, and in a repeated picture the first column's neighbour is
  // the last. Pure red and pure blue at the edges show that this mixing is kept out.
  picture->SetFilterMode(rt::FilterMode::Bilinear);
  auto expectEdges = [](const Ref<rt::RenderTexture>& painting) {
    const Picture seen(painting);
    EXPECT_EQ(std::pair(seen.At(0, 64), seen.At(127, 64)), std::pair(kRed, kBlue));
  };
  auto cover = [&](const Ref<CoverPaintBase>& painter) {
    for (float tiles : {1, 3}) {
      painter->SetPaintTextureScale({tiles, 1});
      // 8 times 32 pixels is twice the painting's width, so one stamp covers it wholly, even as a
      // disc.
      painter->SetBrushScale(8);
      painter->PaintingByUV({0.5f, 0.5f}, false, false);
      expectEdges(painter->GetRenderTexture());
    }
  };
  cover(Start());
  cover(Start<WithAlphaCoverPaintManager>());
  auto painter = WithAlphaBlendPaintManager::GetInstance();
  painter->Init("Sheet", brush, picture, nullptr, {}, 0.5f, nullptr, 128);
  painter->AreaPaint({0, 0}, {1, 1});
  expectEdges(painter->GetResultRenderTexture());
}

TEST_F(PaintTest, ThinPaintIsMixedWithAsMuchAsCanBeSeenOfThePainting) {
  // An opacity of 51 out of 255 is 0.2.
  brush = test::MakePlain(32, 32, {255, 255, 255, 51});
  picture = test::MakePlain(2, 2, kRed);
  struct Case {
    rt::Color32 below, mix, mixWhereShownOpaque;
  };
  // Over a clear pixel the paint stays pure red. Over blue of opacity 0.2 the sum is 0.2 + 0.8 *
  // 0.2 = 0.36, or 92, and red has 0.2 / 0.36 of the colour, about 141. Over opaque blue it is a
  // plain fifth of red, 51, and 204 of blue.
  for (const Case& c : {Case{{0, 0, 255, 0}, {255, 0, 0, 51}, {51, 0, 204, 51}},
                        Case{{0, 0, 255, 51}, {141, 0, 114, 92}, {51, 0, 204, 92}},
                        Case{kBlue, {51, 0, 204, 255}, {51, 0, 204, 255}}}) {
    const auto expectMix = [&](const Ref<CoverPaintBase>& painter, rt::Color32 mix) {
      painter->Init("Sheet", brush, picture, test::MakePlain(2, 2, c.below), 0.5f, nullptr, 128);
      // The second stamp is centred on the painting's corner and lies partly outside, which tests
      // that its area is cut off properly. Pixel 90 is between the two and must keep its colour.
      for (float place : {0.5f, 1.0f}) painter->PaintingByUV({place, place}, true, false);
      const Picture painting(painter->GetRenderTexture());
      for (int place : {64, 127}) EXPECT_EQ(painting.At(place, place), mix) << place << " over " << int(c.below.a);
      EXPECT_EQ(painting.At(90, 90), c.below);
    };
    expectMix(UIPaintManager::GetInstance(), c.mix);
    expectMix(WithAlphaCoverPaintManager::GetInstance(), c.mix);
    expectMix(NoAlphaCoverPaintManager::GetInstance(), c.mixWhereShownOpaque);
    const auto older = PaintManager::GetInstance();
    older->Init("Sheet", brush, rt::Color::From32(c.below), 128);
    older->SetBrushColor({1, 0, 0, 1});
    // The screen's middle is the painting's middle. The stamp is just 3.2 pixels wide at this
    // painter's scale of 0.1, but it still covers pixel 64.
    older->OldPainting({128, 128});
    EXPECT_EQ(Picture(older->GetRenderTexture()).At(64, 64), c.mix);
  }
  // The second point brings a third stamp, which lies over both.
  auto painter = UIPaintManager::GetInstance();
  painter->Init("Sheet", brush, picture, test::MakePlain(2, 2, kClear), 0.5f, nullptr, 128);
  painter->PaintMaxDistance = 0.06f;
  for (float u : {0.3f, 0.4f}) painter->PaintingByUV({u, 0.5f}, true, true);
  // Pixel 45 lies under all three stamps, at u = 0.3, 0.35 and 0.4. Their opacity adds up from 51
  // to 92 and then to 125.
  EXPECT_EQ(Picture(painter->GetRenderTexture()).At(45, 64), (rt::Color32{255, 0, 0, 125}));
}

TEST_F(PaintTest, APageThatIsShownLargerHasNoDarkLinesAroundItsStrokes) {
  const auto expectRedAround = [&](const Ref<CoverPaintBase>& painter) {
    painter->Init("Sheet", brush, picture, test::MakePlain(2, 2, kClear), 0.5f, nullptr, 128);
    painter->SetPaintColor(brush, {1, 0, 0, 1}, false);
    painter->PaintingByUV({0.5f, 0.5f}, true, false);
    const Picture painting(painter->GetRenderTexture());
    const RectInt stamp = painting.Around(kRed), shown = painting.Around({255, 0, 0, 0});
    // Enlarging a page mixes the pixels at a stroke's edge with their clear neighbours. These must
    // therefore be red as well, in a ring one pixel wide, while their opacity stays zero.
    EXPECT_EQ(shown, (RectInt{stamp.x - 1, stamp.y - 1, stamp.width + 2, stamp.height + 2}));
  };
  expectRedAround(UIPaintManager::GetInstance());
  expectRedAround(WithAlphaCoverPaintManager::GetInstance());
}

// A cover painter with nothing of its own but the name of its shader, which the test has to parse
// before it makes the painter.
struct OwnPainter : CoverPaintBase {
  RT_OBJECT(OwnPainter)
  OwnPainter() : CoverPaintBase("Own/Brush") {}
};
RT_CLASS(OwnPainter, RT_BASES(CoverPaintBase));

TEST_F(PaintTest, ABrushShaderNeedsToKnowNothingButThePictureItsPlaceAndTheBrush) {
  const auto shader = rt::Shader::Parse(R"(
shader "Own/Brush"
property texture _MainTex white
property texture _Brush white
pass "Reveal"
blend SrcAlpha OneMinusSrcAlpha
depth Always off
cull Off
vertex:
uniform vec4 _MainTex_ST;
out vec2 uv;
out vec2 place;
void main() {
  uv = inUV0.xy;
  place = uv * _MainTex_ST.xy + _MainTex_ST.zw;
  gl_Position = ObjectToClip(inPosition.xyz);
}
fragment:
uniform sampler2D _MainTex, _Brush;
in vec2 uv;
in vec2 place;
out vec4 color;
void main() { color = vec4(texture(_MainTex, place).rgb, texture(_Brush, uv).a); }
pass "Unused"
vertex:
void main() { gl_Position = vec4(0.0); }
fragment:
out vec4 color;
void main() { color = vec4(0.0); }
)",
                                        "own");
  const auto painter = New<OwnPainter>();
  painter->Init("Sheet", brush, picture, nullptr, 0.5f, nullptr, 128);
  painter->PaintMaxDistance = 0.1f;
  for (float u : {0.25f, 0.5f}) painter->PaintingByUV({u, 0.5f}, true, true);
  const Picture painting(painter->GetRenderTexture());
  int wrong = 0;
  for (int y = 0; y < 128; ++y) {
    for (int x = 0; x < 128; ++x) {
      // The stamps at pixels 32 and 64 are joined, as the steps between are at most 12.8 pixels
      // long. The band runs from 24 to 72, and without an origin picture the rest is black.
      const bool isPainted = rt::Rect{24, 56, 48, 16}.Contains({float(x), float(y)});
      wrong += painting.At(x, y) != (isPainted ? PictureAt(x, y) : kBlack);
    }
  }
  EXPECT_EQ(wrong, 0);
  EXPECT_EQ(Picture(painter->GetProgressTexture()).Around(kWhite), (RectInt{24, 56, 48, 16}));
}

TEST_F(PaintTest, TheSavedPaintingLoadsAgainAndSurvivesAFullDisk) {
  const test::TempFolder folder;
  auto painter = Start();
  auto save = [&] { return painter->SaveTexture(painter->GetRenderTexture(), nullptr, true, true, folder / "a.png"); };
  float white = -1, black = -1;
  painter->SetWhiteProgressAction([&](float share) { white = share; });
  painter->SetBlackProgressAction([&](float share) { black = share; });
  painter->AreaPaint({0, 0}, {0.25f, 1}, false);
  const std::vector<rt::Color32> saved = save()->GetPixels();
  EXPECT_EQ(saved, Picture(painter->GetRenderTexture()).pixels);
  // The left quarter shows the picture and the rest is white. The red channel decides here, and at
  // twice x it is zero in the first column alone, one of 128.
  EXPECT_EQ(white, 0.75f);
  EXPECT_EQ(black, 1.0f / 128);
  // By the brightest channel, all but the darkest pixels are white, and black as well unless they are the brightest.
  painter->UseSHV(true, 0.001f);
  save();
  EXPECT_EQ(white, 1 - 1.0f / (128 * 128));
  EXPECT_EQ(black, 0.25f);

  // Changes the painting, so that a file overwritten by the failing save would differ from the one
  // saved before.
  painter->AreaPaint({0, 0}, {1, 1}, false);
  rt::GraphicsDevice::Get().ReadPixels(painter->GetRenderTexture());
  // Going over the limit raises this signal, which by default ends the process; when it is
  // ignored, the write fails with an error instead.
  const auto before = std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  // Only the soft limit is lowered, to 100 bytes. The hard one stays, so that the old limit can be
  // set again afterwards.
  const rlimit small{100, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  EXPECT_THROW(save(), rt::IOException);
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, before);
  EXPECT_EQ(rt::DecodeImage(rt::File::ReadAllBytes(folder / "a.png"), "a").pixels, saved);
}

TEST_F(PaintTest, APainterMayBeDestroyedFromItsOwnCallback) {
  int calls = 0;
  Start()->SetPaintSuccessAction([&] {
    ++calls;
    NoAlphaCoverPaintManager::GetInstance()->Destroy();
  });
  auto old = NoAlphaCoverPaintManager::GetInstance();
  // The first point calls the action, which destroys the painter in the middle of its stroke; the
  // second must find nothing to paint and not call it again.
  for (int i = 0; i < 2; ++i) old->Painting({128, 128}, true, true);
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(old->GetProgress(0.5f), 0);
  auto next = NoAlphaCoverPaintManager::GetInstance();
  EXPECT_NE(next, old);
  // The old painter is destroyed once more, which must not make the class forget its successor.
  old->Destroy();
  EXPECT_EQ(NoAlphaCoverPaintManager::GetInstance(), next);
  // The next game begins with one of its own, though this one was never destroyed.
  rt::StateReset::RunAll(rt::Until::GameEnds);
  EXPECT_NE(NoAlphaCoverPaintManager::GetInstance(), next);
}

TEST_F(PaintTest, ADestroyedBlendManagerLeavesTheNextGameAlone) {
  const auto old = WithAlphaBlendPaintManager::GetInstance();
  old->Init(PaintType::Model, "Sheet", brush, picture, nullptr, 0.5f, nullptr, 128);
  old->Destroy();
  const auto next = Start();
  // Fills the mask, so that a stray reset from the old manager would show as a progress below 1.
  next->AreaPaint({0, 0}, {1, 1}, true);
  old->SetPaintColor(brush, {1, 0, 0, 1}, false);
  old->ResetPaint(nullptr);
  old->Destroy();
  EXPECT_EQ(next->GetProgress(0.5f), 1);
  EXPECT_EQ(next->GetPaintTexture(), picture);
}

TEST_F(PaintTest, TheOlderPainterStampsItsTintedBrush) {
  auto painter = PaintManager::GetInstance();
  painter->Init("Sheet", test::MakePlain(100, 100), rt::Color::White(), 128);
  painter->SetBrushColor({0, 0, 1, 1});
  painter->OldPainting({96, 160});
  painter->OldPainting({10, 10});
  // The brush of 100 pixels gives a stamp of 10 around (32, 96). The second point misses the sheet
  // and adds nothing.
  EXPECT_EQ(Picture(painter->GetRenderTexture()).Around(kBlue), (RectInt{27, 91, 10, 10}));

  painter->Init("other", brush, rt::Color::Black(), rt::TextureFormat::RGBA16F, 128);
  Vector2 heard;
  painter->onDrawEachCoordAction = [&](float x, float y) { heard = {x, y}; };
  // The model name does not fit the sheet, but a ray of the caller's own is taken without a look
  // at the name. It hits a quarter unit right of the middle, at u = 0.75.
  painter->Painting({}, *rt::Physics::Raycast({{0.25f, 0, -1}, {0, 0, 1}}));
  EXPECT_LT(Distance(heard, {0.75f, 0.5f}), 1e-3);
  // This Init uses the brush in its full size, so 32 pixels lie around (96, 64).
  EXPECT_EQ(Picture(painter->GetRenderTexture()).Around(kWhite), (RectInt{80, 48, 32, 32}));
}

TEST_F(PaintTest, APageIsPaintedUnderTheFingerHoweverItLies) {
  New<rt::SceneObject>("events")->AddComponent<rt::EventSystem>();
  canvas->GetSceneObject()->AddComponent<rt::GraphicRaycaster>();
  const auto eye = New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
  eye->GetTransform()->SetPosition({9, 0, -300});
  const auto page = Add<rt::RawImage>("Page", {-50, -50, 100, 100})->GetTransform();
  canvas->SetWorldCamera(eye);
  for (auto mode : {rt::CanvasMode::Overlay, rt::CanvasMode::Camera, rt::CanvasMode::World}) {
    canvas->SetMode(mode);
    if (mode == rt::CanvasMode::World) canvas->GetTransform()->SetPositionAndRotation({}, rt::Quaternion::Identity());
    page->SetPosition(canvas->GetTransform()->GetPosition());
    page->SetLocalEulerAngles({mode == rt::CanvasMode::Overlay ? 0.0f : 50.0f, 0, 30});
    DrawFrame();
    // The page is 100 units wide and high with its origin at the bottom left, so the point (20,
    // 40) on it has the UV (0.2, 0.4) however the page is turned.
    const rt::Vector3 place = page->TransformPoint({20, 40, 0});
    const Vector2 finger = rt::WorldToScreenPoint(canvas->GetEventCamera(), place);
    const Vector2 uv = UIPaintManager::GetInstance()->ScreenPosToUV(finger);
    EXPECT_LT(Distance(uv, {0.2f, 0.4f}), 1e-3) << int(mode) << ": " << uv.x << ", " << uv.y;
  }
}

TEST_F(PaintTest, BlendingOnACanvasKeepsEarlierColours) {
  New<rt::SceneObject>("events")->AddComponent<rt::EventSystem>();
  canvas->GetSceneObject()->AddComponent<rt::GraphicRaycaster>();
  Add<rt::RawImage>("Page", {100, 20, 128, 128});
  // This image covers the whole canvas and is added after the page, yet the page must still be
  // found under the finger.
  AddImage("frame", {0, 0, 256, 256});
  DrawFrame();
  auto painter = WithAlphaBlendPaintManager::GetInstance();
  painter->Init(PaintType::UI, "Page", brush, test::MakePlain(1, 1, kGreen), nullptr, {0, 0, 1, 1}, 0.5f, nullptr, 128);
  painter->Painting({120, 50}, false);
  EXPECT_GT(painter->GetProgress(0.5f), 0);
  painter->SetPaintColor(brush, {1, 0, 0, 1}, false);
  // The new colour has begun a new mask, while the green paint has gone into the cache.
  EXPECT_EQ(painter->GetProgress(0.5f), 0);
  painter->Painting({128, 50}, false);
  painter->Painting({10, 10}, false);
  const Picture result(painter->GetResultRenderTexture());
  // The green stamp began at 12 and the red one lies over it from 20 on, so 8 of its 16 columns
  // are left.
  EXPECT_EQ(result.Around(kGreen), (RectInt{12, 22, 8, 16}));
  EXPECT_EQ(result.Around(kRed), (RectInt{20, 22, 16, 16}));
  // An unpainted pixel has the background's blue, with the opacity taken away.
  EXPECT_EQ(result.At(0, 0), (rt::Color32{0, 0, 255, 0}));
  painter->ResetPaint(test::MakePlain(1, 1));
  EXPECT_EQ(Picture(painter->GetResultRenderTexture()).Count(kWhite), 128 * 128);
  const auto cover = UIPaintManager::GetInstance();
  painter->Destroy();
  // Must do nothing, as the result texture is gone.
  painter->Painting({120, 50}, false);
  EXPECT_NE(UIPaintManager::GetInstance(), cover);
}

}  // namespace
}  // namespace Kestrum::Nimbo::Paint
