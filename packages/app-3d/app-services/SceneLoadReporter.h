#pragma once
#include "foundation/core3d/SecureAction.h"
#include "services/zqv/scene/Scene.h"

namespace App::Main {

// Times every scene switch, phase by phase, and reports each to the analytics with the scenes and sub-apps on both
// sides.
//
//   SceneLoadReporter::SetAdditionalInfoGetter("level", SecureFunc<rt::Box()>::Create({this, &Hall::GetLevel}));
class SceneLoadReporter {
 public:
  using InfoGetter = rt::Ref<Kestrum::Zaziv::Core3D::SecureFunc<rt::Box()>>;

  static void Initialize();
  // One more value for every report, as long as the getter is valid.
  static void SetAdditionalInfoGetter(const std::string& key, InfoGetter infoGetter);
  static void SendReport();
  static void ClearEverything();

 private:
  using Session = rt::Ref<ZQV::Scene::ISwitchSession>;
  // The phases of a switch, in their order.
  static void PrepareUnloadPrevious(const Session& session);
  static void BeforeUnloadPrevious(const Session& session);
  static void AfterUnloadPrevious(const Session& session);
  static void BeforeLoadTarget(const Session& session);
  static void AfterLoadTarget(const Session& session);
  static void Complete(const Session& session);

  static void EndStage(const char* key);
  static void AskGetters();

  static inline rt::OrderedMap<std::string, InfoGetter> _additionalInfoGetters;
  static inline rt::OrderedMap<std::string, rt::Box> _data;
  static inline bool _sessionStarted = false;
  // Scaled time.
  static inline float _startTime = 0, _lastStageTime = 0;
};

}  // namespace App::Main
