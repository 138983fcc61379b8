#include "scene-tools/screen-adapter/SafeArea.h"

#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "foundation/union/DidavUrezi.h"

using Kestrum::Zaziv::DidavUrezi;

namespace {

// For which screen the host was asked, and the size of the notch that it told of; 0 is none.
struct {
  int width = -1, height = -1;
  std::optional<rt::ScreenOrientation> orientation;
  float notchSize = 0;
} s_last;

const rt::StateReset reset(&SafeAreaUtility::ClearCache);

rt::Vector2 ScreenSize() { return {float(rt::Screen::Get().width), float(rt::Screen::Get().height)}; }

}  // namespace

rt::Rect SafeAreaUtility::GetSafeArea(float distanceToEdge, bool isDefaultMode) {
  const rt::Rect area = rt::Screen::Get().GetSafeArea();
  if (rt::Application::Get().isEditor) return isDefaultMode ? GetSafeAreaCustom(distanceToEdge) : area;

  const float notchSize = AskHostForNotch();
  const bool isWhole = std::trunc(area.width) == ScreenSize().x && std::trunc(area.height) == ScreenSize().y;
  if (area.width >= 100 && area.height >= 100 && !isWhole) return area;
  return GetSafeAreaCustom(notchSize > 0 ? notchSize : distanceToEdge);
}

float SafeAreaUtility::AskHostForNotch() {
  const rt::Screen& screen = rt::Screen::Get();
  if (screen.width == s_last.width && screen.height == s_last.height && screen.orientation == s_last.orientation)
    return s_last.notchSize;
  s_last = {screen.width, screen.height, screen.orientation};
  // An iPhone has told the engine already.
  if (DidavUrezi::IsIphone() || !DidavUrezi::HasNotch()) return 0;
  s_last.notchSize = float(DidavUrezi::GetNotchSize());
  const rt::Rect area = GetSafeAreaCustom(s_last.notchSize);
  rt::Log(fmt::format("[SafeArea] safeArea 0: ({}, {}, {}, {}), screenSize: {}x{}, notchSize: {}, orientation: {}",
                      area.x, area.y, area.width, area.height, screen.width, screen.height, s_last.notchSize,
                      rt::EnumName(screen.orientation)));
  return s_last.notchSize;
}

rt::Rect SafeAreaUtility::GetSafeAreaCustom(float notchSize) {
  return rt::CutSides(ScreenSize(), {1366, 768}, notchSize);
}

rt::Rect SafeAreaUtility::ScaleSafeArea(rt::Rect safeArea, const rt::Ref<rt::CanvasScaler>& canvasScaler) {
  const float scale = CalculateSale(canvasScaler);
  return {safeArea.x / scale, safeArea.y / scale, safeArea.width / scale, safeArea.height / scale};
}

float SafeAreaUtility::CalculateSale(const rt::Ref<rt::CanvasScaler>& canvasScaler) {
  return canvasScaler->CalculateScale(ScreenSize());
}

void SafeAreaUtility::ClearCache() { s_last = {}; }

bool SafeAreaContainerBase::CanFit() {
  if (!_canvasScaler) _canvasScaler = GetComponentInParent<rt::CanvasScaler>();
  if (!_canvasScaler) return false;
  if (_canvasScaler->GetScreenMatchMode() == rt::ScreenMatchMode::MatchWidthOrHeight) return true;
  rt::LogError("SafeAreaContainer仅支持MatchWidthOrHeight模式的Canvas");
  return false;
}

void SafeAreaContainerBase::OnDestroyed() { OnSafeAreaChange.Clear(); }

rt::Rect SafeAreaContainerBase::GetScreenArea() const {
  return SafeAreaUtility::GetSafeArea(DISTANCE_TO_EDGE, _testMode == EditorTestMode::框架默认);
}

rt::Rect SafeAreaContainerBase::ApplyFitMode(rt::Rect area, rt::Vector2 screenSize) const {
  if (fitMode == FitMode::Width) return {area.x, 0, area.width, screenSize.y};
  if (fitMode == FitMode::Height) return {0, area.y, screenSize.x, area.height};
  return area;
}

void SafeAreaContainerBase::PlaceAt(rt::Rect area) {
  if (!std::isfinite(area.x + area.y + area.width + area.height)) return;
  rt::RectTransform& rect = rt::RectTransform::Of(*GetSceneObject());
  rt::PlaceInWholeUnits(rect, area.Min() + area.Size() * rect.GetPivot(), area.Size());
}

void SafeAreaContainerBase::RaiseChange() {
  rt::Ref self(this);
  OnSafeAreaChange.Raise();
}

void SafeAreaContainer::OnCreated() {
  if (_initAwake) Initialize();
}

void SafeAreaContainer::OnStarted() {
  if (!_initAwake) Initialize();
}

void SafeAreaContainer::Initialize() {
  if (!rt::Application::Get().isEditor) MakeSafeArea();
}

void SafeAreaContainer::MakeSafeArea() {
  if (!CanFit()) return;
  const rt::Rect area = GetScreenArea();
  // The canvas's adapter may change the scale as much as a second after the screen has changed.
  const float scale = SafeAreaUtility::CalculateSale(_canvasScaler);
  if (SafeAreaUtility::Approximately(area, _lastSafeArea) && scale == _lastScale) return;
  PlaceAt(SafeAreaUtility::ScaleSafeArea(ApplyFitMode(area, ScreenSize()), _canvasScaler));
  _lastSafeArea = area;
  _lastScale = scale;
  RaiseChange();
}

void SafeAreaAdaptiveContainer::OnStarted() {
  _canvasScaler = GetComponentInParent<rt::CanvasScaler>();
  _rectTransform = &rt::RectTransform::Of(*GetSceneObject());
  _isContainerReady = true;
  CalculateOriginalSize();
  if (autoResize) MakeSafeArea();
}

void SafeAreaAdaptiveContainer::OnFrame() {
  if (autoResize) MakeSafeArea();
}

void SafeAreaAdaptiveContainer::CalculateOriginalSize() {
  _anchorMin = _rectTransform->GetAnchorMin();
  _anchorMax = _rectTransform->GetAnchorMax();
  _originalMin = _rectTransform->GetOffsetMin();
  _originalTopRight = -_rectTransform->GetOffsetMax();
}

rt::Rect SafeAreaAdaptiveContainer::GetScaledSafeArea() const {
  return SafeAreaUtility::ScaleSafeArea(SafeAreaUtility::GetSafeArea(DISTANCE_TO_EDGE, false), _canvasScaler);
}

void SafeAreaAdaptiveContainer::MakeSafeArea() {
  if (!CanFit()) return;
  Resize(SafeAreaUtility::ScaleSafeArea(GetScreenArea(), _canvasScaler), ScreenSize().x / ScreenSize().y, true);
}

void SafeAreaAdaptiveContainer::MakeSafeArea(rt::Rect safeArea, float aspect, bool isFixedHeight) {
  if (_isContainerReady && CanFit()) Resize(safeArea, aspect, isFixedHeight);
}

void SafeAreaAdaptiveContainer::Resize(rt::Rect safeArea, float aspect, bool isFixedHeight) {
  if (safeArea == _lastSafeArea && _rectTransform->GetRect() == _lastRectTransformRect) return;
  const rt::Vector2 canvas = ScreenSize() / SafeAreaUtility::CalculateSale(_canvasScaler);
  const rt::Vector2 full =
      isFixedHeight ? rt::Vector2{canvas.y * aspect, canvas.y} : rt::Vector2{canvas.x, canvas.x / aspect};
  const rt::Vector2 min = full * _anchorMin + _originalMin, max = full * _anchorMax - _originalTopRight;
  const rt::Rect safe = ApplyFitMode(safeArea, canvas);
  const float left = std::max(safe.x, min.x), right = std::min(safe.Max().x, max.x);
  const float bottom = std::max(safe.y, min.y), top = std::min(safe.Max().y, max.y);
  PlaceAt({left, bottom, right - left, top - bottom});
  SetAnchors({0, 0}, {1, 1});
  _lastSafeArea = safeArea;
  RaiseChange();
}

void SafeAreaAdaptiveContainer::SetAnchors(rt::Vector2 min, rt::Vector2 max) {
  const rt::Vector3 position = _rectTransform->GetLocalPosition();
  const rt::Vector2 size = _rectTransform->GetSize();
  _rectTransform->SetAnchors(min, max);
  _rectTransform->SetSize(rt::Axis::Horizontal, size.x);
  _rectTransform->SetSize(rt::Axis::Vertical, size.y);
  _rectTransform->SetLocalPosition(position);
  _lastRectTransformRect = _rectTransform->GetRect();
}

RT_CLASS(SafeAreaContainerBase, RT_BASES(rt::Behaviour), RT_FIELD(fitMode), RT_FIELD(_testMode));
RT_CLASS(SafeAreaContainer, RT_BASES(SafeAreaContainerBase), RT_FIELD(_initAwake), RT_METHOD(MakeSafeArea));
RT_CLASS(SafeAreaAdaptiveContainer, RT_BASES(SafeAreaContainerBase), RT_FIELD(autoResize), RT_GETTER(IsContainerReady));
