#include "scripting/quilox/radio/RadioSignal.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/render/Gizmos.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ScreenPoint.h"

namespace Quillfox {

RT_CLASS(RadioSignal, RT_FIELD(RawData));
RT_CLASS(RangedRadioSignal, RT_BASES(RadioSignal), RT_FIELD(Origin), RT_FIELD(RangeAffectAxes), RT_FIELD(Range),
         RT_FIELD(UICanvas));

RangedRadioSignal::RangedRadioSignal(const rt::Ref<rt::Transform>& trans, float range, rt::Vector3 rangeAffectAxes,
                                     const rt::Ref<rt::Canvas>& uiCanvas, RadioSignal signal)
    : RadioSignal(std::move(signal)), RangeAffectAxes(rangeAffectAxes), Range(range), UICanvas(uiCanvas) {
  RadioHelper::CheckTransformInCanvas(trans, uiCanvas);
  if (!trans) throw rt::NullReferenceException();
  Origin = uiCanvas ? RadioHelper::GetCanvasPosition(trans, uiCanvas) : trans->GetPosition();
}

ZeroAllocTopicString RadioHelper::BuildTopic(std::string_view channelName, bool isRanged) {
  return SignalHelper::BuildTopic0Alloc("Quilox", "Radio", channelName, isRanged ? "ranged" : "basic");
}

void RadioHelper::CheckTransformInCanvas(const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& uiCanvas) {
  if (!trans || !uiCanvas) return;
  for (rt::Ref<rt::Transform> node = trans; node; node = node->GetParent()) {
    if (node == uiCanvas->GetTransform()) return;
  }
  throw rt::InvalidOperationException("trans不属于uiCanvas之下");
}

rt::Vector3 RadioHelper::GetCanvasPosition(const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& uiCanvas) {
  rt::Vector2 onScreen = rt::WorldToScreenPoint(uiCanvas->GetWorldCamera(), trans->GetPosition());
  rt::Vector3 scale = uiCanvas->GetTransform()->GetLocalScale();
  return {onScreen.x / scale.x, onScreen.y / scale.y, 0};
}

float RadioHelper::DrawGizmos(const rt::Ref<rt::Transform>& transform, const rt::Ref<rt::Canvas>& canvas,
                              bool isRangedByCanvas, bool affectAxisX, bool affectAxisY, bool affectAxisZ,
                              float range) {
  if (!transform || range < 0) return range;
  rt::Vector3 reach = GetAxes(affectAxisX, affectAxisY, affectAxisZ && !isRangedByCanvas) * range;
  if (isRangedByCanvas && canvas) reach *= canvas->GetTransform()->GetLocalScale().x;
  for (rt::Vector3 arm : {rt::Vector3{reach.x, 0, 0}, rt::Vector3{0, reach.y, 0}, rt::Vector3{0, 0, reach.z}}) {
    if (arm != rt::Vector3())
      rt::Gizmos::Get().DrawLine(transform->GetPosition() - arm, transform->GetPosition() + arm);
  }
  return range;
}

}  // namespace Quillfox
