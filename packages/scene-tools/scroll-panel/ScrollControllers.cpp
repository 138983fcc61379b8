#include "scene-tools/scroll-panel/ScrollControllers.h"

#include <limits>
#include <numeric>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Time.h"
#include "scene-tools/scroll-panel/ItemSelectors.h"

namespace Kestrum::Nimbo::ScrollPanel {
namespace {

constexpr auto kUI = ScrollPanel::CoordType::UI;

// What is left of a finger's move when it pulls a finite, elastic list further beyond an end.
float Damp(const ScrollPanel& panel, float delta) {
  const float value = panel.GetCurrentScrollVal();
  const float min = panel.GetMinScrollVal(false), max = panel.GetMaxScrollVal(false);
  float resistance = 0;
  if (delta < 0 && value <= min)
    resistance = ScrollHelper::GetElasticFactor(value, min, panel.GetMinScrollVal(true), 0.5f);
  if (delta > 0 && value >= max)
    resistance = ScrollHelper::GetElasticFactor(value, max, panel.GetMaxScrollVal(true), 0.5f);
  return resistance > 0 ? delta * (1 - resistance) : delta;
}

}  // namespace

void ScrollValBuffer::SetVal(float val) {
  _buffer.push_back(val);
  if (_buffer.size() > _bufferSize) _buffer.erase(_buffer.begin());
}

float ScrollValBuffer::GetVal() const {
  return _buffer.empty() ? 0 : std::accumulate(_buffer.begin(), _buffer.end(), 0.0f) / _buffer.size();
}

rt::Ref<ScrollPanel> PanelController::GetPanelInCharge() {
  auto panel = _scrollPanel.Lock();
  return panel && panel->GetScrollManager().IsInCharge(this) ? panel : nullptr;
}

rt::Ref<ScrollPanel> PanelController::TakePanel() {
  auto panel = _scrollPanel.Lock();
  return panel && panel->GetScrollManager().TryTakeControll(this) ? panel : nullptr;
}

void PanelController::ReleasePanel() {
  if (auto panel = _scrollPanel.Lock()) panel->GetScrollManager().EndControll(this);
}

float ScrollPanelElasticBackController::GetBackDelta() const {
  auto panel = _scrollPanel.Lock();
  if (!panel) return 0;
  const float value = panel->GetCurrentScrollVal();
  const float min = panel->GetMinScrollVal(false), max = panel->GetMaxScrollVal(false);
  if (value >= min - 0.01f && value <= max + 0.01f) return 0;
  const float anchor = value < min ? min : max;
  return anchor + (value - anchor) * _backFactor - value;
}

void ScrollPanelElasticBackController::OnFrame() {
  auto panel = _scrollPanel.Lock();
  if (!panel || !panel->GetElastic() || panel->GetIsInfiniteScroll()) return;
  const float delta = GetBackDelta();
  if (delta == 0) return ReleasePanel();
  if (TakePanel()) panel->MoveScrollValue(this, delta, kUI);
}

void ScrollPanelGlideController::SetScroll(const rt::Ref<ScrollPanel>& scroll) {
  PanelController::SetScroll(scroll);
  _backCtrl = scroll->GetComponent<ScrollPanelElasticBackController>();
}

void ScrollPanelGlideController::Glide(float intensity, int direction, std::optional<bool> doSnap) {
  auto panel = _scrollPanel.Lock();
  if (!panel || (intensity <= 0 && !panel->GetDoSnapPosition())) return;
  const float power = std::pow(rt::Clamp01(intensity), 0.6f);
  const float size = panel->GetItemSize();
  const float distance = 2 * power * glideSensitivity * (panel->GetViewportSize() / size / 1.5f) * size;
  const float time = std::clamp(std::pow(std::abs(distance) / 200, 0.6666667f), 1.0f, 3.0f);
  Glide(kUI, distance * direction, time, doSnap);
}

void ScrollPanelGlideController::Glide(ScrollPanel::CoordType coordType, float val, float time,
                                       std::optional<bool> doSnap) {
  auto panel = _scrollPanel.Lock();
  if (!panel) return;
  float from = panel->GetScrollValue(kUI);
  if (_displacementTimeLeft > 0 && GetPanelInCharge()) {
    from = _endVal;
    if (!panel->GetIsInfiniteScroll()) from = std::clamp(from, panel->GetMinScrollVal(), panel->GetMaxScrollVal());
  }
  GlideTo(kUI, from + panel->ToUI(val, coordType), time, doSnap);
}

void ScrollPanelGlideController::GlideTo(ScrollPanel::CoordType coordType, float val, float time,
                                         std::optional<bool> doSnap) {
  if (!std::isfinite(val) || !std::isfinite(time)) return;
  auto panel = TakePanel();
  if (!panel) return;
  _startVal = panel->GetCurrentScrollVal();
  _endVal = panel->ToUI(val, coordType);
  if (doSnap.value_or(panel->GetDoSnapPosition())) _endVal = panel->GetSnappedUIValue(_endVal);
  // One of no time arrives in the next frame.
  _displacementTime = _displacementTimeLeft = std::max(time, std::numeric_limits<float>::min());
}

void ScrollPanelGlideController::OnFrame() {
  auto panel = GetPanelInCharge();
  if (_pause || !panel) return;
  if (const std::optional<float> value = Advance(*panel)) {
    panel->SetScrollValue(this, *value, kUI);
    _lastVal = *value;
  } else {
    _displacementTimeLeft = 0;
    ReleasePanel();
  }
}

std::optional<float> ScrollPanelGlideController::Advance(const ScrollPanel& panel) {
  if (_displacementTimeLeft <= 0) return {};
  _displacementTimeLeft = std::max(0.0f, _displacementTimeLeft - rt::Time::GetUnscaledDeltaTime());
  const float eased = 1 - std::pow(_displacementTimeLeft / _displacementTime, 4.0f);
  float next = rt::LerpUnclamped(_startVal, _endVal, eased);
  if (panel.GetIsInfiniteScroll()) return next;

  const float value = panel.GetCurrentScrollVal();
  const float lowest = panel.GetMinScrollVal(true), highest = panel.GetMaxScrollVal(true);
  if ((value <= lowest && _endVal <= lowest) || (value >= highest && _endVal >= highest)) return {};
  next = std::min(std::max(next, lowest), highest);
  // Once the spring pulls harder than the glide pushes, the rest is left to it.
  if (_backCtrl && std::abs(next - _lastVal) < std::abs(_backCtrl->GetBackDelta())) return {};
  return next;
}

void ScrollPanelMouseController::SetScroll(const rt::Ref<ScrollPanel>& scroll) {
  PanelController::SetScroll(scroll);
  scroll->SetHardLimitScrollRange(false);
  _glider = scroll->GetComponent<ScrollPanelGlideController>();
}

float ScrollPanelMouseController::FollowPointer(const ScrollPanel& panel, const rt::PointerEventData& pointer) {
  const std::optional<rt::Vector2> point = panel.FindPoint(pointer.position);
  const rt::Vector2 move = point ? *point - std::exchange(ptOld, *point) : rt::Vector2();
  return panel.GetScrollModeValue() == ScrollPanel::ScrollMode::Vertical ? move.y : move.x;
}

void ScrollPanelMouseController::OnBeginDrag(const rt::Ref<rt::PointerEventData>& eventData) {
  auto panel = _scrollPanel.Lock();
  if (!panel) return;
  if (panel->GetHardLimitScrollRange()) return rt::LogError("please turn ScrollPanel.HardLimitScrollRange to false!");
  if (IsAcrossAxis(*panel, *eventData) || !TakePanel()) return;
  _pointerId = eventData->pointerId;
  _buffer.Clear();
  FollowPointer(*panel, *eventData);
}

void ScrollPanelMouseController::OnDrag(const rt::Ref<rt::PointerEventData>& eventData) {
  auto panel = GetPanelInCharge();
  if (!panel || eventData->pointerId != _pointerId) return;
  const bool isFinite = !panel->GetIsInfiniteScroll();
  _lastVal = FollowPointer(*panel, *eventData);
  if (isFinite && panel->GetElastic()) _lastVal = Damp(*panel, _lastVal);
  float value = panel->GetCurrentScrollVal() + _lastVal;
  if (isFinite) value = std::clamp(value, panel->GetMinScrollVal(true), panel->GetMaxScrollVal(true));
  panel->SetScrollValue(this, value, kUI);
}

void ScrollPanelMouseController::OnDisabled() {
  if (!GetPanelInCharge()) return;
  ReleasePanel();
  if (_glider) _glider->Glide(0, 1);
}

void ScrollPanelMouseController::OnFrame() {
  if (GetPanelInCharge()) _buffer.SetVal(std::exchange(_lastVal, 0));
}

void ScrollPanelMouseController::OnEndDrag(const rt::Ref<rt::PointerEventData>& eventData) {
  auto panel = GetPanelInCharge();
  if (!panel || eventData->pointerId != _pointerId) return;
  ReleasePanel();
  if (!_glider) return;
  _buffer.SetVal(FollowPointer(*panel, *eventData));
  const float speed = std::clamp(_buffer.GetVal() * 4 / panel->GetViewportSize(), -1.0f, 1.0f);
  _glider->Glide(std::abs(speed), speed > 0 ? 1 : -1);
}

void ScrollPanelPageFlipController::SetScroll(const rt::Ref<ScrollPanel>& scroll) {
  PanelController::SetScroll(scroll);
  _glider = scroll->GetComponent<ScrollPanelGlideController>();
}

void ScrollPanelPageFlipController::Turn(const ScrollPanel& panel, float items, int direction) {
  if (_glider && direction != 0)
    _glider->Glide(kUI, panel.GetItemSize() * (direction > 0 ? items : -items), turnDuration);
}

void ScrollPanelPageFlipController::Move(int direction) {
  auto panel = _scrollPanel.Lock();
  if (!panel) return;
  const float inView = std::floor(panel->GetViewportSize() / panel->GetItemSize());
  Turn(*panel, customPageSize >= 1 ? customPageSize : inView, direction);
}

void ScrollPanelPageFlipController::ShowOff(float showDuration, float stayDuration, float backDuration,
                                            bool inverseDirection) {
  auto panel = _scrollPanel.Lock();
  if (!panel || !_glider) return;
  if (panel->GetIsInfiniteScroll()) return Turn(*panel, panel->GetDataLength(), inverseDirection ? -1 : 1);
  if (_hint && _hint->GetIsRunning()) return;
  const float home = panel->GetCurrentScrollVal();
  float target = panel->GetMaxScrollVal(), opposite = panel->GetMinScrollVal();
  if (inverseDirection) std::swap(target, opposite);
  const float shown = std::abs(home - target) < panel->GetItemSize() / 2 ? opposite : target;
  _glider->GlideTo(kUI, shown, showDuration, false);
  auto glideHome = [glider = _glider, panel, shown, home, backDuration] {
    if (glider && panel && std::abs(panel->GetCurrentScrollVal() - shown) < panel->GetItemSize() / 2)
      glider->GlideTo(kUI, home, backDuration, false);
  };
  TimerSystem::Timeout(showDuration + stayDuration, glideHome, this);
  _hint = TimerSystem::Timeout(showDuration + stayDuration + backDuration, nullptr, this);
}

void CustomControllerBase::OnFrame() {
  if (customUpdate) customUpdate();
}

RT_CLASS(PanelController, RT_BASES(rt::Behaviour, IScrollController));
RT_CLASS(ScrollPanelElasticBackController, RT_BASES(PanelController));
RT_CLASS(ScrollPanelGlideController, RT_BASES(PanelController, rt::IPointerDownHandler, rt::IPointerUpHandler),
         RT_FIELD(glideSensitivity));
RT_CLASS(ScrollPanelMouseController, RT_BASES(PanelController, rt::IPointerDownHandler, rt::IBeginDragHandler,
                                              rt::IDragHandler, rt::IEndDragHandler));
RT_CLASS(ScrollPanelPageFlipController, RT_BASES(PanelController), RT_FIELD(turnDuration), RT_FIELD(customPageSize),
         RT_METHOD(Move), RT_METHOD(ShowOffDefault));
RT_CLASS(CustomControllerBase, RT_BASES(rt::Behaviour, IScrollController), RT_FIELD(priority));

}  // namespace Kestrum::Nimbo::ScrollPanel
