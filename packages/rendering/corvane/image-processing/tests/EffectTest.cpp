/*
 * Runs post-processing effects on small pictures and checks the pixels that come back, mostly by
 * the sum, centre and spread of red or by single pixels at reckoned places. A test paints a
 * picture or places quads, adds an effect component, changes its settings and calls Draw for a
 * frame. VectorsOf and SizesOf look into the commands of the last frame, so they must follow the
 * Draw they are about. The anti-aliasing tests share a class that draws its scene without an
 * effect first, for a finely sampled truth and an error to compare with.
 */
#include "engine/assets/Resources.h"
#include "rendering/corvane/image-processing/effects/AntiAliasing.h"
#include "rendering/corvane/image-processing/effects/Bloom.h"
#include "rendering/corvane/image-processing/effects/Blurs.h"
#include "rendering/corvane/image-processing/effects/ColorTone.h"
#include "rendering/corvane/image-processing/effects/LensEffects.h"
#include "rendering/corvane/image-processing/tests/EffectFixture.h"
#include "rendering/corvane/image-processing/tests/MorphologicalTables.h"

namespace Corvane::Rendering {
namespace {

using test::IsNear;
using Effects = test::EffectFixture;

TEST_F(Effects, BloomLetsOnlyBrightThingsGlowAndEvenlyAllRound) {
  auto bloom = AddEffect<BloomProcessing>();
  // The default threshold must lie above 0.55: the 64 pixels of the square keep their sum of 35.2,
  // with no glow added.
  PaintSquare(Grey(0.55f));
  EXPECT_NEAR(Measure(Draw()).sum, 64 * 0.55f, 0.2f);

  // The square covers 28 to 35 on both axes, so 39 is the fourth pixel beyond its far side and 24
  // its mirror image (63 - 39). Comparing (39, 32) with the red of (32, 39) checks the glow's hue
  // and its equal reach along both axes at once.
  PaintSquare({1, 0.5f, 0, 1});
  bloom->SetThreshold(0);
  const Picture picture = Draw();
  EXPECT_GT(picture.At(39, 32).r, 0.05f);
  EXPECT_TRUE(IsNear(picture.At(39, 32), rt::Color{1, 0.5f, 0} * picture.At(32, 39).r, 0.01f));
  EXPECT_TRUE(IsNear(picture.At(39, 32), picture.At(24, 32), 0.01f));

  // The square's red is 64 pixels of 1, and at opacity 0 the whole picture must still sum to about
  // that. Its spread is the baseline that each setting below has to exceed by 8 percent.
  bloom->SetOpacity(0);
  const Light glow = Measure(Draw());
  EXPECT_NEAR(glow.sum, 64, 4);
  // The unary plus turns each lambda into a plain function pointer. Without it the four would have
  // different types, and the braced list could not be deduced.
  for (auto widen : {+[](BloomProcessing& b) { b.SetInteration(3); }, +[](BloomProcessing& b) { b.SetLoops(3); },
                     +[](BloomProcessing& b) { b.SetRadius(2); }, +[](BloomProcessing& b) { b.SetScatter(0.95f); }}) {
    // Assigning fresh defaults to the values part undoes the setting of the round before, so that
    // widenings do not add up. It also resets threshold and opacity, which therefore have to be
    // set again after it.
    static_cast<BloomValues&>(*bloom) = BloomImplement();
    bloom->SetThreshold(0);
    bloom->SetOpacity(0);
    widen(*bloom);
    EXPECT_GT(Measure(Draw()).spread.x, glow.spread.x * 1.08f);
  }
}

TEST_F(Effects, BloomCanKeepItsLightShowDirtAndFadeSparks) {
  // The sums below need values above 1 to survive in the picture.
  marpin->SetHDR(true);
  marpin->SetForceAlpha(true);
  auto bloom = AddEffect<BloomProcessing>();
  bloom->SetThreshold(0);
  PaintSquare(Grey(0.5f));
  bloom->SetRealistic(true);
  // The square holds 64 * 0.5 = 32. Realistic bloom only moves that light about. Otherwise the
  // glow comes on top, for 64, and a dirt texture that is fully red adds as much again, for 96, as
  // Measure counts red alone.
  EXPECT_NEAR(Measure(Draw()).sum, 32, 1.5f);
  bloom->SetRealistic(false);
  EXPECT_NEAR(Measure(Draw()).sum, 64, 1.5f);
  bloom->SetDirtTexture(rt::New<rt::Texture2D>(rt::Image{2, 1, {{255, 0, 0, 255}, {255, 0, 0, 255}}}));
  EXPECT_NEAR(Measure(Draw()).sum, 96, 1.5f);
  EXPECT_EQ(VectorsOf("_BloomParams2").back(), (rt::Vector4{0.5f, 1, 0.25f, 0}));

  // A single pixel of 30 stands for a spark. The sum covers the whole picture, so fading must dim
  // the spark itself as well as its glow to get below a fifth.
  Paint([](int x, int y) { return Grey(x == 32 && y == 32 ? 30 : 0); });
  const float spark = Measure(Draw()).sum;
  bloom->SetFadeFireFiles(true);
  EXPECT_LT(Measure(Draw()).sum, spark / 5);
}

TEST_F(Effects, BloomHasAsManyLevelsAsThePictureAllows) {
  auto bloom = AddEffect<BloomProcessing>();
  bloom->SetInteration(4);
  camera->SetBackgroundColor(Grey(0.5f));
  // Four levels are asked for, but halving stops before a side would fall below 8. A height of 32
  // gives 32 by 16 and 16 by 8, a height of 16 gives 32 by 8, and a height of 8 gives none.
  const std::tuple<int, Sizes, Sizes> cases[] = {{8, {}, {}}, {16, {{32, 8}}, {}}, {32, {{32, 16}}, {{16, 8}}}};
  for (auto& [height, first, second] : cases) {
    SetScreen(64, height);
    // An even grey must pass unchanged, even where there is no level at all.
    EXPECT_TRUE(IsNear(Draw().At(1, 1), Grey(0.5f)));
    EXPECT_EQ(std::tuple(SizesOf("_BloomTemp0"), SizesOf("_BloomTemp2"), SizesOf("_BloomTemp4")),
              std::tuple(first, second, Sizes()));
  }
  // 0.692 is 0.85 decoded from sRGB, ((0.85 + 0.055) / 1.055) ^ 2.4. In linear colour space, set
  // below while the effect is off, the value goes in as it is.
  EXPECT_NEAR(VectorsOf("_BloomParams2").at(0).x, 0.692f, 0.001f);
  bloom->SetEnabled(false);
  rt::GraphicsCapabilities::Get().colorSpace = rt::ColorSpace::Linear;
  bloom->SetEnabled(true);
  Draw();
  EXPECT_EQ(VectorsOf("_BloomParams2").at(0).x, 0.85f);
}

TEST_F(Effects, DefaultToneSettingsChangeNothing) {
  // The 64 by 64 pixels hold 16 * 16 * 16 different colours: red and green run within tiles of 16,
  // and blue steps from tile to tile. The divisors 15.3 and 15.6 put red and blue between the
  // sixteenths of the table, so that interpolation is tested too.
  Paint([](int x, int y) { return rt::Color{x % 16 / 15.3f, y % 16 / 15.0f, (x / 16 + y / 16 * 4) / 15.6f, 1}; });
  auto tone = AddEffect<ColorToneProcessing>();
  tone->SetQuality(ColorToneValues::LUTQuality::Low);
  marpin->SetForceAlpha(true);
  for (auto space : {rt::ColorSpace::Gamma, rt::ColorSpace::Linear}) {
    for (bool hdr : {false, true}) {
      // Space and range change while comparing would be meaningless, so both are set before the
      // plain picture and kept for the toned one.
      rt::GraphicsCapabilities::Get().colorSpace = space;
      marpin->SetHDR(hdr);
      tone->SetEnabled(false);
      const Picture plain = Draw();
      tone->SetEnabled(true);
      // In linear light one step of an 8-bit colour near white is more than two steps of the screen.
      EXPECT_LT(LargestDifference(Draw(), plain), (space == rt::ColorSpace::Gamma ? 1.5f : 3.5f) / 255) << hdr;
    }
  }
  // For a table of 16 these are its size, half a texel of its width of 16 * 16 (1 / 512), half a
  // texel of its height (1 / 32), and 16 / 15.
  EXPECT_EQ(VectorsOf("_LUTParams").at(0), (rt::Vector4{16, 0.001953125f, 0.03125f, 16 / 15.0f}));
}

TEST_F(Effects, EachToneSettingDoesWhatItsNameSays) {
  using Tone = ColorToneValues;
  // The expected values are reckoned in linear light, while the picture holds encoded ones.
  auto fromLight = [](float r, float g, float b) {
    return rt::Color{rt::LinearToGamma(r), rt::LinearToGamma(g), rt::LinearToGamma(b), 1};
  };
  // Without keys the curve has the given value over its whole range from 0 to 1.
  auto flat = [](float value) {
    return rt::New<rt::TextureCurve>(std::vector<rt::Keyframe>{}, value, false, rt::Vector2{0, 1});
  };
  const rt::Color brown = fromLight(0.36f, 0.18f, 0.09f), bright = fromLight(3, 1, 0.25f);
  // The weights of Rec. 709 applied to brown: 0.2126 * 0.36 + 0.7152 * 0.18 + 0.0722 * 0.09.
  const float luminance = 0.2118f;
  // Each case gives a setting, the colour painted and the colour wanted. Contrast 1 doubles the
  // distance from 0.18 in stops: 0.36 is one stop above and becomes 0.72, 0.09 is one below and
  // becomes 0.045. Hue shift 2 / 3 and a hue curve at 5 / 6 both turn the hue by a third, so red's
  // value moves to green. The luminance curve's result is a plain Grey because it works on encoded
  // values. One missing curve switches the other curves off too. Reinhard is x / (1 + x), so 3
  // becomes 0.75.
  const std::tuple<const char*, std::function<void(Tone&)>, rt::Color, rt::Color> cases[] = {
      {"exposure", [](Tone& t) { t.SetExposure(3); }, brown, fromLight(0.72f, 0.36f, 0.18f)},
      {"contrast", [](Tone& t) { t.SetContrast(1); }, brown, fromLight(0.72f, 0.18f, 0.045f)},
      {"saturation", [](Tone& t) { t.SetSaturation(-1); }, brown, fromLight(luminance, luminance, luminance)},
      {"hue", [](Tone& t) { t.SetHueShift(2 / 3.0f); }, brown, fromLight(0.09f, 0.36f, 0.18f)},
      {"filter",
       [](Tone& t) {
         t.SetColorFilter({0.5f, 1, 0, 1});
       },
       brown, fromLight(0.18f, 0.18f, 0)},
      {"shadows",
       [](Tone& t) {
         // With the balance at one end a single tint rules, and it multiplies by twice its colour:
         // 0.36 * 0.5, 0.18 * 1 and 0.09 * 2 all give 0.18. The highlights below mirror this.
         t.SetShadow({0.25f, 0.5f, 1}), t.SetBalance(-1);
       },
       brown, fromLight(0.18f, 0.18f, 0.18f)},
      {"highlights",
       [](Tone& t) {
         t.SetHighLight({0.25f, 0.5f, 1}), t.SetBalance(1);
       },
       brown, fromLight(0.18f, 0.18f, 0.18f)},
      {"mixer", [](Tone& t) { t.SetBlueChannelR(1); }, brown, fromLight(0.36f, 0.18f, 0.45f)},
      {"lift",
       [](Tone& t) {
         // The fourth component is what counts beside a white colour. Here it adds 0.1 to each
         // channel; for gamma, 1 takes the square root, and for gain, -0.5 halves.
         t.SetLift({1, 1, 1, 0.1f});
       },
       brown, fromLight(0.46f, 0.28f, 0.19f)},
      {"gamma",
       [](Tone& t) {
         t.SetGamma({1, 1, 1, 1});
       },
       brown, fromLight(0.6f, 0.424f, 0.3f)},
      {"gain",
       [](Tone& t) {
         t.SetGain({1, 1, 1, -0.5f});
       },
       brown, fromLight(0.18f, 0.09f, 0.045f)},
      {"green curve", [&](Tone& t) { t.SetGreenCurve(flat(1)); }, brown, fromLight(0.36f, 1, 0.09f)},
      {"luminance curve", [&](Tone& t) { t.SetLuminanceCurve(flat(0.25f)); }, brown, Grey(0.25f)},
      {"hue curve", [&](Tone& t) { t.SetHueCurve(flat(5 / 6.0f)); }, brown, fromLight(0.09f, 0.36f, 0.18f)},
      {"saturation curve", [&](Tone& t) { t.SetSatCurve(flat(0)); }, brown, fromLight(luminance, luminance, luminance)},
      {"a curve missing", [&](Tone& t) { t.SetGreenCurve(flat(1)), t.SetHueCurve(nullptr); }, brown, brown},
      {"Reinhard", [](Tone& t) { t.SetTone(Tone::ToneType::Reinhard); }, bright, fromLight(0.75f, 0.5f, 0.2f)},
      {"ACES", [](Tone& t) { t.SetTone(Tone::ToneType::ACES); }, bright, fromLight(0.954f, 0.804f, 0.374f)},
      {"neutral", [](Tone& t) { t.SetTone(Tone::ToneType::Neutral); }, bright, fromLight(0.917f, 0.306f, 0.076f)},
      {"none again", [](Tone&) {}, bright, fromLight(1, 1, 0.25f)},
  };
  // The bright colour has a 3 in it, which must reach the effect unclipped.
  marpin->SetHDR(true);
  marpin->SetForceAlpha(true);
  auto graded = [&](const std::function<void(Tone&)>& set, rt::Color given) {
    auto tone = AddEffect<ColorToneProcessing>();
    set(*tone);
    Paint([&](int, int) { return given; });
    const rt::Color result = Draw().At(9, 9);
    // Destroyed at once, or the next case would be graded by two effects.
    tone->DestroyImmediate();
    return result;
  };
  for (auto& [name, set, given, wanted] : cases) EXPECT_TRUE(IsNear(graded(set, given), wanted, 0.015f)) << name;
  // Warming a grey lifts red and lowers blue; a positive tint lifts both above green.
  const rt::Color warm = graded([](Tone& t) { t.SetTemperature(0.5f); }, Grey(0.5f));
  EXPECT_TRUE(warm.r > 0.52f && warm.b < 0.48f);
  const rt::Color magenta = graded([](Tone& t) { t.SetTint(0.5f); }, Grey(0.5f));
  EXPECT_GT(std::min(magenta.r, magenta.b), magenta.g + 0.04f);
}

TEST_F(Effects, DepthOfFieldLeavesTheFocusSharp) {
  marpin->SetCreateDepthTexture(true);
  // The near quad reaches from x = -10 to 0 and fills the left half, and the far one fills the
  // rest 20 units behind. Both are black because the painting covers them: they only supply depth.
  // Their distances match the two focus values, 5 and 25.
  Add(rt::MakeQuad(), {-5, 0, 0}, Unlit(Grey(0)), {10, 10, 1});
  Add(rt::MakeQuad(), {0, 0, 20}, Unlit(Grey(0)), {99, 99, 1});
  Paint([](int x, int y) { return Grey((x + y) / 2 % 2); });
  auto lens = AddEffect<DepthOfFieldProcessing>();
  lens->SetIterations(2);
  for (auto [focus, sharp, blurred] : {std::tuple{5, 12, 52}, {25, 52, 12}}) {
    lens->SetFocusDistance(focus);
    const Picture picture = Draw();
    for (int y = 32; y < 36; ++y) {
      // The columns 12 and 52 shift the stripes by 6 and 26, both even, so that the row alone
      // decides: rows 32 and 33 are black, 34 and 35 white. Together the four rows are one period,
      // whose mean is the 0.5 wanted of the blurred side.
      EXPECT_TRUE(IsNear(picture.At(sharp, y), Grey(y / 2 % 2), 0.005f));
      EXPECT_TRUE(IsNear(picture.At(blurred, y), Grey(0.5f), 0.05f));
    }
  }
  // Two iterations give two passes each, across and down. The first steps by a texel of the 64
  // pixels, the later ones by a texel of half that size.
  EXPECT_EQ(VectorsOf("_BlurParams"),
            (std::vector<rt::Vector4>{{1 / 64.0f, 0}, {0, 1 / 32.0f}, {1 / 32.0f, 0}, {0, 1 / 32.0f}}));

  Paint([](int x, int) { return Grey(x < 32); });
  lens->SetFocusDistance(5);
  EXPECT_LT(Draw().At(34, 32).r, 0.03f) << "what is sharp has no halo";
}

TEST_F(Effects, TheGaussianBlurSpreadsTheLightAndKeepsItsSum) {
  PaintSquare(Grey(1));
  float spread = Measure(Draw()).spread.x;
  auto blur = AddEffect<GaussianBlurProcessing>();
  // The order of the cases matters: each must spread the light 10 percent further than the one
  // before, whose spread std::exchange hands out while it stores the new one.
  for (auto [iterations, size] : {std::pair{1, 1.0f}, {1, 2}, {2, 1.5f}, {3, 1}}) {
    blur->SetIterations(iterations);
    blur->SetBlurSize(size);
    const Light light = Measure(Draw());
    EXPECT_NEAR(light.sum, 64, 2.5f);
    EXPECT_NEAR(light.centre.x, 32, 0.1f);
    EXPECT_NEAR(light.spread.y, light.spread.x, 0.2f);
    EXPECT_GT(light.spread.x, std::exchange(spread, light.spread.x) * 1.1f);
  }
  // An eighth of 100 by 60 is 12.5 by 7.5, yet the temporaries come in powers of two.
  SetScreen(100, 60);
  blur->SetBaseSampleFactor(0.125f);
  Draw();
  EXPECT_EQ(SizesOf("_GaussianBlur0"), (Sizes{{16, 16}, {8, 8}}));
}

TEST_F(Effects, MotionBlurSmearsAlongTheCamerasWayUpToItsLimit) {
  marpin->SetCreateDepthTexture(true);
  Add(rt::MakeQuad(), {}, Unlit(Grey(0)), {99, 99, 1});
  PaintSquare(Grey(1));
  const Light plain = Measure(Draw());
  auto blur = AddEffect<MotionBlurProcessing>();
  blur->SetClamp(0.2f);
  // The camera has not moved yet, so there must be no smear.
  EXPECT_NEAR(Measure(Draw()).spread.x, plain.spread.x, 0.01f);
  // Holds at the depth z = 0 of the quad that fills the picture.
  const float pixelsPerUnit = 64 * (camera->WorldToViewportPoint({1, 0, 0}).x - 0.5f);
  // A step of 1.5 units smears over half its way, 0.75 units. A step of 9 would pass the clamp and
  // stops at 0.2 of the width, 12.8 pixels.
  for (auto [step, smear] : {std::pair{1.5f, 0.75f * pixelsPerUnit}, {9, 0.2f * 64}}) {
    camera->GetTransform()->SetPosition(camera->GetTransform()->GetPosition() + rt::Vector3{step, 0, 0});
    const Light light = Measure(Draw());
    // An even smear of length L has the variance L * L / 12, and variances add up. For 12.8 pixels
    // that is a deviation of 3.7, which joins the 2.29 of the square to make about 4.35.
    EXPECT_NEAR(light.spread.x, std::hypot(plain.spread.x, smear / std::sqrt(12.0f)), 0.15f);
    EXPECT_NEAR(light.spread.y, plain.spread.y, 0.01f);
  }
}

TEST_F(Effects, RadialBlurDrawsStreaksAwayFromItsCentre) {
  PaintSquare(Grey(1));
  const Light plain = Measure(Draw());
  auto blur = AddEffect<RadialBlurProcessing>();
  // The centre lies outside the picture, straight in line with the square, so light moves towards
  // higher rows and hardly sideways.
  blur->SetCenterInScreen({0.5f, -1});
  const Light light = Measure(Draw());
  EXPECT_NEAR(light.centre.y, 32 + 5.5f, 0.3f);
  EXPECT_GT(light.spread.y, plain.spread.y * 1.5f);
  EXPECT_LT(light.spread.x, plain.spread.x * 1.15f);
  // A curve without keys, like a missing curve further down, must leave the picture where it is.
  blur->GetIntensityCurve()->SetKeys({});
  EXPECT_NEAR(Measure(Draw()).centre.y, 32, 0.01f);
  // So weak a blur is skipped altogether: its parameters are not even recorded.
  blur->SetIntensity(0.005f);
  Draw();
  EXPECT_TRUE(VectorsOf("_RadialBlurParams").empty());
  blur->SetIntensity(1);
  blur->SetIntensityCurve(nullptr);
  EXPECT_NEAR(Measure(Draw()).centre.y, 32, 0.01f);
}

TEST_F(Effects, TheVignetteFollowsThePicturesShapeOrIsRound) {
  SetScreen(128, 64);
  camera->SetBackgroundColor(Grey(1));
  auto vignette = AddEffect<VignetteProcessing>();
  vignette->SetIntensity(1.5f);
  Picture picture = Draw();
  EXPECT_EQ(std::pair(picture.At(64, 32).r, picture.At(0, 0).r), std::pair(1.0f, 0.0f));
  // 21 of 64 rows and 42 of 128 columns are the same share of the picture, so both points are
  // equally dark while the shape follows the screen.
  EXPECT_NEAR(picture.At(64, 53).r, 0.5f, 0.05f);
  EXPECT_NEAR(picture.At(106, 32).r, 0.5f, 0.05f);
  vignette->SetRounded(true);
  // The centre is now pixel (32, 32). Both points compared lie 21 pixels from it, one along each
  // axis, which a round shape must darken alike.
  vignette->SetCenter({0.25f, 0.5f});
  picture = Draw();
  EXPECT_NEAR(picture.At(53, 32).r, picture.At(32, 53).r, 0.01f);
}

TEST_F(Effects, ChromaticAberrationMovesEachChannelByItsPixels) {
  PaintSquare(Grey(1));
  AddEffect<ChromaticAberrationProcessing>()->SetIntensity(1);
  const Picture picture = Draw();
  // Red moves by 5 pixels along both axes and covers 33 to 40, blue moves by -5 and covers 23 to
  // 30, and green stays at 28 to 35. That leaves (32, 32) to green alone.
  EXPECT_TRUE(IsNear(picture.At(40, 40), {1, 0, 0}));
  EXPECT_TRUE(IsNear(picture.At(41, 40), {0, 0, 0}));
  EXPECT_TRUE(IsNear(picture.At(32, 32), {0, 1, 0}));
  EXPECT_TRUE(IsNear(picture.At(23, 23), {0, 0, 1}));
}

// Slanted squares, and how far a picture of them lies from one with 64 samples in each pixel.
class AntiAliasing : public test::EffectFixture {
 protected:
  // Sets the squares two by two around the middle. Nothing may be painted and no effect added
  // before this has run, since truth and plain error both come from the bare scene.
  explicit AntiAliasing(std::array<float, 4> slants = {7, -12, 25, -4}, float side = 2) {
    for (int i = 0; float degrees : slants) {
      Add(rt::MakeQuad(), {i % 2 ? 1.4f : -1.4f, i / 2 ? 1.4f : -1.4f, 0}, Unlit(Grey(1)), {side, side, 1})
          ->GetTransform()
          ->SetRotation(rt::Quaternion::Euler({0, 0, degrees}));
      ++i;
    }
    SetScreen(512, 512);
    const Picture fine = Draw();
    // Each pixel of the small picture averages a block of 8 by 8 fine ones. Fine column 17 in row
    // 9, for example, goes to column 2 in row 1, index 66.
    for (int i = 0; i < 512 * 512; ++i) _truth[i / 512 / 8 * 64 + i % 512 / 8] += fine.colors[i].r / 64;
    SetScreen(64, 64);
    // _plainError is still 1 here, so this call returns the bare sum of squares. Later calls
    // divide by it.
    _plainError = GetError(Draw());
  }
  rt::Ref<SubpixelMorphologicalAntialiasingProcessing> AddMorphological() {
    auto effect = AddEffect<SubpixelMorphologicalAntialiasingProcessing>();
    effect->SetAreaTexture(rt::Resources::Load<rt::Texture2D>("Corvane/MorphologicalArea"));
    effect->SetSearchTexture(rt::Resources::Load<rt::Texture2D>("Corvane/MorphologicalSearch"));
    return effect;
  }
  // Returns the squared error as a share of that without anti-aliasing.
  float GetError(const Picture& picture) const {
    float sum = 0;
    for (int i = 0; i < 64 * 64; ++i) sum += std::pow(picture.colors[i].r - _truth[i], 2);
    return sum / _plainError;
  }

 private:
  std::array<float, 64 * 64> _truth{};
  float _plainError = 1;
};

TEST_F(AntiAliasing, TheFastOneComesNearerToTheTruthByFollowingEdges) {
  auto effect = AddEffect<FastApproximateAntiAliasingProcessing>();
  const Picture picture = Draw();
  EXPECT_LT(GetError(picture), 0.3f);
  effect->SetEdgeBlending(false);
  EXPECT_GT(GetError(Draw()), 1.5f * GetError(picture));

  // The component is off, so that the pass below is the one that smooths. It reads and writes the
  // same target and must still match the component's picture exactly.
  effect->SetEnabled(false);
  auto inPlace = rt::DataAsset::Create<FastApproximateAntiAliasing>();
  At(PassEvent::BeforeRenderingPostProcessing, [&](Context& context) {
    inPlace->Initialize(context.GetGraphics());
    inPlace->Execute(context.GetGraphics(), context.GetColorTarget(), context.GetColorTarget(),
                     context.GetColorDescriptor());
  });
  EXPECT_EQ(LargestDifference(Draw(), picture), 0);
}

TEST_F(AntiAliasing, TheMorphologicalOneDoesAtEachQualityAndCanKeepCorners) {
  auto effect = AddMorphological();
  for (auto quality : {QUALITY_TYPES::LOW, QUALITY_TYPES::MEDIUM, QUALITY_TYPES::HIGH}) {
    effect->SetQuality(quality);
    EXPECT_LT(GetError(Draw()), quality == QUALITY_TYPES::HIGH ? 0.16f : 0.25f);
  }
  // The painting covers the slanted squares. High is the quality left by the loop, and it keeps
  // the corner pixel nearly white where medium rounds it off.
  PaintSquare(Grey(1));
  EXPECT_GT(Draw().At(28, 28).r, 0.85f);
  effect->SetQuality(QUALITY_TYPES::MEDIUM);
  EXPECT_LT(Draw().At(28, 28).r, 0.65f);
}

class DiagonalEdges : public AntiAliasing {
 protected:
  // At 41 degrees a square reaches (cos + sin) * side / 2 to each side. With side 2 that is 1.41,
  // beyond the 1.4 between its centre and the middle, and neighbours would touch. With 1.8 it is
  // 1.27.
  DiagonalEdges() : AntiAliasing({41, -40, 42, -39}, 1.8f) {}
};
TEST_F(DiagonalEdges, TheMorphologicalAntiAliasingFollowsThemInHighQuality) {
  auto effect = AddMorphological();
  effect->SetQuality(QUALITY_TYPES::MEDIUM);
  const float medium = GetError(Draw());
  effect->SetQuality(QUALITY_TYPES::HIGH);
  EXPECT_LT(GetError(Draw()), 0.8f * medium);
}

TEST(MorphologicalTables, TheShippedPicturesAreTheComputedOnes) {
  for (auto& [name, image] : {std::pair{"MorphologicalArea", MorphologicalTables::MakeArea()},
                              {"MorphologicalSearch", MorphologicalTables::MakeSearch()}}) {
    auto shipped = rt::Resources::Load<rt::Texture2D>(fmt::format("Corvane/{}", name));
    // Every pixel must match. If one differs or the resource is missing, the computed picture is
    // written out, ready to replace the shipped one after a change to the tables.
    if (shipped && shipped->GetPixels() == image.pixels) continue;
    const std::string path = fmt::format("{}{}.png", testing::TempDir(), name);
    rt::WritePng(image, path);
    ADD_FAILURE() << "Copy " << path << " to resources/Corvane.";
  }
}

TEST_F(AntiAliasing, TheTemporalOneDoesOverSomeFramesAndLeavesNoTrail) {
  AddEffect<TemporaryAntiAliasingProcessing>();
  marpin->SetCreateDepthTexture(true);
  marpin->SetCreateMotionTexture(true);
  // Depth and motion are there but the stored colour is not, and the message names all three needs
  // regardless.
  Draw();
  EXPECT_EQ(TakeLog(),
            Names{"TemporaryAntiAliasing relies on PreviousColorTexture, CreateDepthTexture, CreateMotionTexture"});
  marpin->SetIsStoreColorTexture(true);
  Draw();
  EXPECT_EQ(TakeLog(), Names()) << "there is no earlier picture yet";
  Draw();
  // at(0) also shows that the effect ran, as it would throw on an empty list.
  EXPECT_EQ(VectorsOf("_TAAParams").at(0), rt::Vector4());
  // The effect gathers its samples over frames, so it gets time to settle.
  for (int frame = 0; frame < 24; ++frame) loop.Step();
  const Picture settled = Draw();
  EXPECT_LT(GetError(settled), 0.6f);

  // Moved by whole pixels, the smooth edges come along.
  const float pixel = 1 / (64 * (camera->WorldToViewportPoint({1, 0, 0}).x - 0.5f));
  // Moving the camera left by two pixels moves the scene right by two. Rotating the list of pixels
  // by two brings it back over the truth; the first two pixels of a row wrap to the end of the row
  // before.
  camera->GetTransform()->SetPosition({-2 * pixel, 0, -5});
  Picture moved = Draw();
  std::ranges::rotate(moved.colors, moved.colors.begin() + 2);
  EXPECT_LT(GetError(moved), 0.6f);
  // With nothing left to draw, the very next frame must be wholly black.
  camera->SetCullingMask(0);
  EXPECT_EQ(Measure(Draw()).sum, 0);
  // The stored picture now has another size than the screen, and drawing has to cope with that.
  SetScreen(32, 32);
  Draw();
}

}  // namespace
}  // namespace Corvane::Rendering
