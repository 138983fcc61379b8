/*
 * Edits and lists the members of one open union. The object holds just the union's type; each call
 * looks up the shared table in the registry, under a Change for edits and a Use for reading.
 * Loaders are the usual callers, and AddLoader ties them to StowbinCleaner, which has them undo
 * their registration later.
 */
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"

#include "saving/stowbin-hybrid/StowbinCleaner.h"
#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"
#include "saving/stowbin-hybrid/internal/UnionFormatter.h"

namespace Stowbin::Hybrid {

using Internal::FormatterRegistry;

std::string UnloadableUnionFormatter::Entry::ToString() const {
  return fmt::format("Entry {{ Tag = {}, TargetType = {}, GroupID = {} }}", Tag,
                     TargetType ? TargetType->GetFullName() : "", GroupID);
}

UnloadableUnionFormatter::UnloadableUnionFormatter(const rt::Type& unionType) : _union(unionType) {
  if (!Internal::HasOwnMark(unionType, UnloadableUnionAttribute))
    throw rt::ArgumentException(fmt::format("{} is no open union", unionType.GetFullName()), "unionType");
}

void UnloadableUnionFormatter::RegisterTypes(uint16_t groupId, const std::vector<Member>& unions) const {
  // One Change spans the whole loop, so no serialization sees part of the list. It does not roll
  // back: a null type in third place leaves the first two registered.
  FormatterRegistry::Change change;
  for (const Member& member : unions) {
    if (!member.type) throw rt::ArgumentNullException("unions");
    FormatterRegistry::FindUnion(_union)->Add({member.tag, member.type, groupId});
  }
}

void UnloadableUnionFormatter::UnRegisterTypes(uint16_t groupId) const {
  if (groupId == 0) throw rt::InvalidOperationException("group 0 is protected and can't be removed");
  FormatterRegistry::Change change;
  FormatterRegistry::FindUnion(_union)->RemoveGroup(groupId);
}

void UnloadableUnionFormatter::UnRegisterTypes(const std::vector<const rt::Type*>& types) const {
  FormatterRegistry::Change change;
  for (const rt::Type* type : types) FormatterRegistry::FindUnion(_union)->Remove(type);
}

std::vector<UnloadableUnionFormatter::Entry> UnloadableUnionFormatter::GetEntries() const {
  FormatterRegistry::Use use;
  return FormatterRegistry::FindUnion(_union)->GetEntries();
}

void UnloadableUnionFormatter::AddLoader(const rt::Ref<IUnloadableUnionLoader>& loader) {
  if (!loader) throw rt::ArgumentNullException("loader");
  // Asked before registering, because a second loader of the class would find its tags taken.
  if (StowbinCleaner::HasLoader(&loader.GetObject()->GetType())) return;
  // Registers first and keeps the loader afterwards. One that throws is therefore not kept and can
  // be added again, though members it got in before failing stay.
  loader->RegisterTypes();
  StowbinCleaner::AddLoader(loader);
}

void UnloadableUnionFormatter::AddLoaders(const std::vector<rt::Ref<IUnloadableUnionLoader>>& loaders) {
  // Stops at the first loader that throws; those before it stay added.
  for (const auto& loader : loaders) AddLoader(loader);
}

RT_CLASS(IUnloadableUnionLoader);

}  // namespace Stowbin::Hybrid
