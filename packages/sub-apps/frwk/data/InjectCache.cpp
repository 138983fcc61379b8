/*
 * Works out, once per class, which fields authored values may reach, and finds them by name. The
 * two vectors grow together, so an index into the names is also one into the fields.
 */
#include "sub-apps/frwk/data/InjectCache.h"

#include "sub-apps/frwk/objects/SECSLimiter.h"

namespace Ferrowick {

const rt::Type::Found* InjectFieldInfo::Find(std::string_view name) const {
  auto found = std::find(names.begin(), names.end(), name);
  return found == names.end() ? nullptr : &fields[found - names.begin()];
}

const InjectFieldInfo& InjectCache::GetCacheFields(const rt::Type& type) {
  auto [at, isNew] = _cacheVault.try_emplace(&type);
  InjectFieldInfo& info = at->second;
  if (!isNew) return info;
  for (const rt::Type::Ancestor& ancestor : type.GetAncestors()) {
    // What the runtime keeps private stays so.
    bool isOfTheRuntime = SECSLimiter::GetCompType().IsSubclassOf(*ancestor.type);
    for (const rt::Member& member : ancestor.type->GetOwnMembers()) {
      // Ancestors run from the class to its bases, so a field met earlier hides one of the same
      // name further up.
      if (member.kind != rt::MemberKind::Field || (isOfTheRuntime && member.hidden) || info.Find(member.name)) continue;
      info.fields.push_back({&member, ancestor.type});
      info.names.push_back(member.name);
    }
  }
  return info;
}

void InjectCache::Purge() { _cacheVault.clear(); }

}  // namespace Ferrowick
