/*
 * Adds components to an entity and looks for them on it, above it or below it. GetCompEntity gives
 * the starting point; without an entity the result is null or empty. Find and FindAll share the
 * walk in Search and differ in their callback, which stops at the first match or collects them
 * all.
 */
#include "sub-apps/frwk/world/CompAccess.h"

#include "engine/core/text/Text.h"
#include "sub-apps/frwk/world/SComp.h"
#include "sub-apps/frwk/world/SEntity.h"

namespace Ferrowick {

rt::Ref<SCompBase> CompAccess::Make(const rt::Type& t, rt::Action<const rt::Ref<SCompBase>&> onAssemble) {
  rt::Ref<SEntity> entity = GetCompEntity();
  return entity.IsNull() ? nullptr : entity->AddComp(t, std::move(onAssemble));
}

rt::Ref<SComp> CompAccess::AddComp(const rt::Type& t, std::vector<rt::Box> args) {
  rt::Ref<SEntity> entity = GetCompEntity();
  // A type that the entity refuses gives null; the exception below is for an accepted type that is
  // no SComp.
  if (entity.IsNull() || !entity->CheckSComp(t)) return nullptr;
  if (!t.IsSubclassOf(SComp::StaticType()))
    throw rt::InvalidCastException(std::string(t.GetFullName()) + " is no SComp");
  return rt::Cast<SComp>(entity->AddComp(
      t, [args = std::move(args)](const rt::Ref<SCompBase>& comp) { rt::Cast<SComp>(comp)->Assemble(args); }));
}

template <class F>
void CompAccess::Search(Way way, const rt::Type& t, F use) const {
  auto isEndedBy = [&](const SEntity& entity) {
    return std::ranges::any_of(entity._comps, [&](auto& comp) { return rt::Type::Cast(comp.Get(), t) && use(comp); });
  };
  rt::Ref<SEntity> start = GetCompEntity();
  if (start.IsNull() || isEndedBy(*start) || way == Way::Stay) return;
  if (way == Way::Up) {
    auto entity = start->GetParentEntity();
    while (!entity.IsNull() && !isEndedBy(*entity)) entity = entity->GetParentEntity();
    return;
  }
  // A child is tested when it is queued, so a whole level comes before the next. The queue holds
  // plain pointers: `use` must not change the tree.
  std::vector<const SEntity*> queue{start.Get()};
  for (size_t i = 0; i < queue.size(); ++i) {
    for (const rt::Ref<SEntity>& child : queue[i]->_children) {
      if (isEndedBy(*child)) return;
      queue.push_back(child.Get());
    }
  }
}

rt::Ref<SCompBase> CompAccess::Find(Way way, const rt::Type& t, std::string_view name) const {
  rt::Ref<SCompBase> result;
  Search(way, t, [&](const rt::Ref<SCompBase>& comp) {
    // A blank name matches every component of the type.
    if (!rt::IsBlank(name) && comp->name != name) return false;
    result = comp;
    return true;
  });
  return result;
}

std::vector<rt::Ref<SCompBase>> CompAccess::FindAll(Way way, const rt::Type& t) const {
  std::vector<rt::Ref<SCompBase>> result;
  Search(way, t, [&](const rt::Ref<SCompBase>& comp) {
    result.push_back(comp);
    return false;
  });
  return result;
}

}  // namespace Ferrowick
