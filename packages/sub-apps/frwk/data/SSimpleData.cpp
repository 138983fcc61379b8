/*
 * Serves authored values by key, converting them on creation or at an earlier lookup.
 */
#include "sub-apps/frwk/data/SSimpleData.h"

#include "engine/core/Describe.h"

namespace Ferrowick {

rt::Box SSimpleData::GetValue(const std::string& key) {
  if (!_inited) ReInit();
  auto found = _cache.find(key);
  return found == _cache.end() ? rt::Box() : found->second;
}

void SSimpleData::ReInit() {
  _inited = true;
  _cache = SECSDataItemField::ConvertAll(fields);
}

void SSimpleData::OnCreated() {
  if (!_inited) ReInit();
}

// Values may refer to this very object.
void SSimpleData::Rest(bool forGood) {
  // The flag stays set, so later lookups give empty boxes until ReInit is called.
  if (forGood) _cache.clear();
}

RT_CLASS(SSimpleData, RT_BASES(rt::Component), RT_FIELD(fields));

}  // namespace Ferrowick
