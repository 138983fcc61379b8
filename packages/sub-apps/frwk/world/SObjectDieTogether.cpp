/*
 * Collects objects and disposes them from front to back when the component itself is disposed.
 */
#include "sub-apps/frwk/world/SObjectDieTogether.h"

#include "engine/core/Describe.h"

namespace Ferrowick {

void SObjectDieTogether::AddObject(const rt::Ref<SObject>& so) {
  if (_disposed)
    so->Dispose();
  else
    _list.push_back(so);
}

void SObjectDieTogether::RemoveObject(const rt::Ref<SObject>& so) {
  auto found = std::find(_list.begin(), _list.end(), so);
  if (!_disposed && found != _list.end()) _list.erase(found);
}

void SObjectDieTogether::OnDispose() {
  if (std::exchange(_disposed, true)) return;
  // The flag set above keeps AddObject and RemoveObject from changing the list during this loop.
  for (size_t i = 0; i < _list.size(); ++i) rt::Ref(_list[i])->Dispose();
  _list.clear();
}

RT_CLASS(SObjectDieTogether, RT_BASES(SComp));

}  // namespace Ferrowick
