#pragma once
#include "sub-apps/frwk/world/SComp.h"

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

}  // namespace Ferrowick
