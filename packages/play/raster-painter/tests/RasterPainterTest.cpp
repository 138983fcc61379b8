/*
 * Runs HWRasterPainter on the graphics device and judges it by the pixels it leaves behind. A test
 * builds a painter with Make, initialises it at once or over several frames of the test loop,
 * projects a brush into a named texture with Draw or the Stamp helper, and reads that texture or a
 * camera's view back as a picture. Log lines are collected meanwhile and compared when the fixture
 * is torn down, so a test that provokes messages has to announce them in expectedLog or clear
 * them.
 */
#include "engine/assets/Resources.h"
#include "engine/device/InputFeed.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/math/Half.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "play/raster-painter/HWRasterPainter.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::RasterPainter {
namespace {

using States = HWRasterPainter::States;

class RasterPainting : public testing::Test {
 protected:
  // The members are still alive here, so the log can be read before the scene is emptied. What
  // Reset itself might log is no longer compared.
  ~RasterPainting() override {
    EXPECT_EQ(log.Lines(), expectedLog);
    rt::SceneManager::Reset();
  }
  // A painter with a blue target "skin" and a round red brush "dot".
  rt::Ref<HWRasterPainter> Make(const rt::Ref<rt::Mesh>& mesh, int size, rt::Vector3 place = {}) {
    auto material = rt::New<rt::Material>(rt::Shader::Find("Unlit/Texture"));
    auto painter = test::Show(mesh, material, place)->AddComponent<HWRasterPainter>();
    painter->SetCore(rt::Resources::Load<rt::ComputeShader>("RasterPainter/Core"));
    painter->m_Mesh = mesh;
    painter->SetWidth(size);
    painter->SetHeight(size);
    painter->Alloc("skin", size, size, true);
    painter->ClearRenderTarget("skin", {0, 0, 1, 1});
    material->SetMainTexture(painter->Peek("skin"));
    rt::Image dot{32, 32};
    // Red is the same in all pixels and only alpha gives the shape. Pixel (15, 15) lies 0.7 from
    // the centre at 15.5 and is opaque; the corner (0, 0) lies 21.9 away and is clear.
    for (int i = 0; i < 32 * 32; ++i)
      dot.pixels.push_back({255, 0, 0, uint8_t(std::hypot(i % 32 - 15.5, i / 32 - 15.5) < 15 ? 255 : 0)});
    painter->Alloc("dot", 32, 32, false);
    painter->Write(rt::New<rt::Texture2D>(dot), "dot");
    return painter;
  }
  // Projects the dot along +z from one unit in front of the origin. With x = 0.1 its centre falls
  // on (0.6, 0.5) of a unit quad's texture, which is where the blending test samples. The picture
  // shows the whole target, with whatever earlier stamps left on it.
  static test::Picture Stamp(const rt::Ref<HWRasterPainter>& painter, bool isWipe = false, float x = 0.1f) {
    painter->Draw("dot", "skin", isWipe, {x, 0, -1}, {0, 0, 1}, 0.7f, 2, {0, 1, 0}, true);
    return test::Picture(painter->Peek("skin"));
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  std::vector<std::string> expectedLog;
};

// The ray runs 4 units and so passes right through the sphere. Without depth the far side is
// painted as well, with depth only what the projector sees.
TEST_F(RasterPainting, BrushLandsWhereTheProjectorPointsAndWithDepthNotOnTheFarSide) {
  auto painter = Make(rt::MakeSphere(16), 128, {0.2f, 0, 0});
  painter->GetTransform()->SetLocalScale({1.5f, 1.5f, 1.5f});
  painter->GetTransform()->SetEulerAngles({20, 50, 0});
  painter->Initialize();
  EXPECT_TRUE(painter->IsSupported());
  auto front = test::MakeCamera(1), back = test::MakeCamera(1);
  // Looks back along -z, at the side that the projector does not face.
  back->GetTransform()->SetPositionAndRotation({0, 0, 5}, rt::Quaternion::Euler({0, 180, 0}));
  for (bool orthographic : {true, false}) {
    for (bool useDepth : {false, true}) {
      const std::string name = fmt::format("raster-{}-{}", orthographic ? "box" : "cone", useDepth ? "depth" : "fast");
      SCOPED_TRACE(name);
      painter->SetUseDepth(useDepth);
      // All four variants share one skin, so the stamp of the one before has to go first.
      painter->ClearRenderTarget("skin", {0, 0, 1, 1});
      painter->Draw("dot", "skin", false, {0.3f, 0.2f, -1.7f}, {0, 0, 1}, 0.4f, 4, {0, 1, 0}, orthographic);
      test::Picture picture = test::Look(front, name);
      // The brush aims at world (0.3, 0.2). In a view that reaches from -1 to 1 this is (1.3 / 2,
      // 1.2 / 2) = (0.65, 0.6). The next sample is its mirror image in height and would turn red
      // if the picture were upside down.
      EXPECT_EQ(picture.At(0.65f, 0.6f), 'r');
      EXPECT_EQ(picture.At(0.65f, 0.4f), 'b');
      // Pi times 12 squared is 452. Box and cone have to give the same size at this distance.
      EXPECT_NEAR(picture.Count('r'), 452, 50) << "a disc of 12 pixels' radius";
      // Compares two booleans: the back must be free of red with depth and must have some without
      // it.
      EXPECT_EQ(test::Look(back).Count('r') == 0, useDepth);
    }
  }
}

TEST_F(RasterPainting, FingerPaintsAStretchedOrMirroredObject) {
  auto camera = test::MakeCamera(1);
  // The second scale has a negative x and so turns the quad's winding round.
  for (rt::Vector3 scale : {rt::Vector3{3, 1.2f, 0.2f}, {-2, 1.5f, 4}}) {
    auto painter = Make(rt::MakeQuad(), 96);
    painter->GetTransform()->SetLocalScale(scale);
    painter->GetTransform()->SetEulerAngles({0, 30, 20});
    painter->SetUseDepth(true);
    painter->Initialize();
    rt::InputFeed::TouchDown(0, {40, 70});
    // Each round draws at the finger's present place and moves it afterwards. That makes eight
    // stamps at x = 40, 44 and so on to 68; the last move to 72 is not drawn.
    for (float x = 44; x < 76; x += 4) {
      loop.Step();
      const rt::Vector2 finger = rt::Input::GetTouch(0).position;
      const rt::Ray ray = camera->ScreenPointToRay({finger.x, finger.y, 0});
      painter->Draw("dot", "skin", false, ray.origin, ray.direction, 0.15f, 10, {0, 1, 0}, true);
      rt::InputFeed::TouchMove(0, {x, 70});
    }
    // The touch would otherwise still be held when the next scale begins.
    rt::InputFeed::Reset();
    const test::Picture p = test::Look(camera, "raster-stroke");
    // The first two samples lie on the stroke, the third beyond its end and the fourth below it.
    EXPECT_EQ((std::string{p.At(0.35f, 0.55f), p.At(0.5f, 0.55f), p.At(0.62f, 0.55f), p.At(0.42f, 0.47f)}), "rrbb");
    // The quad has to leave the camera's view before the next one is shown.
    rt::DestroyImmediate(painter->GetSceneObject());
  }
}

TEST_F(RasterPainting, ABrushKeepsItsShapeOnEveryTarget) {
  // The sizes follow one rule: the brush keeps its proportions and fits into a box that is 0.5
  // high and 0.5 times the target's width / height wide. A 128 x 64 target gives a box of 1.0 x
  // 0.5, which a 20 x 10 brush fills. A 64 x 128 target gives 0.25 x 0.5, so a square brush
  // shrinks to 0.25.
  for (auto [target, brush, width, height] : {std::tuple{std::pair{64, 64}, std::pair{20, 10}, 0.5f, 0.25f},
                                              {{64, 64}, {10, 20}, 0.25f, 0.5f},
                                              {{128, 64}, {10, 10}, 0.5f, 0.5f},
                                              {{128, 64}, {20, 10}, 1.0f, 0.5f},
                                              {{64, 128}, {10, 10}, 0.25f, 0.25f}}) {
    auto painter = Make(rt::MakeQuad(), 64);
    // Draw refuses a target whose size differs from the painter's, so both are changed together,
    // and before Initialize.
    painter->SetWidth(target.first);
    painter->SetHeight(target.second);
    painter->Initialize();
    painter->Alloc("wide skin", target.first, target.second, true);
    painter->ClearRenderTarget("wide skin", {0, 0, 1, 1});
    painter->Alloc("red", brush.first, brush.second, false);
    painter->ClearRenderTarget("red", {1, 0, 0, 1});
    painter->Draw("red", "wide skin", false, {0, 0, -1}, {0, 0, 1}, 0.5f, 2, {0, 1, 0}, true);
    const test::Picture seen(painter->Peek("wide skin"));
    EXPECT_NEAR(seen.Count('r') / float(seen.width * seen.height), width * height, 0.03f) << width << " " << height;
    // A point just inside the brush's corner: for a width of 0.5 it is 0.725, with the edge at
    // 0.75. The area alone would not notice width and height being swapped.
    EXPECT_EQ(seen.At(0.5f + width * 0.45f, 0.5f + height * 0.45f), 'r') << width << " " << height;
  }
}

TEST_F(RasterPainting, IsNotSupportedWhenOneKernelDoesNotCompile) {
  auto painter = Make(rt::MakeQuad(), 8);
  std::string text = "compute \"Broken\"\n";
  // Only the last of the twelve kernels has a bad body, so a check that looks at the first ones
  // alone would not find it.
  for (int i = 0; i < 12; ++i)
    text += fmt::format("kernel K{} 1 1 1\nvoid main() {{ {} }}\n", i, i == 11 ? "wrong" : "");
  painter->SetCore(rt::ComputeShader::Parse(text, "broken.compute"));
  EXPECT_FALSE(painter->IsSupported());
  // Only the number of messages is checked. The log is then cleared because the fixture expects it
  // to be empty.
  EXPECT_EQ(log.Lines().size(), 1u);
  log.Clear();
}

TEST_F(RasterPainting, SaveKernelWritesWhatLoadReads) {
  const auto core = rt::Resources::Load<rt::ComputeShader>("RasterPainter/Core");
  // Six positions of three floats, one for each texel of the 3 x 2 map. The second is NaN and has
  // to come through as well.
  const std::vector<float> positions{1, 2, 3, NAN, NAN, NAN, 0, 0, 0, -4, 0.5f, 6, 7, 8, 9, 10, 11, 12};
  auto makeBuffer = [] { return rt::New<rt::GraphicsBuffer>(rt::GraphicsBuffer::Target::Structured, 18, 4); };
  const auto in = makeBuffer(), out = makeBuffer();
  in->SetData(positions);
  // Full floats keep the values exact, and kernel 0 needs random write to store into the map.
  const rt::TextureValue map{
      rt::New<rt::RenderTexture>(rt::RenderTextureDescriptor{.width = 3,
                                                             .height = 2,
                                                             .color = rt::TextureFormat::RGBA32F,
                                                             .randomWrite = true,
                                                             .filterMode = rt::FilterMode::Point})};
  auto commands = rt::New<rt::CommandBuffer>();
  // Holds the map's width and height, 3 and 2. It is set once and serves both kernels.
  commands->SetComputeParam(core, "_Params", rt::Vector4{3, 2, 0, 0});
  commands->SetComputeParam(core, 0, "_Positions", in);
  commands->SetComputeParam(core, 0, "_RWPositionBuffer", map);
  commands->DispatchCompute(core, 0, 1, 1);
  commands->SetComputeParam(core, 1, "_PositionBuffer", map);
  commands->SetComputeParam(core, 1, "_RWPositions", out);
  commands->DispatchCompute(core, 1, 1, 1);
  // Both dispatches are in one list, so kernel 1 reads what kernel 0 has just written.
  rt::GraphicsDevice::Get().Execute(*commands);
  const std::vector<uint8_t> saved = rt::GraphicsDevice::Get().ReadBuffer(*out);
  // This has to stop the test, since memcmp would read past the end of positions if more bytes
  // came back.
  ASSERT_EQ(saved.size(), positions.size() * sizeof(float));
  // Bytes are compared because NaN is not equal to itself.
  EXPECT_EQ(std::memcmp(saved.data(), positions.data(), saved.size()), 0);
}

TEST_F(RasterPainting, BlendsWipesAndKeepsToItsReach) {
  auto painter = Make(rt::MakeQuad(), 32);
  painter->Initialize();
  // The quad is 1 away and the reach is 0.9, so this leaves no mark. The stamp after it has the
  // reach but passes beside the quad at x = 3.
  painter->Draw("dot", "skin", false, {0, 0, -1}, {0, 0, 1}, 1, 0.9f, {0, 1, 0}, true);
  EXPECT_EQ(Stamp(painter, false, 3).Count('b'), 32 * 32);
  painter->SetSingleChannel(true);
  // With a single channel, red is added and the blue below it stays. Wiping takes only the red
  // away again.
  EXPECT_EQ(Stamp(painter).ColorAt(0.6f, 0.5f), (rt::Color32{255, 0, 255, 255}));
  EXPECT_EQ(Stamp(painter, true).ColorAt(0.6f, 0.5f), (rt::Color32{0, 0, 255, 255}));
  painter->SetSingleChannel(false);
  painter->SetBaseColor({1, 1, 1, 0.2f});
  // An alpha of 0.2 mixes a fifth of the brush in: red 0.2 x 255 = 51, blue 0.8 x 255 = 204.
  // Wiping goes a fifth of the way back: red 51 x 0.8 = 41, blue 204 + 0.2 x 51 = 214.
  EXPECT_EQ(Stamp(painter).ColorAt(0.6f, 0.5f), (rt::Color32{51, 0, 204, 255}));
  EXPECT_EQ(Stamp(painter, true).ColorAt(0.6f, 0.5f), (rt::Color32{41, 0, 214, 255}));
  painter->ClearRenderTarget("skin", {1, 1, 1, 0});
  Stamp(painter);
  // The stamp leaves an alpha of 51 on the clear skin, and the wipe takes a fifth of that: 51 x
  // 0.8 = 41. The colour stays red.
  EXPECT_EQ(Stamp(painter, true).ColorAt(0.6f, 0.5f), (rt::Color32{255, 0, 0, 41})) << "on a clear skin it fades";
  painter->ClearRenderTarget("skin", {0, 0, 1, 1});
  const auto material = painter->GetComponent<rt::Renderer>()->GetSharedMaterial();
  // From here on the same wipe depends on how the material shows the skin. As an opaque main
  // texture, or when not shown at all, it keeps its alpha; as another texture or in the
  // transparent queue it loses a fifth, 255 to 204.
  material->SetMainTexture(nullptr);
  EXPECT_EQ(Stamp(painter, true).ColorAt(0.6f, 0.5f).a, 255) << "the ball shows a copy";
  material->SetTexture("_Mud", painter->Peek("skin"));
  EXPECT_EQ(Stamp(painter, true).ColorAt(0.6f, 0.5f).a, 204) << "what is below the mud comes out";
  // The last wipe left an alpha of 204, and another on top of it would give 163.
  painter->ClearRenderTarget("skin", {0, 0, 1, 1});
  material->SetMainTexture(painter->Peek("skin"));
  material->SetRenderQueue(rt::RenderQueue::Transparent);
  EXPECT_EQ(Stamp(painter, true).ColorAt(0.6f, 0.5f), (rt::Color32{0, 0, 255, 204})) << "a scratch card's cover";
}

TEST_F(RasterPainting, SlicedAndBakedMapsPaintAsTheWholeOne) {
  auto whole = Make(rt::MakeQuad(), 20);
  whole->Initialize();
  const test::Picture expected = Stamp(whole);
  // Guards against comparing two pictures that are both empty.
  ASSERT_GT(expected.Count('r'), 100);

  // Pairs a slicing level with the number of frames that it takes: one frame less must leave the
  // painter still initialising.
  for (auto [level, frames] : {std::pair{0, 1}, {3, 9}, {20, 64}}) {
    // The neighbour has another mesh and size and is initialised in the same frames, so work that
    // got mixed up between the two would show in the picture.
    auto sliced = Make(rt::MakeQuad(), 20), neighbour = Make(rt::MakeCube(), 24);
    int calls = 0;
    sliced->Initialize(level, [&] { ++calls; });
    neighbour->Initialize(level, nullptr);
    // A painter that is still initialising does not paint, so this stamp leaves the skin blue for
    // the comparison below.
    EXPECT_EQ(Stamp(sliced).Count('r'), 0);
    for (int i = 1; i < frames; ++i) loop.Step();
    EXPECT_EQ(sliced->GetState(), States::INITIALIZING);
    loop.Step();
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(Stamp(sliced).pixels, expected.pixels);
  }

  for (bool isLow : {true, false}) {
    rt::Bytes bytes;
    // Appends the value's raw bytes, so its type decides how long the data gets.
    auto append = [&](auto value) { bytes.insert(bytes.end(), (uint8_t*)&value, (uint8_t*)(&value + 1)); };
    // Writes the position of each texel's centre on a unit quad: column 0 gives -9.5 / 20 =
    // -0.475, column 19 gives 0.475. Texel 212 is column 12 of row 10, at (0.125, 0.025) and thus
    // under the dot. Its NaN takes it out, which costs exactly one red pixel.
    for (int i = 0; i < 400; ++i) {
      for (float value : {i == 212 ? NAN : (i % 20 - 9.5f) / 20, (i / 20 - 9.5f) / 20, 0.0f})
        isLow ? append(rt::FloatToHalf(value)) : append(value);
    }
    // The mesh is a cube, yet the quad's picture is expected: the baked positions count, not the
    // mesh.
    auto baked = Make(rt::MakeCube(), 20);
    baked->m_Asset = rt::New<rt::TextAsset>(bytes);
    // The precision is still at its default here, and only the half floats have the length that
    // goes with it.
    EXPECT_EQ(baked->IsBaked(), isLow);
    baked->m_LowPrecision = isLow;
    baked->Initialize();
    EXPECT_EQ(Stamp(baked).Count('r'), expected.Count('r') - 1);
  }
}

TEST_F(RasterPainting, DisposeEndsAnInitialisationAndFreesEverything) {
  auto painter = Make(rt::MakeQuad(), 16);
  rt::Routine steps = painter->InitializeAsync(2, [] { ADD_FAILURE(); });
  // One step begins the work without ending it. The size is locked from here until Dispose, and
  // the callback must not run at all.
  steps.MoveNext();
  EXPECT_THROW(painter->SetWidth(8), rt::InvalidOperationException);
  painter->Dispose();
  EXPECT_FALSE(steps.MoveNext());
  EXPECT_FALSE(painter->Peek("skin"));
  painter->SetWidth(8);

  // Initialize refuses this channel for the quad and has to leave the state as it was.
  painter->m_Channel = 1;
  EXPECT_THROW(painter->Initialize(), rt::InvalidOperationException);
  EXPECT_EQ(painter->GetState(), States::NONE);

  painter->m_Channel = 0;
  painter->Initialize(2, nullptr);
  // Changed after the start, so it spoils the second call but not the run that is already under
  // way.
  painter->m_Channel = 1;
  EXPECT_THROW(painter->Initialize(2, nullptr), rt::InvalidOperationException);
  for (int frame = 0; frame < 4; ++frame) loop.Step();
  EXPECT_EQ(painter->GetState(), States::COMMON) << "a refused initialisation leaves the running one alone";

  // One that is never shown has no frames to end in.
  const auto cupboard = rt::New<rt::SceneObject>("cupboard");
  cupboard->SetActive(false);
  // The copy takes this value over and would otherwise be refused.
  painter->m_Channel = 0;
  const auto held = std::make_shared<int>();
  rt::Copy(painter, cupboard->GetTransform())->Initialize(2, [held] {});
  cupboard->DestroyImmediate();
  // The callback held a second reference, and destroying the copy has to let go of it.
  EXPECT_EQ(held.use_count(), 1);
}

TEST_F(RasterPainting, WhatWasPaintedOutlastsItsPainterOnACopy) {
  const auto painter = Make(rt::MakeQuad(), 64);
  painter->Initialize();
  const test::Picture painted = Stamp(painter);
  const auto copy = rt::Copy(painter->GetSceneObject());
  painter->GetSceneObject()->DestroyImmediate();
  // Asks for a skin of the same size, which would come out plain blue if it got the copy's
  // texture.
  const auto other = Make(rt::MakeQuad(), 64);
  const auto shown = copy->GetComponent<rt::Renderer>()->GetMaterial()->GetMainTexture();
  EXPECT_TRUE(test::Picture(shown).pixels == painted.pixels);
}

TEST_F(RasterPainting, NamedTexturesGoInAndOutAndWrongOnesAreRefused) {
  HWRasterPainter::OpenProfiler();
  auto painter = Make(rt::MakeQuad(), 32);
  painter->Initialize();
  const test::Picture stamped = Stamp(painter);
  auto inMemory = rt::New<rt::Texture2D>(32, 32);
  auto onDevice = rt::New<rt::RenderTexture>(32, 32);
  painter->Read("skin", inMemory);
  painter->Read("skin", onDevice);
  for (bool randomWrite : {false, true}) {
    // In the first round there is no such texture yet; freeing an unknown name is silent.
    painter->Free("copy");
    painter->Alloc("copy", 32, 32, randomWrite);
    // The name is taken, so this changes nothing: the 32 x 32 writes below still fit.
    painter->Alloc("copy", 8, 8, randomWrite);
    painter->Write(inMemory, "copy");
    EXPECT_EQ(test::Picture(painter->Peek("copy")).pixels, stamped.pixels);
    // Between the two writes the old picture has to go, or the second would pass without doing
    // anything.
    painter->ClearRenderTarget("copy", {0, 1, 0, 1});
    EXPECT_EQ(test::Picture(painter->Peek("copy")).Count('g'), 32 * 32);
    painter->Write(onDevice, "copy");
    EXPECT_EQ(test::Picture(painter->Peek("copy")).pixels, stamped.pixels);
  }

  // Each of these calls is refused with one message: two for sizes that differ, one for an unknown
  // brush and one for a target that does not have the painter's size. The list below keeps their
  // order.
  painter->Write(rt::Texture2D::White(), "skin");
  painter->Read("skin", rt::New<rt::Texture2D>(8, 8));
  painter->Alloc("small", 8, 8, true);
  painter->Draw("none", "skin", false, {}, {0, 0, 1}, 1, 1, {0, 1, 0}, true);
  painter->Draw("dot", "small", false, {}, {0, 0, 1}, 1, 1, {0, 1, 0}, true);
  expectedLog = {"HWRasterPainter::Write(Texture2D, string) : 写入失败，读取失败，因为尺寸不一致。",
                 "HWRasterPainter::Read(string,Texture2D) : 读取失败，因为尺寸不一致。",
                 "HWRasterPainter : 无效的笔刷。", "HWRasterPainter : 无效的渲染目标。"};
}

}  // namespace
}  // namespace Kestrum::RasterPainter
