#include "scene-tools/qmrt-tween/QMRTTweens.h"

#include <cmath>
#include <map>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace QMRT::Tween {

RT_CLASS(QMRTPropertyTween, RT_BASES(QMRTTweenBase));
RT_CLASS(QMRTTweenPosition, RT_BASES(QMRTPropertyTween));
RT_CLASS(QMRTTweenWorldPosition, RT_BASES(QMRTPropertyTween));
RT_CLASS(QMRTTweenRotation, RT_BASES(QMRTPropertyTween));
RT_CLASS(QMRTTweenWorldRotation, RT_BASES(QMRTPropertyTween));
RT_CLASS(QMRTTweenScale, RT_BASES(QMRTPropertyTween));
RT_CLASS(QMRTTweenUIAnchoredPosition, RT_BASES(QMRTPropertyTween), RT_FIELD(uiTargetTransform));
RT_CLASS(QMRTTweenUIImageFilledRate, RT_BASES(QMRTPropertyTween), RT_FIELD(uiTargetTransform), RT_FIELD(targetImage));
RT_CLASS(QMRTTweenUICanvasGroup, RT_BASES(QMRTPropertyTween), RT_FIELD(target), RT_FIELD(callBack));
RT_CLASS(QMRTTweenLayoutElement, RT_BASES(QMRTPropertyTween), RT_FIELD(target), RT_FIELD(layoutTweenTarget));
RT_CLASS(QMRTCameraTween, RT_BASES(QMRTPropertyTween), RT_FIELD(targetCamera));
RT_CLASS(QMRTTweenCameraFieldOfView, RT_BASES(QMRTCameraTween));
RT_CLASS(QMRTTweenCameraSize, RT_BASES(QMRTCameraTween));
RT_CLASS(QMRTTweenMaterialFloat, RT_BASES(QMRTPropertyTween), RT_FIELD(rendererTarget), RT_FIELD(shaderFloatKey));
RT_CLASS(QMRTTweenMaterialColorAlpha, RT_BASES(QMRTPropertyTween), RT_FIELD(meshRenderer), RT_FIELD(alphaFromValue),
         RT_FIELD(alphaToValue), RT_FIELD(materialColor));
RT_CLASS(QMRTTweenUV, RT_BASES(QMRTPropertyTween), RT_FIELD(material), RT_FIELD(useSameXValueToWidthAndHeight));
RT_CLASS(QMRTTweenColor, RT_BASES(QMRTPropertyTween), RT_FIELD(uiImageTarget), RT_FIELD(rendererTarget),
         RT_FIELD(useUIImage), RT_FIELD(useRenderer), RT_FIELD(useShader), RT_FIELD(shaderColorKey),
         RT_FIELD(alphaFromValue), RT_FIELD(alphaToValue), RT_FIELD(animationAlphaCurve));
RT_CLASS(QMRTTweenEmpty, RT_BASES(QMRTTweenBase));

namespace {

namespace DesignView = ::Kestrum::Nimbo::ScreenAdapter::DesignView;
using rt::LayoutElement, rt::Vector2, rt::Vector3, rt::Vector4;
using Handle = QMRTTweenBase::Handle;

// In the order of LayoutElementTweenTarget.
constexpr struct {
  float (LayoutElement::*get)() const;
  void (LayoutElement::*set)(float);
} kLayoutSizes[] = {{&LayoutElement::GetMinWidth, &LayoutElement::SetMinWidth},
                    {&LayoutElement::GetMinHeight, &LayoutElement::SetMinHeight},
                    {&LayoutElement::GetPreferredWidth, &LayoutElement::SetPreferredWidth},
                    {&LayoutElement::GetPreferredHeight, &LayoutElement::SetPreferredHeight},
                    {&LayoutElement::GetFlexibleWidth, &LayoutElement::SetFlexibleWidth},
                    {&LayoutElement::GetFlexibleHeight, &LayoutElement::SetFlexibleHeight}};

void SetXY(Vector3& value, Vector2 flat) { value = {flat.x, flat.y, value.z}; }

}  // namespace

void QMRTPropertyTween::PreStart() {
  if (!HasTarget()) return;
  Read(startingValue);
  if (useCurrentValueAsStartingValue) Read(fromValue);
}

bool QMRTPropertyTween::IsAdvancing() const {
  return _frames == Frames::Playing ? isTweenerPlaying : QMRTTweenBase::IsAdvancing();
}

void QMRTPropertyTween::UpdateTweener() {
  const bool isFinite = std::isfinite(currentValue.x + currentValue.y + currentValue.z);
  if (accumulatedTime >= startDelay && isFinite && HasTarget()) Write();
}

void QMRTTweenUIAnchoredPosition::Read(Vector3& value) { SetXY(value, uiTargetTransform->GetAnchoredPosition()); }

void QMRTTweenUICanvasGroup::PreStart() {
  if (target && useCurrentValueAsStartingValue) fromValue.x = target->alpha;
}

void QMRTTweenLayoutElement::Read(Vector3& value) {
  const auto index = size_t(layoutTweenTarget);
  value.x = index < std::size(kLayoutSizes) ? (*target.*kLayoutSizes[index].get)() : 0;
}

void QMRTTweenLayoutElement::Write() {
  const auto index = size_t(layoutTweenTarget);
  if (index < std::size(kLayoutSizes)) (*target.*kLayoutSizes[index].set)(currentValue.x);
}

void QMRTTweenCameraFieldOfView::Read(Vector3& value) { value.x = DesignView::GetFieldOfView(*targetCamera); }

void QMRTTweenCameraFieldOfView::Write() { DesignView::SetFieldOfView(*targetCamera, currentValue.x); }

void QMRTTweenCameraSize::Read(Vector3& value) { value.x = DesignView::GetOrthographicSize(*targetCamera); }

void QMRTTweenCameraSize::Write() {
  if (accumulatedTime > startDelay) DesignView::SetOrthographicSize(*targetCamera, currentValue.x);
}

void QMRTTweenMaterialColorAlpha::PreStart() {
  if (alphaFromValue == 0 && alphaToValue == 0) return;
  fromValue.x = alphaFromValue;
  toValue.x = alphaToValue;
}

void QMRTTweenMaterialColorAlpha::Write() {
  materialColor = meshRenderer->GetMaterial()->GetColor();
  materialColor.a = currentValue.x;
  meshRenderer->GetMaterial()->SetColor(materialColor);
}

void QMRTTweenUV::FindTarget() {
  if (const auto renderer = targetTransform->GetComponent<rt::MeshRenderer>()) material = renderer->GetMaterial();
}

void QMRTTweenUV::OnStarted() {
  QMRTTweenBase::OnStarted();
  useRelativeValueBasedOnStartingValue = false;
}

void QMRTTweenUV::PreStart() {
  if (material && useCurrentValueAsStartingValue) SetXY(fromValue, material->GetTextureScale("_MainTex"));
}

void QMRTTweenUV::Write() {
  const Vector2 scale{currentValue.x, useSameXValueToWidthAndHeight ? currentValue.x : currentValue.y};
  material->SetTextureScale("_MainTex", scale);
  material->SetTextureOffset("_MainTex", (Vector2{1, 1} - scale) / 2);
}

Handle QMRTTweenColor::Init(Vector4 start, Vector4 end, float time, float delay, bool autoPlay) {
  SetAlphas(start.w, end.w);
  return Init(start.XYZ(), end.XYZ(), time, delay, autoPlay);
}

Handle QMRTTweenColor::InitAutoDestroyGO(Vector4 start, Vector4 end, float time, float delay, bool autoPlay) {
  rt::Log("Color init is called");
  SetAlphas(start.w, end.w);
  return InitAutoDestroyGO(start.XYZ(), end.XYZ(), time, delay, autoPlay);
}

void QMRTTweenColor::SwitchFromAndTo() {
  QMRTTweenBase::SwitchFromAndTo();
  SetAlphas(alphaToValue, alphaFromValue);
}

void QMRTTweenColor::SetAlphas(float from, float to) {
  alphaFromValue = alphaCurrentValue = from;
  alphaToValue = to;
  alphaDiffValue = to - from;
}

void QMRTTweenColor::FindTarget() {
  if (!uiImageTarget) uiImageTarget = GetComponent<rt::Graphic>();
  if (!uiImageTarget && !rendererTarget) rendererTarget = GetComponent<rt::Renderer>();
  if (!uiImageTarget && !rendererTarget)
    isTweenerPlaying = autoPlay = false;
  else if (!useUIImage && !useRenderer)
    (uiImageTarget ? useUIImage : useRenderer) = true;
}

bool QMRTTweenColor::HasTarget() const {
  return useUIImage ? bool(uiImageTarget) : rendererTarget && rendererTarget->GetSharedMaterial();
}

void QMRTTweenColor::PreStart() {
  if (HasTarget()) {
    const auto material = useUIImage ? nullptr : rendererTarget->GetSharedMaterial();
    const rt::Color color = material ? material->GetColor() : uiImageTarget->GetColor();
    if (useCurrentValueAsStartingValue) {
      fromValue = Vector3{color.r, color.g, color.b} * 255;
      alphaFromValue = color.a * 255;
    }
    // A fade to 0 may leave out that one 0.
    if (alphaFromValue == 0 && alphaToValue == 0)
      alphaFromValue = alphaToValue = (material && useShader ? material->GetColor(shaderColorKey) : color).a * 255;
  }
  SetAlphas(alphaFromValue, alphaToValue);
}

void QMRTTweenColor::PostCurrentValueCalculation() {
  alphaCurrentValue = GetValueBasedOnAnimationCurve(animationAlphaCurve, alphaDiffValue, alphaFromValue);
}

void QMRTTweenColor::Write() {
  currentColorVector = {currentValue.x / 255, currentValue.y / 255, currentValue.z / 255, alphaCurrentValue / 255};
  if (useUIImage)
    uiImageTarget->SetColor(currentColorVector);
  else if (useShader)
    rendererTarget->GetMaterial()->SetColor(shaderColorKey, currentColorVector);
  else
    rendererTarget->GetMaterial()->SetColor(currentColorVector);
}

Handle QMRTTweenEmpty::Init(float time, float delay, std::vector<QMRTTweenEmptyEvent> eventList, bool autoPlay) {
  SetTargetEventList(std::move(eventList));
  return Init(Vector3(), Vector3(), time, delay, autoPlay);
}

void QMRTTweenEmpty::SetTargetEventList(std::vector<QMRTTweenEmptyEvent> eventList) {
  targetEventList = std::move(eventList);
  PreStart();
}

void QMRTTweenEmpty::PreStart() {
  // Equal percentages keep their order.
  std::multimap<float, QMRTTweenEmptyEvent> sorted;
  for (const QMRTTweenEmptyEvent& event : targetEventList) sorted.emplace(event.targetPercentage, event);
  targetEventList.clear();
  for (const auto& [percentage, event] : sorted) targetEventList.push_back(event);
}

void QMRTTweenEmpty::UpdateTweener() {
  if (accumulatedTime < startDelay) return;
  const Handle self(this);
  const auto isDue = [&](const QMRTTweenEmptyEvent& event) {
    const float percentage = GetCurrentPercentage();
    return percentage > event.targetPercentage || percentage == 1;
  };
  while (!targetEventList.empty() && isDue(targetEventList.front())) {
    // It leaves the list for the call, which may replace the list or come back here.
    const QMRTTweenEmptyEvent due = targetEventList.front();
    targetEventList.erase(targetEventList.begin());
    try {
      if (due.eventAction) due.eventAction();
    } catch (...) {
      if (self) targetEventList.insert(targetEventList.begin(), due);
      throw;
    }
  }
}

}  // namespace QMRT::Tween
