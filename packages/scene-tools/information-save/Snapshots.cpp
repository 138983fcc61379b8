#include "scene-tools/information-save/Snapshots.h"

#include "engine/animation/Director.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/TrailRenderer.h"
#include "engine/ui/RectTransform.h"

namespace Kestrum::Nimbo::InformationSave {

RT_CLASS(InformationBase, RT_MARK(rt::Serializable), RT_FIELD(desc));
RT_CLASS(CustomEditorBase, RT_BASES(rt::Behaviour));

#define DESCRIBE_KIND(Name, ...)                                  \
  RT_CLASS(Name##Record, RT_BASES(InformationBase), __VA_ARGS__); \
  RT_CLASS(Name, RT_BASES(Self::AbstractInformation))

DESCRIBE_KIND(Position, RT_FIELD(position));
DESCRIBE_KIND(LocalPosition, RT_FIELD(localPosition));
DESCRIBE_KIND(EulerAngles, RT_FIELD(eulerAngles));
DESCRIBE_KIND(LocalEulerAngles, RT_FIELD(localEulerAngles));
DESCRIBE_KIND(Scale, RT_FIELD(scale));
DESCRIBE_KIND(PositionEulerAngles, RT_FIELD(position), RT_FIELD(eulerAngles));
DESCRIBE_KIND(LocalPositionEulerAngles, RT_FIELD(localPosition), RT_FIELD(localEulerAngles));
DESCRIBE_KIND(TransformInfo, RT_FIELD(position), RT_FIELD(eulerAngles), RT_FIELD(localScale));
DESCRIBE_KIND(LocalTransformInfo, RT_FIELD(localPosition), RT_FIELD(localEulerAngles), RT_FIELD(localScale));
DESCRIBE_KIND(AnchoredPosition, RT_FIELD(anchoredPosition));
DESCRIBE_KIND(RectTransformInfo, RT_FIELD(anchorPosition), RT_FIELD(sizeDelta), RT_FIELD(eulerAngles),
              RT_FIELD(localScale), RT_FIELD(anchorMin), RT_FIELD(anchorMax), RT_FIELD(pivot));
DESCRIBE_KIND(CameraInfo, RT_FIELD(position), RT_FIELD(eulerAngles), RT_FIELD(orthographic), RT_FIELD(orthographicSize),
              RT_FIELD(fieldofView));
DESCRIBE_KIND(LocalCameraInfo, RT_FIELD(localPosition), RT_FIELD(localEulerAngles), RT_FIELD(orthographic),
              RT_FIELD(orthographicSize), RT_FIELD(fieldofView));
DESCRIBE_KIND(JBoxCollider, RT_FIELD(center), RT_FIELD(size));
DESCRIBE_KIND(TrailRendererInfo, RT_FIELD(time));
DESCRIBE_KIND(PlayableDirectorInfo, RT_FIELD(trackNames), RT_FIELD(bindingSourceObjects));

namespace {

using rt::BoxCollider, rt::Camera, rt::RectTransform, rt::TrailRenderer, rt::Transform;

void MoveAnchored(const PropertyMover& move, rt::Vector3& field) {
  rt::Vector2 flat = field.XY();
  move(flat, &RectTransform::GetAnchoredPosition, &RectTransform::SetAnchoredPosition);
  if (move.isCapturing) field = {flat.x, flat.y, 0};
}

}  // namespace

void InformationBase::Capture(const rt::Ref<rt::SceneObject>& object) { Move({object, true}); }
void InformationBase::Apply(const rt::Ref<rt::SceneObject>& object) { Move({object, false}); }

void PositionRecord::Move(const PropertyMover& move) {
  move(position, &Transform::GetPosition, &Transform::SetPosition);
}

void LocalPositionRecord::Move(const PropertyMover& move) {
  move(localPosition, &Transform::GetLocalPosition, &Transform::SetLocalPosition);
}

void EulerAnglesRecord::Move(const PropertyMover& move) {
  move(eulerAngles, &Transform::GetEulerAngles, &Transform::SetEulerAngles);
}

void LocalEulerAnglesRecord::Move(const PropertyMover& move) {
  move(localEulerAngles, &Transform::GetLocalEulerAngles, &Transform::SetLocalEulerAngles);
}

void ScaleRecord::Move(const PropertyMover& move) { move(scale, &Transform::GetLocalScale, &Transform::SetLocalScale); }

void PositionEulerAnglesRecord::Move(const PropertyMover& move) {
  move(position, &Transform::GetPosition, &Transform::SetPosition);
  move(eulerAngles, &Transform::GetEulerAngles, &Transform::SetEulerAngles);
}

void LocalPositionEulerAnglesRecord::Move(const PropertyMover& move) {
  move(localPosition, &Transform::GetLocalPosition, &Transform::SetLocalPosition);
  move(localEulerAngles, &Transform::GetLocalEulerAngles, &Transform::SetLocalEulerAngles);
}

void TransformInfoRecord::Move(const PropertyMover& move) {
  move(position, &Transform::GetPosition, &Transform::SetPosition);
  move(eulerAngles, &Transform::GetEulerAngles, &Transform::SetEulerAngles);
  move(localScale, &Transform::GetLocalScale, &Transform::SetLocalScale);
}

void LocalTransformInfoRecord::Move(const PropertyMover& move) {
  move(localPosition, &Transform::GetLocalPosition, &Transform::SetLocalPosition);
  move(localEulerAngles, &Transform::GetLocalEulerAngles, &Transform::SetLocalEulerAngles);
  move(localScale, &Transform::GetLocalScale, &Transform::SetLocalScale);
}

void AnchoredPositionRecord::Move(const PropertyMover& move) { MoveAnchored(move, anchoredPosition); }

void RectTransformInfoRecord::Move(const PropertyMover& move) {
  MoveAnchored(move, anchorPosition);
  move(sizeDelta, &RectTransform::GetSizeDelta, &RectTransform::SetSizeDelta);
  move(eulerAngles, &Transform::GetEulerAngles, &Transform::SetEulerAngles);
  move(localScale, &Transform::GetLocalScale, &Transform::SetLocalScale);
  move(anchorMin, &RectTransform::GetAnchorMin, &RectTransform::SetAnchorMin);
  move(anchorMax, &RectTransform::GetAnchorMax, &RectTransform::SetAnchorMax);
  move(pivot, &RectTransform::GetPivot, &RectTransform::SetPivot);
}

void CameraInfoRecord::Move(const PropertyMover& move) {
  move(position, &Transform::GetPosition, &Transform::SetPosition);
  move(eulerAngles, &Transform::GetEulerAngles, &Transform::SetEulerAngles);
  move(orthographic, &Camera::GetIsOrthographic, &Camera::SetIsOrthographic);
  move(orthographicSize, &Camera::GetOrthographicSize, &Camera::SetOrthographicSize);
  move(fieldofView, &Camera::GetFieldOfView, &Camera::SetFieldOfView);
}

void LocalCameraInfoRecord::Move(const PropertyMover& move) {
  move(localPosition, &Transform::GetLocalPosition, &Transform::SetLocalPosition);
  move(localEulerAngles, &Transform::GetLocalEulerAngles, &Transform::SetLocalEulerAngles);
  move(orthographic, &Camera::GetIsOrthographic, &Camera::SetIsOrthographic);
  move(orthographicSize, &Camera::GetOrthographicSize, &Camera::SetOrthographicSize);
  move(fieldofView, &Camera::GetFieldOfView, &Camera::SetFieldOfView);
}

void JBoxColliderRecord::Move(const PropertyMover& move) {
  move(center, &BoxCollider::GetCenter, &BoxCollider::SetCenter);
  move(size, &BoxCollider::GetSize, &BoxCollider::SetSize);
}

void TrailRendererInfoRecord::Move(const PropertyMover& move) { move(time, &TrailRenderer::time); }

void PlayableDirectorInfoRecord::Move(const PropertyMover& move) {
  rt::Director& director = *move.object->GetComponent<rt::Director>();
  std::vector<rt::TimelineAsset::Output> outputs;
  if (director.timeline) outputs = director.timeline->GetOutputs();
  if (move.isCapturing) {
    trackNames.clear();
    bindingSourceObjects.clear();
    for (const auto& [name, track] : outputs) {
      trackNames.push_back(name);
      bindingSourceObjects.push_back(director.GetBinding(track));
    }
    return;
  }
  if (bindingSourceObjects.size() < trackNames.size())
    throw rt::ArgumentOutOfRangeException("bindingSourceObjects", "The preset has fewer objects than track names.");
  for (size_t i = 0; i < trackNames.size(); ++i) {
    auto output = std::ranges::find(outputs, trackNames[i], &rt::TimelineAsset::Output::streamName);
    if (output == outputs.end()) continue;
    director.SetBinding(output->source, bindingSourceObjects[i]);
    outputs.erase(output);  // the next of that name is another track
  }
}

}  // namespace Kestrum::Nimbo::InformationSave
