#pragma once
#include "scene-tools/information-save/Snapshots.h"

// The presets of an object, reached through any of its components: each call takes that and the preset's name.
namespace Kestrum::Nimbo::InformationSave {

// What the extension classes below are made of. An object without a Kind throws NullReferenceException.
template <class Kind>
struct Presets {
  using Target = const rt::Ref<rt::Component>&;
  static rt::Ref<typename Kind::Information> Find(Target target, const std::string& desc) {
    return target->GetComponent<Kind>()->Find(desc);
  }
  // Throws KeyNotFoundException for an unknown name.
  template <auto Field>
  static rt::Vector3 Get(Target target, const std::string& desc) {
    if (auto record = Find(target, desc)) return (*record).*Field;
    throw rt::KeyNotFoundException("\"" + target->GetName() + "\" has no preset named \"" + desc + "\".");
  }
  static void Set(Target target, const std::string& desc) { target->GetComponent<Kind>()->Set(desc); }
  static void Save(Target target, const std::string& desc) { target->GetComponent<Kind>()->Save(desc); }
};

// Declares <Kind>Extension with the calls Get<Subject>Information, Set<Kind> and Save<Kind>.
#define PRESET_EXTENSION(Kind, Subject, ...)                                \
  struct Kind##Extension {                                                  \
    static constexpr auto Get##Subject##Information = &Presets<Kind>::Find; \
    static constexpr auto Set##Kind = &Presets<Kind>::Set;                  \
    static constexpr auto Save##Kind = &Presets<Kind>::Save;                \
    __VA_ARGS__                                                             \
  }
// For a kind that keeps one vector there is Get<Kind> too.
#define PRESET_VECTOR_EXTENSION(Kind, field) \
  PRESET_EXTENSION(Kind, Kind, static constexpr auto Get##Kind = &Presets<Kind>::Get<&Kind##Record::field>;)

PRESET_VECTOR_EXTENSION(Position, position);
PRESET_VECTOR_EXTENSION(LocalPosition, localPosition);
PRESET_VECTOR_EXTENSION(EulerAngles, eulerAngles);
PRESET_VECTOR_EXTENSION(LocalEulerAngles, localEulerAngles);
PRESET_VECTOR_EXTENSION(Scale, scale);
PRESET_VECTOR_EXTENSION(AnchoredPosition, anchoredPosition);
PRESET_EXTENSION(PositionEulerAngles, PositionEulerAngles);
PRESET_EXTENSION(LocalPositionEulerAngles, LocalPositionEulerAngles);
PRESET_EXTENSION(TransformInfo, Transform);
PRESET_EXTENSION(LocalTransformInfo, LocalTransform);
PRESET_EXTENSION(RectTransformInfo, RectTransform);
PRESET_EXTENSION(CameraInfo, Camera);
PRESET_EXTENSION(LocalCameraInfo, LocalCamera);
#undef PRESET_VECTOR_EXTENSION
#undef PRESET_EXTENSION

struct JBoxColliderExtension {
  static constexpr auto GetBoxColliderInformation = &Presets<JBoxCollider>::Find;
  static constexpr auto SetBoxCollider = &Presets<JBoxCollider>::Set;
  static constexpr auto SaveBoxCollider = &Presets<JBoxCollider>::Save;
};

struct TrailRendererExtension {
  static constexpr auto GetTrailRendererInformation = &Presets<TrailRendererInfo>::Find;
  static constexpr auto SaveTrailRendererInfo = &Presets<TrailRendererInfo>::Save;
};

struct PlayableDirectorInfoExtension {
  static constexpr auto SetPlayableDirectorInfo = &Presets<PlayableDirectorInfo>::Set;
};

}  // namespace Kestrum::Nimbo::InformationSave
