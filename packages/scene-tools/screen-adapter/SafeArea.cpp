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

int s_lastNotchSize = -1;  // negative: the host has not been asked
int s_lastScreenWidth = -1, s_lastScreenHeight = -1;
std::optional<rt::ScreenOrientation> s_lastOrientation;
rt::Rect s_lastSafeArea;
rt::Rect s_cachedSafeArea;  // the host's answer on an iPhone; zero when there is none
int s_containers = 0;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  SafeAreaUtility::ClearCache();
  s_lastSafeArea = {};
  s_containers = 0;
});

rt::Vector2 ScreenSize() { return {float(rt::Screen::Get().width), float(rt::Screen::Get().height)}; }

rt::Vector2 Truncate(rt::Vector2 v) { return {std::trunc(v.x), std::trunc(v.y)}; }

}  // namespace

rt::Rect SafeAreaUtility::GetSafeArea(float distanceToEdge, bool isDefaultMode) {
  const rt::Screen& screen = rt::Screen::Get();
  rt::Rect area = screen.GetSafeArea();
  if (rt::Application::Get().isEditor) return isDefaultMode ? GetSafeAreaCustom(distanceToEdge) : area;

  if (!Approximately(area, s_lastSafeArea)) {
    if (DidavUrezi::IsIphone() && DidavUrezi::HasNotch()) {
      if (s_cachedSafeArea == rt::Rect()) s_cachedSafeArea = DidavUrezi::GetSafeArea();
      area = s_cachedSafeArea;
    }
    s_lastSafeArea = area;
  }
  if (screen.width != s_lastScreenWidth || screen.height != s_lastScreenHeight || s_lastNotchSize < 0 ||
      screen.orientation != s_lastOrientation) {
    if (DidavUrezi::HasNotch()) area = AskHostForNotch();
    s_lastOrientation = screen.orientation;
    s_lastScreenWidth = screen.width;
    s_lastScreenHeight = screen.height;
  }
  const bool isUsable = area.width >= 100 && area.height >= 100 && Truncate(area.Size()) != ScreenSize();
  return isUsable ? area : GetSafeAreaCustom(distanceToEdge);
}

rt::Rect SafeAreaUtility::AskHostForNotch() {
  s_lastNotchSize = DidavUrezi::GetNotchSize();
  if (DidavUrezi::IsIphone()) s_lastNotchSize = 0;
  const rt::Rect area = DidavUrezi::IsIphone() ? DidavUrezi::GetSafeArea() : GetSafeAreaCustom(s_lastNotchSize);
  const rt::Screen& screen = rt::Screen::Get();
  rt::Log(fmt::format("[SafeArea] safeArea 0: ({}, {}, {}, {}), screenSize: {}x{}, notchSize: {}, orientation: {}",
                      area.x, area.y, area.width, area.height, screen.width, screen.height, s_lastNotchSize,
                      rt::EnumName(screen.orientation)));
  return area;
}

rt::Rect SafeAreaUtility::GetSafeAreaCustom(float notchSize) {
  return rt::CutSides(ScreenSize(), {1366, 768}, notchSize);
}

rt::Rect SafeAreaUtility::ScaleSafeArea(rt::Rect safeArea, const rt::Ref<rt::CanvasScaler>& canvasScaler) {
  const float scale = CalculateSale(canvasScaler);
  return {safeArea.x / scale, safeArea.y / scale, safeArea.width / scale, safeArea.height / scale};
}

float SafeAreaUtility::CalculateSale(const rt::Ref<rt::CanvasScaler>& canvasScaler) {
  return rt::CanvasScaler::CalculateMatch(ScreenSize(), canvasScaler->GetReferenceResolution(),
                                          canvasScaler->GetMatchWidthOrHeight());
}

void SafeAreaUtility::ClearCache() {
  s_lastNotchSize = s_lastScreenWidth = s_lastScreenHeight = -1;
  s_lastOrientation.reset();
  s_cachedSafeArea = {};
}

void SafeAreaContainerBase::OnCreated() { ++s_containers; }

void SafeAreaContainerBase::OnDestroyed() {
  // The others go on with what the host has told.
  if (--s_containers <= 0) SafeAreaUtility::ClearCache();
  OnSafeAreaChange.Clear();
}

bool SafeAreaContainerBase::CanFit() {
  if (!_canvasScaler) _canvasScaler = GetComponentInParent<rt::CanvasScaler>();
  if (!_canvasScaler) return false;
  if (_canvasScaler->GetScreenMatchMode() != rt::ScreenMatchMode::MatchWidthOrHeight) {
    rt::LogError("SafeAreaContainer仅支持MatchWidthOrHeight模式的Canvas");
    return false;
  }
  // A screen or a design of no size gives no scale.
  return std::isnormal(SafeAreaUtility::CalculateSale(_canvasScaler));
}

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
  SafeAreaContainerBase::OnCreated();
  if (_initAwake) Initialize();
}

void SafeAreaContainer::OnStarted() {
  if (!_initAwake) Initialize();
}

void SafeAreaContainer::OnFocused(bool) { s_cachedSafeArea = {}; }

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
  const rt::Vector2 originalMax = full - _originalTopRight;
  const rt::Rect safe = ApplyFitMode(safeArea, canvas);
  const float left = std::max(safe.x, _originalMin.x), right = std::min(safe.Max().x, originalMax.x);
  const float bottom = std::max(safe.y, _originalMin.y), top = std::min(safe.Max().y, originalMax.y);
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
