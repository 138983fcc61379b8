#include "engine/render/Camera.h"
#include "engine/ui/Fitters.h"
#include "engine/ui/RawImage.h"
#include "play/paint/tests/Pictures.h"
#include "play/painting-board/BoardEffects.h"
#include "play/painting-board/TextureHelper.h"

namespace App::Main::TinyModule::Painting {
namespace {

using rt::DataAsset, rt::New, rt::Ref, rt::RectInt, rt::Vector2;
using test::kBlack, test::kBlue, test::kClear, test::kGreen, test::kRed, test::kWhite, test::Picture;

Ref<rt::Material> MakeMaterial(const std::string& name) {
  return New<rt::Material>(rt::Shader::Find("TinyModule/" + name));
}

Ref<PaintingBrushConfig> MakeBrush(const Ref<rt::Texture>& texture) {
  auto brush = DataAsset::Create<PaintingBrushConfig>();
  brush->SetWidth(texture->GetWidth());
  brush->SetHeight(texture->GetHeight());
  brush->Brushes = {{{0, 0, float(texture->GetWidth()), float(texture->GetHeight())}, texture}};
  brush->Initialize();
  return brush;
}

// A board of 128 x 128 pixels fills the screen. Its painter has a red square of 8 pixels.
class PaintingBoardTest : public rt::UIFixture {
 protected:
  PaintingBoardTest() {
    board->SetWidth(128);
    board->SetHeight(128);
    board->SetBoardMaterial(MakeMaterial("Painting/Board"));
    effect->SetCopyShader(rt::Shader::Find("TinyModule/Painting/Copy"));
    painter->BaseColor = {1, 0, 0, 1};
    painter->Brushes = {MakeBrush(test::MakePlain(8, 8))};
    painter->PaintMaterial = MakeMaterial("Painting/Stamp");
    config->Painters = {painter};
    board->SetConfigs({config});
  }
  void Stroke(Vector2 from, Vector2 to) {
    board->StartPainting(from);
    board->Paint(to);
    board->EndPainting(to);
  }
  const std::vector<DynamicObject>& Pending() { return board->GetSubBoards()[0].Objects; }
  Picture Stable() { return Picture(board->GetStable(0)); }
  Picture Shown() {
    loop.Step();
    return Picture(image->GetTexture());
  }

  Ref<rt::RawImage> image = Add<rt::RawImage>("board", {0, 0, 256, 256});
  Ref<UIPaintingBoard> board = image->GetSceneObject()->AddComponent<UIPaintingBoard>();
  Ref<BloomBoard> effect = image->GetSceneObject()->AddComponent<BloomBoard>();
  Ref<PainterConfig> painter = DataAsset::Create<PainterConfig>();
  Ref<BoardConfig> config = DataAsset::Create<BoardConfig>();
};

TEST_F(PaintingBoardTest, TheCountedPixelsRiseWithAFingersStroke) {
  board->ResetBoards();
  const auto counter = MakeMaterial("ComputePixelCount");
  auto follow = [&](void (PaintingBoard::*call)(Vector2)) {
    loop.Step();
    ((*board).*call)(board->ScreenToPixel(rt::Input::GetTouch(0).position));
    DrawFrame();
    return TextureHelper::GetCount(counter, effect->GetSource(), rt::Color::White(), nullptr, 0, 0.1f);
  };
  rt::InputFeed::TouchDown(0, {40, 60});
  EXPECT_EQ(follow(&PaintingBoard::StartPainting), 0);
  for (int stamps : {3, 7, 10}) {
    rt::InputFeed::TouchMove(0, {44 + 16.0f * float(stamps), 60});
    EXPECT_EQ(follow(&PaintingBoard::Paint), stamps * 16);
  }
  const Picture screen(rt::TargetId::CameraTarget());
  EXPECT_EQ(Stable().Around(kRed), (RectInt{24, 26, 80, 8}));
  EXPECT_EQ(screen.At(100, 60), kRed);
  EXPECT_EQ(screen.At(100, 80), kWhite);
}

TEST_F(PaintingBoardTest, TheFingerMeetsABoardThatIsShownWhileTheCameraMoves) {
  const auto camera = New<rt::SceneObject>("camera")->AddComponent<rt::Camera>();
  canvas->SetMode(rt::CanvasMode::Camera);
  canvas->SetWorldCamera(camera);
  loop.Step();
  image->GetSceneObject()->SetActive(false);
  camera->GetTransform()->SetPosition({3, 2, 0});
  image->GetSceneObject()->SetActive(true);
  EXPECT_LT(Distance(board->ScreenToPixel({64, 128}), {32, 64}), 0.01f);
}

TEST_F(PaintingBoardTest, TheFingerMeetsABoardThatIsTurnedAndMoved) {
  const auto sheet = board->GetComponent<rt::RectTransform>();
  sheet->SetRotation(rt::Quaternion::Euler(0, 0, 90));
  sheet->Translate({20, 0, 0}, rt::Space::World);
  const rt::Vector3 corner = sheet->GetWorldCorners()[1], middle = (corner + sheet->GetWorldCorners()[3]) / 2;
  EXPECT_LT(Distance(board->ScreenToPixel(corner.XY()), {0, 128}), 0.01f);
  EXPECT_LT(Distance(board->ScreenToPixel(middle.XY()), {64, 64}), 0.01f);
  board->SetQuality(0.5f);
  EXPECT_LT(Distance(board->ScreenToPixel(middle.XY()), {128, 128}), 0.01f) << "where a stamp is drawn at half of it";
}

TEST_F(PaintingBoardTest, TheFingerMeetsANewBoardThatIsFittedIntoItsParent) {
  const auto page = Add<rt::RawImage>("page", {0, 0, 256, 256})->GetSceneObject();
  page->SetActive(false);
  const auto fitted = page->AddComponent<UIPaintingBoard>();
  const auto fitter = page->AddComponent<rt::AspectRatioFitter>();
  fitter->SetAspectRatio(0.5f);
  fitter->SetAspectMode(rt::AspectMode::FitInParent);
  page->SetActive(true);
  EXPECT_EQ(fitted->GetRect(), (rt::Rect{0, 0, 128, 256}));
}

TEST_F(PaintingBoardTest, ASeedGivesKnownStamps) {
  painter->MaximumScale = 2;
  painter->MaximumAngle = 90;
  painter->StepOffset = -7;
  painter->ForcePaintEnd = true;
  painter->Brushes[0]->PaintingOffset = {5, 3};
  board->SetPaintStep(10);
  board->ResetBoards();
  rt::SeededRandom random(2024);
  board->StartPainting({20, 20});
  board->Paint({20, 29});
  EXPECT_EQ(board->GetSumDistance(), 0);
  board->Paint({20, 50});
  board->EndPainting({20, 50});
  ASSERT_EQ(Pending().size(), 2);
  for (int i : {0, 1}) {
    EXPECT_EQ(Pending()[i].TargetPosition, (Vector2{17, 30 + 10 * float(i)}));
    EXPECT_FLOAT_EQ(Pending()[i].TargetScale, 1 + random.NextFloat());
    EXPECT_NEAR(Pending()[i].Rotation, (random.NextFloat() - 1) * rt::kPi / 2, 1e-6);
  }
  // A tap draws the angle first.
  Stroke({60, 60}, {60, 60});
  ASSERT_EQ(Pending().size(), 3);
  EXPECT_NEAR(Pending()[2].Rotation, random.NextFloat() * rt::kPi / 2, 1e-6);
  EXPECT_FLOAT_EQ(Pending()[2].TargetScale, 1 + random.NextFloat());
  EXPECT_TRUE(board->GetIsCompleted());
}

TEST_F(PaintingBoardTest, StrokesWaveAndEachPainterDriftsByItsOwnSeed) {
  painter->CurveParams = {4, rt::kPi / 20, 20, 1};
  painter->InitSpeed = 6;
  config->Painters.push_back(painter);
  board->SetPaintStep(10);
  board->ResetBoards();
  Stroke({0, 50}, {11, 50});
  ASSERT_EQ(Pending().size(), 2);
  for (uint32_t i : {0, 1}) {
    rt::SeededRandom random(2024 + i);
    const float angle = 2 * rt::kPi * random.NextVector3().z;  // after the draws for scale and angle
    EXPECT_LT(Distance(Pending()[i].InitPosition, {10, 47}), 1e-4);
    EXPECT_LT(Distance(Pending()[i].TargetPosition, {10 + 6 * std::cos(angle), 47 + 6 * std::sin(angle)}), 1e-4);
  }
}

TEST_F(PaintingBoardTest, GapsAreFilledAndBrushesTakeTurns) {
  painter->ForceContinue = true;
  painter->Brushes.push_back(MakeBrush(test::MakePlain(12, 12)));
  board->SetPaintStep(35);
  board->ResetBoards();
  Stroke({0, 0}, {71, 0});
  std::vector<std::pair<int, int>> stamps;
  for (const auto& stamp : Pending()) stamps.emplace_back(int(stamp.TargetPosition.x), stamp.Brush->GetWidth());
  EXPECT_EQ(stamps, (decltype(stamps){{35, 8}, {70, 12}, {46, 12}, {58, 12}, {70, 12}}));
}

TEST_F(PaintingBoardTest, StampsFollowTheStrokeAndKeepToTheMask) {
  // The brush's front half is red above and green below.
  painter->Brushes = {MakeBrush(test::MakeTexture(16, 8, [](int x, int y) {
    return x < 8 ? kClear : y < 4 ? kGreen : kRed;
  }))};
  painter->BaseColor = rt::Color::White();
  auto stamp = [&](Vector2 from, Vector2 to) {
    board->ResetBoards();
    Stroke(from, to);
    loop.Step();
    return Stable().Around(kRed);
  };
  EXPECT_EQ(stamp({48, 64}, {66, 64}), (RectInt{64, 64, 8, 4}));
  EXPECT_EQ(stamp({64.5f, 48.5f}, {64.5f, 66.5f}), (RectInt{60, 64, 4, 8}));
  painter->FlipY = true;
  EXPECT_EQ(stamp({48, 64}, {66, 64}), (RectInt{64, 60, 8, 4}));
  board->SetMask(test::MakeTexture(128, 1, [](int x, int) { return x < 67 ? kBlack : kClear; }));
  EXPECT_EQ(stamp({48, 64}, {66, 64}), (RectInt{64, 60, 3, 4}));
  board->SetQuality(0.5f);
  EXPECT_EQ(stamp({48, 64}, {66, 64}), (RectInt{32, 30, 4, 2}));
}

TEST_F(PaintingBoardTest, AnAnimatedStampGrowsFromItsPivotAndIsThenBaked) {
  config->IsDynamic = painter->ForcePaintEnd = true;
  painter->SetFadeTime(0.5f);
  painter->Brushes = {MakeBrush(test::MakePlain(8, 4))};
  painter->Brushes[0]->Pivot = {0, 0};
  board->ResetBoards();
  board->SetPainterScale(0, 0, 4, 4);
  board->GetPainterColor(0, 0)[0] = {0, 0, 1, 1};
  Stroke({64, 64}, {64, 64});
  for (int side : {0, 16, 32}) {
    EXPECT_EQ(Stable().Count(kClear), 128 * 128);
    loop.Step(0.25);
    EXPECT_EQ(Picture(image->GetTexture()).Around(kBlue), (side ? RectInt{48, 56, side, side / 2} : RectInt{}));
  }
  EXPECT_EQ(Stable().Count(kBlue), 32 * 16);
  EXPECT_EQ(Picture(board->GetDynamic(0)).Count(kClear), 128 * 128);
  EXPECT_TRUE(Pending().empty());
}

TEST_F(PaintingBoardTest, ClearingCleaningAndResizingKeepTheRest) {
  board->ResetBoards();
  Stroke({20, 30}, {102, 30});
  loop.Step();
  Stroke({20, 90}, {102, 90});
  board->ClearBoard({0, 0, 40, 128});
  board->Clean(test::MakeTexture(2, 1, [](int x, int) { return x ? kBlack : kClear; }), {60, 0, 60, 64});
  board->Clean(test::MakePlain(1, 1, kClear), {9.4f, 9.4f, 99, 99});
  EXPECT_EQ(Shown().Around(kRed), (RectInt{40, 26, 50, 8}));
  board->SetWidth(64);
  board->Resize();
  EXPECT_EQ(Shown().Around(kRed), (RectInt{20, 26, 25, 8}));

  effect->Clean(test::MakePlain(1, 1, kGreen), test::MakePlain(1, 1), {0, 0, 25, 64});
  EXPECT_EQ(Stable().Count(kRed), 0);
  EXPECT_EQ(Shown().Around(kRed), (RectInt{25, 26, 20, 8}));
  EXPECT_EQ(Shown().Count(kGreen), 25 * 64);
  const auto blue = test::MakePlain(1, 1, kBlue);
  effect->SetBackground(blue);
  EXPECT_EQ(Shown().Count(kBlue), 64 * 128);
  effect->Clean(test::MakePlain(1, 1, kGreen), test::MakePlain(1, 1), {0, 0, 25, 64});
  effect->SetBackground(blue);
  EXPECT_EQ(Shown().Count(kGreen), 25 * 64);
  effect->SetBackground(nullptr);
  effect->SetBackground(blue);
  EXPECT_EQ(Shown().Count(kBlue), 64 * 128) << "a fresh sheet";
  effect->SetEnabled(false);
  EXPECT_EQ(Shown().Count(kBlue), 64 * 128) << "the last picture stays";
}

TEST_F(PaintingBoardTest, ThinPaintKeepsItsColourOverClearBasesAndBackgrounds) {
  const rt::Color32 clearWhite{255, 255, 255, 0};
  painter->BaseColor = {1, 0, 0, 0.4f};
  const struct {
    rt::Color32 base, background, shown;
  } cases[] = {{clearWhite, kBlack, {102, 0, 0, 255}},
               {kClear, kClear, {255, 0, 0, 102}},
               {clearWhite, clearWhite, {255, 0, 0, 102}}};
  for (const auto& [base, background, shown] : cases) {
    config->BaseColor = rt::Color::From32(base);
    effect->SetBackground(test::MakePlain(1, 1, background));
    board->ResetBoards();
    Stroke({20, 30}, {30, 30});
    EXPECT_EQ(Shown().At(28, 30), shown);
    effect->Clean(nullptr, nullptr, std::span<const rt::Rect>());
    EXPECT_EQ(Shown().At(28, 30), shown);
  }
  effect->Clean(test::MakePlain(1, 1, kGreen), test::MakePlain(1, 1, {0, 0, 0, 51}), {64, 64, 64, 64});
  EXPECT_EQ(Shown().At(90, 90), (rt::Color32{0, 255, 0, 51}));
}

TEST_F(PaintingBoardTest, AntiAliasingSoftensSlantedEdges) {
  board->ResetBoards();
  Stroke({10, 10}, {120, 50});
  auto countMixed = [&](const Picture& picture) { return 128 * 128 - picture.Count(kRed) - picture.Count(kWhite); };
  effect->SetAntiAliasing(true);
  EXPECT_GT(countMixed(Shown()), 100);
  effect->SetAntiAliasing(false);
  EXPECT_EQ(countMixed(Shown()), 0);

  // Over a clear background no edge is darker than the paint, also where the picture is shown larger.
  const auto counter = MakeMaterial("ComputePixelCount");
  const int painted = TextureHelper::GetCount(counter, effect->GetSource(), rt::Color::White(), nullptr, 0, 0.1f);
  effect->SetBackground(test::MakePlain(1, 1, {255, 255, 255, 0}));
  for (bool smooth : {false, true}) {
    effect->SetAntiAliasing(smooth);
    const Picture picture = Shown();
    for (rt::Color32 pixel : picture.pixels) ASSERT_TRUE(pixel.a == 0 || pixel.r > 250);
    EXPECT_GT(picture.Count({255, 0, 0, 0}), 50);
    EXPECT_EQ(std::ranges::any_of(picture.pixels, [](rt::Color32 each) { return each.a % 255 != 0; }), smooth);
    EXPECT_EQ(TextureHelper::GetCount(counter, effect->GetSource(), {1, 1, 1, 0}, nullptr, 0, 0.1f), painted);
  }
}

TEST_F(PaintingBoardTest, TheFirstSubBoardGlowsAroundTheSecond) {
  effect->SetBloomShader(rt::Shader::Find("TinyModule/Painting/Bloom"));
  effect->SetBackground(test::MakePlain(1, 1, kBlack));
  board->ResetBoards({config, config});
  board->GetPainterColor(1, 0)[0] = {0, 0, 1, 1};
  Stroke({20, 64}, {102, 64});
  int reach = 0;
  for (int levels : {0, 3}) {
    effect->SetInterations(levels);
    effect->SetIntensity(1);
    const Picture picture = Shown();
    picture.Show("bloom");
    EXPECT_EQ(picture.At(64, 64).b, 255);
    EXPECT_EQ(picture.At(64, 70).b, 0);
    EXPECT_GT(picture.At(64, 70).r, 20);
    EXPECT_NEAR(picture.At(64, 70).r, picture.At(64, 57).r, 2);
    const int lit = 128 * 128 - picture.Count(kBlack);
    EXPECT_GT(lit, 2 * std::exchange(reach, lit));
  }
  effect->SetBackground(test::MakePlain(1, 1, kClear));
  EXPECT_GT(Shown().At(64, 70).r, 240) << "the glow is not dark over what lies behind the board";
  EXPECT_LT(Shown().At(64, 70).a, 240);
  const rt::Color32 glass{100, 50, 0, 51};
  effect->SetBackground(test::MakePlain(1, 1, glass));
  EXPECT_EQ(Shown().At(64, 120), glass);
  effect->SetBackground(test::MakePlain(1, 1, kBlack));
  board->ClearBoard();
  board->GetPainterColor(0, 0)[0] = {0.2f, 0, 0, 1};
  Stroke({20, 64}, {102, 64});
  EXPECT_EQ(Shown().At(64, 70), kBlack);
}

TEST_F(PaintingBoardTest, MisuseIsAnErrorAndNoHang) {
  EXPECT_THROW(board->StartPainting({}), rt::NullReferenceException);
  EXPECT_THROW(board->Resize(), rt::NullReferenceException);
  board->ClearBoard();
  painter->ForcePaintEnd = true;
  board->ResetBoards();
  board->ResetBoards({});
  for (float x : {1e30f, INFINITY, NAN}) Stroke({}, {x, 0});
  Stroke({-500, -500}, {-400, -500});
  EXPECT_EQ(Shown().Count(kWhite), 128 * 128);
  EXPECT_THROW(board->GetStable(1), rt::IndexOutOfRangeException);
  EXPECT_THROW(board->GetPainterScale(0, -1), rt::IndexOutOfRangeException);
  painter->Brushes.clear();
  board->ResetBoards({config});
  EXPECT_THROW(Stroke({}, {9, 9}), rt::IndexOutOfRangeException);
}

TEST_F(PaintingBoardTest, LoadingAPainterComposesItsBrushes) {
  const Ref<PaintingBrushConfig> brush = painter->Brushes[0];
  brush->SetWidth(16);
  brush->Brushes[0].rect = {};
  brush->Initialize();
  EXPECT_EQ(brush->GetBrush(), brush->Brushes[0].texture) << "one picture needs no place";
  brush->Brushes[0].rect = {0, 0, 8, 8};
  brush->Brushes.push_back({{10, 2, 4, 4}, test::MakePlain(1, 1, kBlue)});
  brush->Dispose();
  EXPECT_THROW(brush->Initialize(), rt::NullReferenceException);
  EXPECT_FALSE(brush->GetIsInitialized());
  brush->Util = MakeMaterial("Painting/Brush");
  painter->StepOffset = 7;
  EXPECT_EQ(rt::Cast<PainterConfig>(painter->Copy())->StepOffset, 7);
  const Picture composed(brush->GetBrush());
  EXPECT_EQ(composed.Around(kWhite), (RectInt{0, 0, 8, 8}));
  EXPECT_EQ(composed.Around(kBlue), (RectInt{10, 2, 4, 4}));
  EXPECT_EQ(composed.Count(kClear), 128 - 64 - 16);

  // What is clear and black in a stretched piece, or beside it, does not darken the stamp's edge.
  const auto piece = test::MakeTexture(12, 12, [](int x, int y) { return x % 11 && y % 11 ? kWhite : kClear; });
  piece->SetFilterMode(rt::FilterMode::Bilinear);
  brush->Brushes = {{{0, 0, 15, 8}, piece}};
  brush->Initialize();
  painter->MinimumAngle = painter->MaximumAngle = 30;
  painter->ForcePaintEnd = true;
  board->ResetBoards();
  Stroke({64, 64}, {64, 64});
  loop.Step();
  for (rt::Color32 pixel : Stable().pixels) ASSERT_NEAR(pixel.r, pixel.a, 2);
  EXPECT_GT(Stable().Count(kRed), 30);
}

TEST_F(PaintingBoardTest, CountsFollowSizeFilterAndMask) {
  using TextureHelper::GetCount;
  const auto counter = MakeMaterial("ComputePixelCount");
  const rt::Color black = rt::Color::Black(), all = rt::Color::White();
  for (auto [width, height] : {std::pair{4, 4}, {2, 7}, {3, 3}, {128, 128}, {301, 75}})
    EXPECT_EQ(GetCount(counter, test::MakePlain(width, height), black, nullptr, 0, 0.5f), width / 2 * (height / 2));
  const auto red = test::MakePlain(40, 20, kRed);
  const auto left = test::MakeTexture(4, 1, [](int x, int) { return x ? kBlack : kGreen; });
  EXPECT_EQ(GetCount(counter, red, black, left, 1, 0.5f), 50);
  EXPECT_EQ(GetCount(counter, red, black, all, left, 1, true, 0.5f), 150);
  EXPECT_EQ(GetCount(counter, red, black, all, left, 1, 0.3f, Vector2{0.9f, 0.5f}), 50);
  EXPECT_EQ(GetCount(counter, red, black, {0, 1, 1, 1}, nullptr, 0, false, 0.5f), 0);
  // A soft rubber leaves more than it shows.
  for (auto [alpha, count] : {std::pair{0, 0}, {20, 0}, {30, 16}})
    EXPECT_EQ(GetCount(counter, test::MakePlain(8, 8, {115, 75, 40, uint8_t(alpha)}), {}, nullptr, 0, 0.1f), count);
  EXPECT_THROW(GetCount(counter, red, black, left, 4, 0.5f), rt::IndexOutOfRangeException);
  EXPECT_THROW(GetCount(counter, left, black, nullptr, 0, 0.5f), rt::InvalidOperationException);
}

TEST_F(PaintingBoardTest, TheBackgroundTakesTheWholeStrokeAndOutlastsAPause) {
  board->ResetBoards();
  Shown();
  Stroke({20, 20}, {100, 20});
  effect->Clean(nullptr, nullptr, std::span<const rt::Rect>());
  const int painted = Shown().Count(kRed);
  EXPECT_GT(painted, 300);
  const Ref<rt::Texture> kept = image->GetTexture();
  for (bool shown : {false, true}) image->GetSceneObject()->SetActive(shown);
  EXPECT_EQ(Shown().Count(kRed), painted);
  Stroke({20, 60}, {100, 60});
  EXPECT_GT(Shown().Count(kRed), painted);
  EXPECT_EQ(Picture(kept).Count(kRed), painted) << "a gallery may show it still";
}

}  // namespace
}  // namespace App::Main::TinyModule::Painting
