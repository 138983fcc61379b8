#pragma once
#include "engine/core/StateReset.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Scene.h"

namespace ZQV::Impl::Save {

// Lives on the core object and writes changed regions in the background, unless the saving policy leaves that to
// others.
class CachedDataSaver : public rt::Behaviour {
  RT_OBJECT(CachedDataSaver)
  static void Initiate();
  static void ClearEverything();

 protected:
  void OnCreated() override;
  void OnDestroyed() override;

 private:
  rt::Routine SaveRegularly();
  void TrySave();
  void OnActiveSceneChanged(const rt::Ref<rt::Scene>& from, const rt::Ref<rt::Scene>& to) { TrySave(); }

  static inline rt::Ref<CachedDataSaver> _ins;
  static const rt::StateReset _reset;
};

}  // namespace ZQV::Impl::Save
