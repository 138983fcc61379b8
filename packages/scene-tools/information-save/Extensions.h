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

struct PositionExtension {
  static constexpr auto GetPositionInformation = &Presets<Position>::Find;
  static constexpr auto GetPosition = &Presets<Position>::Get<&PositionRecord::position>;
  static constexpr auto SetPosition = &Presets<Position>::Set;
  static constexpr auto SavePosition = &Presets<Position>::Save;
};

struct LocalPositionExtension {
  static constexpr auto GetLocalPositionInformation = &Presets<LocalPosition>::Find;
  static constexpr auto GetLocalPosition = &Presets<LocalPosition>::Get<&LocalPositionRecord::localPosition>;
  static constexpr auto SetLocalPosition = &Presets<LocalPosition>::Set;
  static constexpr auto SaveLocalPosition = &Presets<LocalPosition>::Save;
};

struct EulerAnglesExtension {
  static constexpr auto GetEulerAnglesInformation = &Presets<EulerAngles>::Find;
  static constexpr auto GetEulerAngles = &Presets<EulerAngles>::Get<&EulerAnglesRecord::eulerAngles>;
  static constexpr auto SetEulerAngles = &Presets<EulerAngles>::Set;
  static constexpr auto SaveEulerAngles = &Presets<EulerAngles>::Save;
};

struct LocalEulerAnglesExtension {
  static constexpr auto GetLocalEulerAnglesInformation = &Presets<LocalEulerAngles>::Find;
  static constexpr auto GetLocalEulerAngles =
      &Presets<LocalEulerAngles>::Get<&LocalEulerAnglesRecord::localEulerAngles>;
  static constexpr auto SetLocalEulerAngles = &Presets<LocalEulerAngles>::Set;
  static constexpr auto SaveLocalEulerAngles = &Presets<LocalEulerAngles>::Save;
};

struct ScaleExtension {
  static constexpr auto GetScaleInformation = &Presets<Scale>::Find;
  static constexpr auto GetScale = &Presets<Scale>::Get<&ScaleRecord::scale>;
  static constexpr auto SetScale = &Presets<Scale>::Set;
  static constexpr auto SaveScale = &Presets<Scale>::Save;
};

struct PositionEulerAnglesExtension {
  static constexpr auto GetPositionEulerAnglesInformation = &Presets<PositionEulerAngles>::Find;
  static constexpr auto SetPositionEulerAngles = &Presets<PositionEulerAngles>::Set;
  static constexpr auto SavePositionEulerAngles = &Presets<PositionEulerAngles>::Save;
};

struct LocalPositionEulerAnglesExtension {
  static constexpr auto GetLocalPositionEulerAnglesInformation = &Presets<LocalPositionEulerAngles>::Find;
  static constexpr auto SetLocalPositionEulerAngles = &Presets<LocalPositionEulerAngles>::Set;
  static constexpr auto SaveLocalPositionEulerAngles = &Presets<LocalPositionEulerAngles>::Save;
};

struct TransformInfoExtension {
  static constexpr auto GetTransformInformation = &Presets<TransformInfo>::Find;
  static constexpr auto SetTransformInfo = &Presets<TransformInfo>::Set;
  static constexpr auto SaveTransformInfo = &Presets<TransformInfo>::Save;
};

struct LocalTransformInfoExtension {
  static constexpr auto GetLocalTransformInformation = &Presets<LocalTransformInfo>::Find;
  static constexpr auto SetLocalTransformInfo = &Presets<LocalTransformInfo>::Set;
  static constexpr auto SaveLocalTransformInfo = &Presets<LocalTransformInfo>::Save;
};

struct AnchoredPositionExtension {
  static constexpr auto GetAnchoredPositionInformation = &Presets<AnchoredPosition>::Find;
  static constexpr auto GetAnchoredPosition =
      &Presets<AnchoredPosition>::Get<&AnchoredPositionRecord::anchoredPosition>;
  static constexpr auto SetAnchoredPosition = &Presets<AnchoredPosition>::Set;
  static constexpr auto SaveAnchoredPosition = &Presets<AnchoredPosition>::Save;
};

struct RectTransformInfoExtension {
  static constexpr auto GetRectTransformInformation = &Presets<RectTransformInfo>::Find;
  static constexpr auto SetRectTransformInfo = &Presets<RectTransformInfo>::Set;
  static constexpr auto SaveRectTransformInfo = &Presets<RectTransformInfo>::Save;
};

struct CameraInfoExtension {
  static constexpr auto GetCameraInformation = &Presets<CameraInfo>::Find;
  static constexpr auto SetCameraInfo = &Presets<CameraInfo>::Set;
  static constexpr auto SaveCameraInfo = &Presets<CameraInfo>::Save;
};

struct LocalCameraInfoExtension {
  static constexpr auto GetLocalCameraInformation = &Presets<LocalCameraInfo>::Find;
  static constexpr auto SetLocalCameraInfo = &Presets<LocalCameraInfo>::Set;
  static constexpr auto SaveLocalCameraInfo = &Presets<LocalCameraInfo>::Save;
};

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
