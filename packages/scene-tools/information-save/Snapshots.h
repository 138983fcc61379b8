#pragma once
#include "scene-tools/information-save/AbstractInformation.h"

// The kinds of presets. Angles are in degrees; what is not called local is in world space, except for scales. A record
// begins as a new object does, so that one that says only where leaves an object to be seen.
namespace Kestrum::Nimbo::InformationSave {

constexpr rt::Vector2 kMiddle{0.5f, 0.5f};

// Declares the component Name and its record Name::Information, which has these fields.
#define SNAPSHOT_KIND(Name, ...)                          \
  class Name##Record : public InformationBase {           \
    RT_OBJECT(Name##Record)                               \
    __VA_ARGS__;                                          \
  };                                                      \
  class Name : public AbstractInformation<Name##Record> { \
    RT_OBJECT(Name)                                       \
  }

SNAPSHOT_KIND(Position, rt::Vector3 position);
SNAPSHOT_KIND(LocalPosition, rt::Vector3 localPosition);
SNAPSHOT_KIND(EulerAngles, rt::Vector3 eulerAngles);
SNAPSHOT_KIND(LocalEulerAngles, rt::Vector3 localEulerAngles);
SNAPSHOT_KIND(Scale, rt::Vector3 scale = rt::Vector3::One());
SNAPSHOT_KIND(PositionEulerAngles, rt::Vector3 position, eulerAngles);
SNAPSHOT_KIND(LocalPositionEulerAngles, rt::Vector3 localPosition, localEulerAngles);
SNAPSHOT_KIND(TransformInfo, rt::Vector3 position, eulerAngles, localScale = rt::Vector3::One());
SNAPSHOT_KIND(LocalTransformInfo, rt::Vector3 localPosition, localEulerAngles, localScale = rt::Vector3::One());
// These two keep the anchored position with z = 0, and leave the object its own z.
SNAPSHOT_KIND(AnchoredPosition, rt::Vector3 anchoredPosition);
SNAPSHOT_KIND(RectTransformInfo, rt::Vector3 anchorPosition; rt::Vector2 sizeDelta; rt::Vector3 eulerAngles;
              rt::Vector3 localScale = rt::Vector3::One(); rt::Vector2 anchorMin = kMiddle, anchorMax = kMiddle;
              rt::Vector2 pivot = kMiddle);

SNAPSHOT_KIND(CameraInfo, rt::Vector3 position, eulerAngles; bool orthographic = false;
              float orthographicSize = 5, fieldofView = 60);
SNAPSHOT_KIND(LocalCameraInfo, rt::Vector3 localPosition, localEulerAngles; bool orthographic = false;
              float orthographicSize = 5, fieldofView = 60);
SNAPSHOT_KIND(JBoxCollider, rt::Vector3 center, size = rt::Vector3::One());
SNAPSHOT_KIND(TrailRendererInfo, float time = 0);
// What each track of the director's timeline is bound to. A name that no track has any more is passed over.
SNAPSHOT_KIND(PlayableDirectorInfo, std::vector<std::string> trackNames;
              std::vector<rt::Ref<rt::EngineObject>> bindingSourceObjects;
              void Capture(const rt::Ref<rt::SceneObject>& object) override;
              void Apply(const rt::Ref<rt::SceneObject>& object) override);

#undef SNAPSHOT_KIND

}  // namespace Kestrum::Nimbo::InformationSave
