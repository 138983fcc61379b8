#include "scene-tools/information-save/Snapshots.h"

#include "engine/animation/Director.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/TrailRenderer.h"
#include "engine/ui/RectTransform.h"
#include "scene-tools/screen-adapter/ScreenAdapters.h"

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

namespace DesignView = ScreenAdapter::DesignView;
using rt::BoxCollider, rt::Camera, rt::RectTransform, rt::SceneObject, rt::TrailRenderer, rt::Transform;

struct Property {
  template <class V, class C>
  Property(V (C::*getter)() const, void (C::*setter)(V))
      : get([=](const SceneObject& object) { return ((*object.GetComponent<C>()).*getter)(); }),
        set([=](const SceneObject& object, const rt::Box& value) {
          ((*object.GetComponent<C>()).*setter)(value.Get<V>());
        }) {}
  template <class V, class C>
  Property(V (*getter)(const C&), void (*setter)(C&, V))
      : get([=](const SceneObject& object) { return getter(*object.GetComponent<C>()); }),
        set([=](const SceneObject& object, const rt::Box& value) {
          setter(*object.GetComponent<C>(), value.Get<V>());
        }) {}
  Property(std::function<rt::Box(const SceneObject&)> get, std::function<void(const SceneObject&, const rt::Box&)> set)
      : get(std::move(get)), set(std::move(set)) {}

  std::function<rt::Box(const SceneObject&)> get;
  std::function<void(const SceneObject&, const rt::Box&)> set;
};

// What a field keeps, in whatever record it is.
const Property& FindProperty(std::string_view field) {
  static const Property scale(&Transform::GetLocalScale, &Transform::SetLocalScale);
  static const Property anchoredPosition(
      [](const SceneObject& object) {
        const rt::Vector2 position = object.GetComponent<RectTransform>()->GetAnchoredPosition();
        return rt::Vector3{position.x, position.y, 0};
      },
      [](const SceneObject& object, const rt::Box& value) {
        object.GetComponent<RectTransform>()->SetAnchoredPosition(value.Get<rt::Vector3>().XY());
      });
  static const std::map<std::string_view, Property> properties{
      {"position", {&Transform::GetPosition, &Transform::SetPosition}},
      {"localPosition", {&Transform::GetLocalPosition, &Transform::SetLocalPosition}},
      {"eulerAngles", {&Transform::GetEulerAngles, &Transform::SetEulerAngles}},
      {"localEulerAngles", {&Transform::GetLocalEulerAngles, &Transform::SetLocalEulerAngles}},
      {"scale", scale},
      {"localScale", scale},
      {"anchoredPosition", anchoredPosition},
      {"anchorPosition", anchoredPosition},
      {"sizeDelta", {&RectTransform::GetSizeDelta, &RectTransform::SetSizeDelta}},
      {"anchorMin", {&RectTransform::GetAnchorMin, &RectTransform::SetAnchorMin}},
      {"anchorMax", {&RectTransform::GetAnchorMax, &RectTransform::SetAnchorMax}},
      {"pivot", {&RectTransform::GetPivot, &RectTransform::SetPivot}},
      {"orthographic", {&Camera::GetIsOrthographic, &Camera::SetIsOrthographic}},
      {"orthographicSize", {&DesignView::GetOrthographicSize, &DesignView::SetOrthographicSize}},
      {"fieldofView", {&DesignView::GetFieldOfView, &DesignView::SetFieldOfView}},
      {"center", {&BoxCollider::GetCenter, &BoxCollider::SetCenter}},
      {"size", {&BoxCollider::GetSize, &BoxCollider::SetSize}},
      {"time",
       {[](const SceneObject& object) { return object.GetComponent<TrailRenderer>()->time; },
        [](const SceneObject& object, const rt::Box& value) {
          object.GetComponent<TrailRenderer>()->time = value.Get<float>();
        }}}};
  return properties.at(field);
}

// Calls use(field, property) for each field of the record's own class.
void ForEachField(const InformationBase& record, const auto& use) {
  for (const rt::Member& field : record.GetType().GetOwnMembers())
    if (field.kind == rt::MemberKind::Field) use(field, FindProperty(field.name));
}

}  // namespace

void InformationBase::Capture(const rt::Ref<SceneObject>& object) {
  void* self = rt::Type::Cast(this, GetType());
  ForEachField(*this,
               [&](const rt::Member& field, const Property& property) { field.Set(self, property.get(*object)); });
}

void InformationBase::Apply(const rt::Ref<SceneObject>& object) {
  const void* self = rt::Type::Cast(this, GetType());
  ForEachField(*this,
               [&](const rt::Member& field, const Property& property) { property.set(*object, field.Get(self)); });
}

void PlayableDirectorInfoRecord::Capture(const rt::Ref<SceneObject>& object) {
  const rt::Director& director = *object->GetComponent<rt::Director>();
  trackNames.clear();
  bindingSourceObjects.clear();
  if (!director.timeline) return;
  for (const auto& [name, track] : director.timeline->GetOutputs()) {
    trackNames.push_back(name);
    bindingSourceObjects.push_back(director.GetBinding(track));
  }
}

void PlayableDirectorInfoRecord::Apply(const rt::Ref<SceneObject>& object) {
  rt::Director& director = *object->GetComponent<rt::Director>();
  std::vector<rt::TimelineAsset::Output> outputs;
  if (director.timeline) outputs = director.timeline->GetOutputs();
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
