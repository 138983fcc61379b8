#pragma once
#include "sub-apps/frwk/world/SComp.h"
#include "sub-apps/frwk/world/SScene.h"

namespace Ferrowick {

// Ends other objects together with its entity, in the order in which they were added.
class SObjectDieTogether : public SComp {
  RT_OBJECT(SObjectDieTogether)
 public:
  // Ends it at once when this component has already ended.
  void AddObject(const rt::Ref<SObject>& so);
  void RemoveObject(const rt::Ref<SObject>& so);

 protected:
  void OnDispose() override;

 private:
  std::vector<rt::Ref<SObject>> _list;
  bool _disposed = false;
};

// A scene that outlives scene switches, for what lives as long as a game's code. There is one at a time.
class UndeadScene : public SScene {
  RT_OBJECT(UndeadScene)
 public:
  // What is added here ends with the scene.
  rt::Ref<SObjectDieTogether> FinalCleanup;

 protected:
  void Awaken() override;
  void OnDispose() override;

 private:
  static inline rt::WeakRef<UndeadScene> _singleton;
};

}  // namespace Ferrowick
