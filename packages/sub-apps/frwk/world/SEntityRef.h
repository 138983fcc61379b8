#pragma once
#include "engine/scene/SceneObject.h"
#include "sub-apps/frwk/objects/ISObject.h"

namespace Ferrowick {

// Leads from a scene object to its entity, and ends the entity together with the scene object.
class SEntityRef : public rt::Component {
  RT_OBJECT(SEntityRef)
 public:
  const rt::Ref<ISObject>& GetTarget() const { return _target; }
  void __SetInstance__(const rt::Ref<ISObject>& target) { _target = target; }

  // Parts the active objects from `go` down from their entities: ends the entities, or lets them live on when the
  // objects go.
  static void BreakRef(const rt::Ref<rt::SceneObject>& go, bool destroyRefScriptImmediately);

 protected:
  void OnDestroyed() override;

 private:
  rt::Ref<ISObject> _target;
};

}  // namespace Ferrowick
