#pragma once
#include "foundation/core3d/SecureAction.h"

namespace App::Main {

// Times every scene switch, phase by phase, and reports each to the analytics with the scenes and sub-apps on both
// sides.
//
//   SceneLoadReporter::SetAdditionalInfoGetter("level", SecureFunc<rt::Box()>::Create({this, &Hall::GetLevel}));
class SceneLoadReporter {
 public:
  using InfoGetter = rt::Ref<Kestrum::Zaziv::Core3D::SecureFunc<rt::Box()>>;

  static void Initialize();
  // One more value for every report, as long as the getter is valid and the game runs.
  static void SetAdditionalInfoGetter(const std::string& key, InfoGetter infoGetter);
  static void SendReport();
  static void ClearEverything();
};

}  // namespace App::Main
