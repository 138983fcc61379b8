#pragma once
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {

// A screen of 256 x 256 pixels with an overlay canvas; a test leaves no error in the log.
class UIFixture : public testing::Test {
 protected:
  UIFixture() {
    SceneManager::Reset();
    InputFeed::Reset();
    Screen::Get().width = Screen::Get().height = 256;
    canvas = New<SceneObject>("canvas")->AddComponent<Canvas>();
  }
  ~UIFixture() override {
    canvas = nullptr;
    SceneManager::Reset();
    RenderLoop::Reset();
    InputFeed::Reset();
    Application::Reset();
    Screen::Get() = Screen();
    EXPECT_EQ(log.Lines(LogType::Error), std::vector<std::string>());
    EXPECT_EQ(log.Lines(LogType::Exception), std::vector<std::string>());
  }

  // A new object with that component, whose rectangle is given from the lower left corner of the canvas.
  template <class T>
  Ref<T> Add(const char* name, Rect area, Ref<Transform> parent = nullptr) {
    auto object = New<SceneObject>(name);
    object->GetTransform()->SetParent(parent ? parent : canvas->GetTransform(), false);
    Ref<T> component = object->AddComponent<T>();
    RectTransform& rect = RectTransform::Of(*object);
    rect.SetAnchors({}, {});
    rect.SetPivot({});
    rect.SetAnchoredPosition(area.Min());
    rect.SetSizeDelta(area.Size());
    return component;
  }
  Ref<UIImage> AddImage(const char* name, Rect area, Color color = Color::White(), Ref<Transform> parent = nullptr) {
    Ref<UIImage> image = Add<UIImage>(name, area, parent);
    image->SetColor(color);
    return image;
  }
  Image DrawFrame() {
    GraphicsDevice::Get();
    loop.Step();
    return GraphicsDevice::Get().ReadPixels(TargetId::CameraTarget());
  }
  static Color32 PixelOf(const Image& image, int x, int y) { return image.pixels[size_t(y) * image.width + x]; }
  int CountDraws() {
    Canvas::ForceUpdateCanvases();
    std::vector<RendererDraw> draws;
    for (auto& each : Canvas::GetDrawn()) each->CollectDraws(draws);
    return int(draws.size());
  }

  LogCapture log;
  TestLoop loop;
  Ref<Canvas> canvas;
};

}  // namespace rt
