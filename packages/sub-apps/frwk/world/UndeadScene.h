#pragma once
#include "sub-apps/frwk/world/SScene.h"

namespace Ferrowick {

class SObjectDieTogether;

// A scene that outlives scene switches, for what lives as long as a game's code. There is one at a time.
class UndeadScene : public SScene {
  RT_OBJECT(UndeadScene)
 public:
  UndeadScene();
  ~UndeadScene() override;
  // What is added here ends with the scene.
  rt::Ref<SObjectDieTogether> FinalCleanup;

 protected:
  void Awaken() override;
  void OnDispose() override;

 private:
  static inline rt::WeakRef<UndeadScene> _singleton;
};

}  // namespace Ferrowick
