#include "games-2d/screens/ScreenAdapters.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Enum.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/render/Camera.h"
#include "engine/scene/content/Authored.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasScaler.h"
#include "foundation/ksjson/KSJson.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/screens/SafeArea.h"
#include "services-2d/app-data/Info.h"

namespace Kestrum::Modules::ScreenAdapter {

RT_CLASS(BaseScreenAdapter, RT_BASES(rt::Behaviour));

using App::EGameType;
using App::Info;
using EventListener::CustomEventListener;

static constexpr const char* kFoldScreenChange = "FOLD_SCREEN_CHANGE";
static constexpr rt::Vector2 kDesign{1068, 600};

void BaseScreenAdapter::OnCreated() {
  OnAwake();
  CheckScreen();
}

void BaseScreenAdapter::OnEnabled() {
  CustomEventListener::AddEventListener(kFoldScreenChange, {rt::WeakRef(this), &BaseScreenAdapter::OnFoldScreenChange},
                                        false);
  // The phone may have been folded while this was hidden.
  if (_fitted != Info::GetScreenSize()) CheckScreen();
}

void BaseScreenAdapter::OnDisabled() {
  CustomEventListener::RemoveEventListener(kFoldScreenChange,
                                           {rt::WeakRef(this), &BaseScreenAdapter::OnFoldScreenChange}, false);
}

void BaseScreenAdapter::CheckScreen() {
  _fitted = Info::GetScreenSize();
  CheckScale(_fitted.x, _fitted.y);
}

void BaseScreenAdapter::PreCheckScreen(int width, int height) {
  Info::SetScreenSize({float(width), float(height)});
  CheckScreen();
}

// Returns 0 for what is no size of a screen.
static int ToPixels(float value) { return value > 0 && value < 1e6f ? int(std::nearbyint(value)) : 0; }

void BaseScreenAdapter::OnFoldScreenChange(const CustomEventListener::EventData& dataJson) {
  const auto json = Brio::KSJson::DeserializeSafeMode(dataJson.value_or(""));
  const auto size = json ? json->To<rt::Vector2>() : rt::Vector2();
  PreCheckScreen(ToPixels(size.x), ToPixels(size.y));
}

// Widens the camera on its object where the screen is narrower than the design, so that all of its width is in view.
class CameraScreenAdapter : public BaseScreenAdapter, public rt::ISaveCallbacks {
  RT_OBJECT(CameraScreenAdapter)
  // Where the design's size comes from while devScreen is not set; the topmost canvas when it is empty.
  rt::Ref<rt::SceneObject> canvas;
  rt::Vector2 devScreen;
  // The edge that keeps its place when the view grows: (0, -1) is the lower one, (0, 0) the middle.
  rt::Vector2 pivot{0, -1};
  rt::Vector2 anchor{0, -1};  // what older content has in place of the pivot; x = -2 for none
  bool isPivot = false;       // the pivot counts, not the anchor
  float defaultSize = 0;      // the camera's size for the design; its own unless it is above 0

  void FixAnchor() {
    if (isPivot || anchor.x == -2) return;
    pivot = anchor;
    isPivot = true;
  }

  void BeforeSave() override {}
  void AfterLoad() override { FixAnchor(); }

 private:
  void OnAwake() override {
    _camera = GetComponent<rt::Camera>();
    if (defaultSize <= 0 && _camera) defaultSize = _camera->GetOrthographicSize();
  }

  void CheckScale(float width, float height) override {
    if (!_camera) return;
    FindDesign();
    const float aspect = width / height, design = devScreen.x / devScreen.y;
    const float size = aspect < design ? defaultSize * design / aspect : defaultSize;
    AnchorCenter(size, defaultSize);
    rt::Log("new orthographicSize = " + rt::ToText(size, ""));
    _camera->SetOrthographicSize(size);
  }

  void FindDesign() {
    if (devScreen.x != 0) return;
    if (!canvas) {
      if (const auto root = Framework::Utilities::GameUtility::GetRootCanvas()) canvas = root->GetSceneObject();
    }
    const auto scaler = canvas ? canvas->GetComponent<rt::CanvasScaler>() : nullptr;
    if (!scaler)
      rt::LogWarning(std::string("CameraScreenAdapter: ") + (canvas ? "canvasScaler" : "canvas") + " 为空-" + GetName(),
                     this);
    devScreen = scaler ? scaler->GetReferenceResolution() : kDesign;
  }

  void AnchorCenter(float newSize, float oldSize) {
    auto round = [](float value) { return std::nearbyint(100 * value) / 100; };
    const rt::Vector2 screen = Info::GetScreenSize();
    const float dx = round(screen.x / screen.y * newSize - devScreen.x / devScreen.y * oldSize);
    const float dy = round(newSize - oldSize);
    const auto& transform = _camera->GetTransform();
    if (!basePosition) basePosition = transform->GetPosition();
    transform->SetPosition(*basePosition - rt::Vector3{dx * pivot.x, dy * pivot.y, 0});
  }

  rt::Ref<rt::Camera> _camera;
  std::optional<rt::Vector3> basePosition;  // where the camera was at first
};
RT_CLASS(CameraScreenAdapter, RT_BASES(BaseScreenAdapter, rt::ISaveCallbacks), RT_FIELD(canvas), RT_FIELD(devScreen),
         RT_FIELD(pivot), RT_FIELD(anchor), RT_FIELD(isPivot), RT_FIELD(defaultSize));

enum class ScreenAdapterType : int32_t { Adapter16x9, Adapter4x3 };
RT_ENUM(ScreenAdapterType, Adapter16x9, Adapter4x3)

// Has the canvas scaler on its object match the width on screens that are higher than the design, and else the height.
class CanvasScreenAdapter : public BaseScreenAdapter {
  RT_OBJECT(CanvasScreenAdapter)
  ScreenAdapter::ScreenAdapterType ScreenAdapterType = ScreenAdapter::ScreenAdapterType::Adapter16x9;

 private:
  void OnAwake() override {
    const bool isWide = ScreenAdapterType == ScreenAdapter::ScreenAdapterType::Adapter16x9;
    _scale = !isWide ? 0.8f : Info::GetGameType() == EGameType::Vyr ? 0.56f : 0.57f;
    _currentScale = 0;
    _canvasScaler = GetComponent<rt::CanvasScaler>();
  }

  void CheckScale(float width, float height) override {
    const float ratio = height / width;
    if (!_canvasScaler || ratio == _currentScale) return;
    _canvasScaler->SetMatchWidthOrHeight(ratio > _scale ? 0 : 1);
    _currentScale = ratio;
    rt::Log("CanvasScreenAdapter matchWidthOrHeight:" + rt::ToText(_canvasScaler->GetMatchWidthOrHeight(), ""));
    // Those that were fitted before have used the old scale.
    for (const auto& container : GetComponentsInChildren<SafeAreaContainer>()) container->CheckScreen();
  }

  rt::Ref<rt::CanvasScaler> _canvasScaler;
  // Heights over widths: that above which the width is matched, and the last one handled.
  float _scale = 0, _currentScale = 0;
};
RT_CLASS(CanvasScreenAdapter, RT_BASES(BaseScreenAdapter), RT_FIELD(ScreenAdapterType));

}  // namespace Kestrum::Modules::ScreenAdapter
