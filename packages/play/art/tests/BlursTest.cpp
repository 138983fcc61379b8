/*
 * Draws a white square through camera blurs and judges each picture by the pixels just outside the
 * square's four edges. The fixture supplies a screen, a frame loop, a camera and the square, and
 * compares the captured log with the expected lines when a test ends. Blurs that sit on the camera
 * are added, given a shader and read through Edges(), which runs a frame before it looks.
 * Backdrops are set up while disabled or under an inactive page, because enabling them is what
 * takes their still picture. The later tests therefore change or destroy the scene after that
 * moment and check what the picture kept.
 */
#include "engine/device/Screen.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/graphics/Texture2D.h"
#include "engine/physics/Collider.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "play/art/Blurs.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace KestrumPostProcessing {
namespace {

// A white square over black, half as wide as the picture.
class Blurs : public testing::Test {
 protected:
  Blurs() { rt::Screen::Get() = {.width = 128, .height = 64}; }
  // The log is compared after every test, so a test that leaves expectedLog empty also asserts
  // that nothing was logged. The scene and the screen are global and have to be reset for the next
  // test.
  ~Blurs() override {
    EXPECT_EQ(log.Lines(), expectedLog);
    rt::SceneManager::Reset();
    rt::Screen::Get() = {};
  }
  template <class Effect>
  rt::Ref<Effect> Add() {
    return camera->GetSceneObject()->AddComponent<Effect>();
  }
  // An effect added to an active object would be enabled before its fields are set. Here the
  // object ends up active and the effect disabled, so the test chooses the moment of
  // SetEnabled(true).
  template <class Effect>
  rt::Ref<Effect> AddDisabled(const rt::Ref<rt::SceneObject>& object) {
    object->SetActive(false);
    auto effect = object->AddComponent<Effect>();
    effect->SetEnabled(false);
    object->SetActive(true);
    return effect;
  }
  // Whether the left, right, bottom and top edge of the square are sharp or blurred.
  static std::string Edges(const test::Picture& picture) {
    std::string edges;
    // The samples lie just outside edges at 0.25 and 0.75: in a picture 128 pixels wide, 0.245
    // falls at 31.4 and 0.752 at 96.3, next to a square covering pixels 32 to 95. Red of 0 is a
    // sharp edge, 1 to 239 a blurred one, and 240 or more means the square itself reaches too far.
    for (auto [x, y] : {std::pair{0.245f, 0.5f}, {0.752f, 0.5f}, {0.5f, 0.245f}, {0.5f, 0.752f}})
      edges += picture.ColorAt(x, y).r == 0 ? '|' : picture.ColorAt(x, y).r < 240 ? '~' : '?';
    // A wholly black picture would also read as four sharp edges, so the centre must be white and
    // the corner black before the edges count.
    return picture.At(0.5f, 0.5f) == 'w' && picture.At(0.02f, 0.02f) == 'k' ? edges : "no square";
  }
  std::string Edges(const std::string& name = "") {
    loop.Step();
    return Edges(test::Look(camera, name));
  }
  // Only the first of three texels is set, and point filtering keeps its border hard at one third
  // of the width. The left edge at 0.25 falls under it, while the samples at 0.5 and 0.752 do not.
  static rt::Ref<rt::Texture2D> MaskOfLeftThird() {
    auto mask = rt::New<rt::Texture2D>(rt::Image{3, 1, {{255, 255, 255, 255}, {}, {}}});
    mask->SetFilterMode(rt::FilterMode::Point);
    return mask;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  std::vector<std::string> expectedLog;
  rt::Ref<rt::Camera> camera = test::MakeCamera(1);
  rt::Ref<rt::SceneObject> square = test::Show(rt::MakeQuad(), test::Flat(rt::Color::White()));
};

TEST_F(Blurs, MaskBlurKeepsMaskedPixels) {
  auto blur = Add<MaskBlurEffect>();
  EXPECT_EQ(Edges(), "||||");
  // Without a shader the picture passes unchanged, and the complaint is expected as a single line.
  expectedLog = {"The blur on 'camera' has no shader."};
  blur->BlurShader = rt::Shader::Find(MaskBlurEffect::ShaderName);
  blur->BlurIterations = 3;
  blur->isMask = true;
  EXPECT_EQ(Edges(), "~~~~");
  blur->MaskTex = MaskOfLeftThird();
  EXPECT_EQ(Edges("blur-mask"), "|~~~");
  // This point is 0.05 beyond the edge, about 6 pixels of 128, so the blur has to spread and not
  // merely soften the neighbouring pixel.
  EXPECT_GT(test::Look(camera).ColorAt(0.8f, 0.5f).r, 10);
  EXPECT_GT(test::Look(camera).ColorAt(0.5f, 0.8f).r, 10);
  // The mask texture is still set; with the flag off it must have no effect, so the left edge
  // blurs again.
  blur->isMask = false;
  EXPECT_EQ(Edges(), "~~~~");
  // An extreme value may ruin the picture, but the frame must still be drawn without a log line.
  blur->DownSampleNum = 99;
  EXPECT_EQ(Edges(), "no square");
}

TEST_F(Blurs, SharedValuesSteerEveryLiveBlurOfTheClass) {
  auto layer = Add<MaskBlurEffect_Layer>();
  auto rapid = Add<RapidBlurEffect>();
  // With this one off, the next pictures show the layer blur alone.
  rapid->SetEnabled(false);
  EXPECT_EQ(Edges(), "~~~~");
  // The values belong to the class, not to the component, yet the live component has to follow
  // them: its BlurIterations is expected to be 0 below.
  MaskBlurEffect_Layer::ChangeValue = MaskBlurEffect_Layer::ChangeValue3 = 0;
  EXPECT_EQ(Edges(), "||||");
  rapid->SetEnabled(true);
  EXPECT_EQ(Edges("blur-rapid"), "~~~~");
  // Each class has its own set of values, so zeroing those of the other class leaves this one at
  // 3.
  EXPECT_EQ(RapidBlurEffect::ChangeValue3, 3);
  EXPECT_EQ(layer->BlurIterations, 0);
  // The link works the other way too: a changed field survives the frame and is carried into the
  // class value.
  layer->BlurSpreadSize = 4;
  loop.Step();
  EXPECT_EQ(layer->BlurSpreadSize, 4) << "it may be changed like any field";
  EXPECT_EQ(MaskBlurEffect_Layer::ChangeValue2, 4);
  // The layer blur still has no iterations, so the masked picture is the work of this effect. It
  // takes the mask without any flag being set.
  rapid->MaskTex = MaskOfLeftThird();
  EXPECT_EQ(Edges(), "|~~~");
}

TEST_F(Blurs, RadialBlurSmearsAwayFromItsCentre) {
  auto blur = Add<RadialBlurEffect>();
  EXPECT_EQ(Edges(), "||||");
  expectedLog = {"The blur on 'camera' has no shader."};
  blur->shader = rt::Shader::Find("Kestrum/ScreenEffects/RadialBlur");
  blur->downSampleFactor = 0;
  blur->iteration = 8;
  // The centre lies left of the square at mid height. Between it and the pixel beside the left
  // edge there is only black, so that edge stays sharp, while the way from the other three samples
  // to the centre leads through the square.
  blur->blurCenter = {0.1f, 0.5f};
  EXPECT_EQ(Edges("blur-radial"), "|~~~");
}

TEST_F(Blurs, ConeBlurNeedsItsShader) {
  auto blur = Add<Blur>();
  EXPECT_EQ(Edges(), "||||");
  expectedLog = {"The blur on 'camera' has no shader."};
  // This blur switches itself off when it has no shader, so giving it one later is not enough and
  // it must be enabled again.
  EXPECT_FALSE(blur->GetEnabled());
  blur->blurShader = rt::Shader::Find("Kestrum/ScreenEffects/ConeBlur");
  blur->iterations = 4;
  blur->SetEnabled(true);
  EXPECT_EQ(Edges("blur-cone"), "~~~~");
  EXPECT_GT(test::Look(camera).ColorAt(0.8f, 0.5f).r, 10);
}

TEST_F(Blurs, PicturePassesUnchangedWhenTheDeviceCannotRunTheShader) {
  // The text parses as a shader, but its stages hold no valid code, so the failure comes only when
  // the device compiles it.
  auto broken =
      rt::Shader::Parse("shader \"Test/Broken\"\npass \"Draw\"\nvertex:\nwrong\nfragment:\nwrong\n", "broken");
  EXPECT_EQ(Edges(), "||||");
  Add<RadialBlurEffect>()->shader = Add<MaskBlurEffect>()->BlurShader = broken;
  auto rapid = Add<RapidBlurEffect>();
  auto cone = Add<Blur>();
  cone->blurShader = broken;
  cone->SetEnabled(false);
  loop.Step();
  // The shader is replaced after a frame has run, and switching off and on makes the effect start
  // again with the new one.
  rapid->CurShader = broken;
  rapid->SetEnabled(false), rapid->SetEnabled(true), cone->SetEnabled(true);
  EXPECT_EQ(Edges(), "||||");
  EXPECT_FALSE(cone->GetEnabled());

  auto backdrop = AddDisabled<FrameBlurEffect>(rt::New<rt::SceneObject>("backdrop"));
  backdrop->BlurShader = broken;
  backdrop->BlurCameras = {camera};
  backdrop->SetEnabled(true);
  // A working backdrop turns its source camera off. One that cannot draw must leave it on, or the
  // screen would lose its picture.
  EXPECT_TRUE(camera->GetEnabled());
  EXPECT_EQ(log.Lines().size(), 1u) << "the compiler's error, once";
  // The destructor compares the log with expectedLog, which is empty here, so the line counted
  // above has to be removed.
  log.Clear();
}

TEST_F(Blurs, TextureIsBlurredOnceWhenEnabled) {
  auto blur = rt::New<rt::SceneObject>("blur")->AddComponent<MaterialFrameBlurEffect>();
  expectedLog = {"BlurShader必须设置值"};
  blur->BlurShader = rt::Shader::Find(MaskBlurEffect::ShaderName);
  blur->sourceTex = rt::New<rt::Texture2D>(test::Look(camera));
  blur->isMask = true;
  blur->MaskTex = MaskOfLeftThird();
  // The picture is made on enabling, so the setting is changed while the effect is off. A value of
  // 2 gives half of 128, and 0 must keep the full width.
  for (auto [downSamples, width] : {std::pair{2, 64}, {0, 128}}) {
    blur->SetEnabled(false);
    blur->DownSampleNum = downSamples;
    blur->SetEnabled(true);
    EXPECT_EQ(blur->destRT->GetWidth(), width);
    EXPECT_EQ(Edges(test::Picture(blur->destRT)), "|~~~");
  }
  // A page holds on to destRT, so switching off and on with unchanged settings must keep the same
  // texture object.
  const Target shown = blur->destRT;
  for (const bool isOn : {false, true}) blur->SetEnabled(isOn);
  EXPECT_EQ(blur->destRT, shown) << "a picture on the page would be black";
}

TEST_F(Blurs, BackdropFillsTheTargetCamerasViewWithWhatWasSeenOnce) {
  square->GetTransform()->SetLocalScale({2, 1, 1});
  auto viewer = test::MakeCamera(1);
  // The viewer differs from the source camera in shape, projection, place and angle, and its red
  // background would show wherever the backdrop failed to cover the view.
  viewer->SetTargetTexture(rt::New<rt::RenderTexture>(192, 128));
  viewer->SetIsOrthographic(false);
  viewer->SetFarClipPlane(20);
  viewer->SetBackgroundColor({1, 0, 0, 1});
  viewer->GetTransform()->SetPositionAndRotation({50, 3, 0}, rt::Quaternion::Euler({10, 80, 0}));
  auto material = rt::New<rt::Material>(rt::Shader::Find("Unlit/Texture"));
  auto quad = test::Show(rt::MakeQuad(), material), stand = rt::New<rt::SceneObject>("stand");
  stand->GetTransform()->SetLocalScale({3, 3, 3});
  quad->GetTransform()->SetParent(stand->GetTransform());
  quad->GetTransform()->SetLocalPosition({0, 9, 0});
  auto blur = AddDisabled<FrameBlurEffect>(quad);
  blur->BlurShader = rt::Shader::Find(FrameBlurEffect::ShaderName);
  blur->BlurCameras = {camera};
  blur->FrameBlurMaterial = material;
  blur->TargetCam = viewer;
  const auto own = rt::New<rt::RenderTexture>(8, 8);
  camera->SetTargetTexture(own);
  // Under a parent of zero scale no local size can fill the view, so the quad has to be fitted
  // again once the parent has grown. The step below gives it the frame for that.
  stand->GetTransform()->SetLocalScale({});  // a window that pops up
  blur->SetEnabled(true);
  stand->GetTransform()->SetLocalScale({2, 2, 2});
  loop.Step();
  // The square is gone before the viewer draws, so its blurred edges must come from the stored
  // picture.
  rt::DestroyImmediate(square);

  test::Picture picture = test::Look(viewer, "blur-backdrop");
  EXPECT_EQ(Edges(picture), "~~~~");
  EXPECT_EQ(picture.Count('r'), 0);
  // This is half of the 128-pixel screen; the camera's own 8-pixel target does not set the size
  // and is back in place afterwards.
  EXPECT_EQ(blur->destRT->GetWidth(), 64);
  EXPECT_FALSE(camera->GetEnabled());
  EXPECT_EQ(camera->GetTargetTexture(), own);
  blur->SetEnabled(false);
  EXPECT_TRUE(camera->GetEnabled());
}

TEST_F(Blurs, BackdropDoesNotStandInItsOwnPicture) {
  camera->SetBackgroundColor({0, 0, 1, 1});
  const auto viewer = test::MakeCamera(1);  // It looks the same way.
  const auto material = rt::New<rt::Material>(rt::Shader::Find("Unlit/Texture"));
  const auto blur = AddDisabled<FrameBlurEffect>(test::Show(rt::MakeQuad(), material, {0.6f, 0.6f, 0}));
  blur->BlurShader = rt::Shader::Find(FrameBlurEffect::ShaderName);
  blur->BlurCameras = {camera};
  blur->FrameBlurMaterial = material;
  blur->TargetCam = viewer;
  // In the second round the backdrop already carries a picture and a place from the first, and
  // neither may show up in the new one.
  for (int time : {1, 2}) {
    blur->SetEnabled(true);
    const test::Picture picture = test::Look(viewer);
    EXPECT_TRUE(picture.At(0.9f, 0.9f) == 'b' && picture.At(0.5f, 0.5f) == 'w') << "time " << time;
    blur->SetEnabled(false);
  }
}

TEST_F(Blurs, WhatStandsBeforeABackdropIsTouchedUntilTheRoomIsBack) {
  // Bit n of a mask stands for layer n: 1 lets this camera see layer 0, the room, and 2 lets the
  // viewer see layer 1, the gift.
  camera->SetCullingMask(1);
  camera->GetSceneObject()->AddComponent<rt::PhysicsRaycaster>();
  const auto viewer = test::MakeCamera(1);
  viewer->SetCullingMask(2);
  const auto gift = test::Show(rt::MakeQuad(), test::Flat({1, 0, 0, 1}), {0, 0, -1});
  gift->SetName("gift");
  gift->SetLayer(1);
  square->SetName("room");
  for (const auto& object : {gift, square}) object->AddComponent<rt::BoxCollider>();
  const auto blur = AddDisabled<FrameBlurEffect>(test::Show(rt::MakeQuad(), test::Flat({1, 1, 1, 1})));
  blur->BlurShader = rt::Shader::Find(FrameBlurEffect::ShaderName);
  blur->BlurCameras = {camera};
  blur->FrameBlurMaterial = test::Flat({1, 1, 1, 1});
  blur->TargetCam = viewer;
  const auto pointer = rt::New<rt::PointerEventData>(nullptr);
  pointer->position = {64, 32};
  // Each round touches first and toggles afterwards, so the backdrop is off, on, off, on. The
  // pointer is at the middle of the 128 by 64 screen, where both colliders lie, and exactly one
  // may answer.
  for (const char* expected : {"room", "gift", "room", "gift"}) {
    loop.Step();
    std::vector<rt::RaycastResult> touched;
    for (rt::BaseRaycaster* raycaster : rt::BaseRaycaster::GetActive()) raycaster->Raycast(pointer, touched);
    ASSERT_EQ(touched.size(), 1u);
    EXPECT_EQ(touched[0].object->GetName(), expected);
    blur->SetEnabled(!blur->GetEnabled());
  }
}

TEST_F(Blurs, BackdropShowsWhatAppearsTogetherWithIt) {
  const auto page = rt::New<rt::SceneObject>("page");
  page->SetActive(false);
  const auto material = rt::New<rt::Material>(rt::Shader::Find("Unlit/Texture"));
  const auto quad = test::Show(rt::MakeQuad(), material);
  // The backdrop becomes the page's first child, ahead of the square and the canvas, so its
  // picture must not be taken before those have become active too.
  for (const auto& object : {quad, square}) object->GetTransform()->SetParent(page->GetTransform());
  const auto blur = quad->AddComponent<FrameBlurEffect>();
  blur->BlurShader = rt::Shader::Find(FrameBlurEffect::ShaderName);
  blur->BlurCameras = {camera};
  blur->FrameBlurMaterial = material;
  blur->TargetCam = test::MakeCamera(1);
  const auto canvas = rt::New<rt::SceneObject>("canvas")->AddComponent<rt::Canvas>();
  canvas->SetMode(rt::CanvasMode::Camera);
  canvas->SetWorldCamera(camera);
  canvas->SetPlaneDistance(1);
  canvas->GetTransform()->SetParent(page->GetTransform());
  const auto button = rt::New<rt::SceneObject>("button")->AddComponent<rt::UIImage>();
  button->SetColor({1, 0, 0, 1});
  button->GetTransform()->SetParent(canvas->GetTransform(), false);
  // A band 20 high covers the centre, which must be red, and leaves white of the square above and
  // below it.
  button->GetRectTransform()->SetSizeDelta({128, 20});
  page->SetActive(true);
  // No frame has run since the page was activated, so the picture must have been taken within
  // SetActive to contain the square.
  rt::DestroyImmediate(square);
  const test::Picture picture = test::Look(blur->TargetCam);
  EXPECT_EQ(picture.At(0.5f, 0.5f), 'r');
  EXPECT_GT(picture.Count('w'), 0);
}

}  // namespace
}  // namespace KestrumPostProcessing
