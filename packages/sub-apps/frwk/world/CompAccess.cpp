#include "sub-apps/frwk/world/CompAccess.h"

#include "engine/core/text/Text.h"
#include "sub-apps/frwk/world/SComp.h"
#include "sub-apps/frwk/world/SEntity.h"

namespace Ferrowick {
namespace {

// Keeps the first component of a name, or of any name when none is given.
struct First {
  std::string_view name;
  rt::Ref<SCompBase>& result;
  bool operator()(const rt::Ref<SCompBase>& comp) const {
    if (!rt::IsBlank(name) && comp->name != name) return false;
    result = comp;
    return true;
  }
};

struct All {
  std::vector<rt::Ref<SCompBase>>& result;
  bool operator()(const rt::Ref<SCompBase>& comp) const {
    result.push_back(comp);
    return false;
  }
};

}  // namespace

rt::Ref<SCompBase> CompAccess::Make(const rt::Type& t, rt::Action<const rt::Ref<SCompBase>&> onAssemble) {
  rt::Ref<SEntity> entity = GetCompEntity();
  return entity.IsNull() ? nullptr : entity->AddComp(t, std::move(onAssemble));
}

rt::Ref<SComp> CompAccess::AddComp(const rt::Type& t, std::vector<rt::Box> args) {
  rt::Ref<SEntity> entity = GetCompEntity();
  if (entity.IsNull() || !entity->CheckSComp(t)) return nullptr;
  if (!t.IsSubclassOf(SComp::StaticType()))
    throw rt::InvalidCastException(std::string(t.GetFullName()) + " is no SComp");
  return rt::Cast<SComp>(entity->AddComp(
      t, [args = std::move(args)](const rt::Ref<SCompBase>& comp) { rt::Cast<SComp>(comp)->Assemble(args); }));
}

template <class F>
bool CompAccess::Search(const SEntity& entity, const rt::Type& t, F& use) {
  return std::any_of(entity._comps.begin(), entity._comps.end(),
                     [&](auto& comp) { return rt::Type::Cast(comp.Get(), t) && use(comp); });
}

template <class F>
void CompAccess::SearchParents(const rt::Type& t, F use) const {
  for (auto entity = GetCompEntity(); !entity.IsNull(); entity = entity->GetParentEntity()) {
    if (Search(*entity, t, use)) return;
  }
}

template <class F>
void CompAccess::SearchChildren(const rt::Type& t, F use) const {
  rt::Ref<SEntity> top = GetCompEntity();
  if (top.IsNull()) return;
  std::vector<const SEntity*> queue{top.Get()};
  for (size_t i = 0; i < queue.size(); ++i) {
    if (Search(*queue[i], t, use)) return;
    for (const rt::Ref<SEntity>& child : queue[i]->_children) queue.push_back(child.Get());
  }
}

rt::Ref<SCompBase> CompAccess::GetComp(const rt::Type& t, std::string_view name) const {
  rt::Ref<SCompBase> result;
  First first{name, result};
  if (auto entity = GetCompEntity(); !entity.IsNull()) Search(*entity, t, first);
  return result;
}
rt::Ref<SCompBase> CompAccess::GetCompInParent(const rt::Type& t, std::string_view name) const {
  rt::Ref<SCompBase> result;
  SearchParents(t, First{name, result});
  return result;
}
rt::Ref<SCompBase> CompAccess::GetCompInChildren(const rt::Type& t, std::string_view name) const {
  rt::Ref<SCompBase> result;
  SearchChildren(t, First{name, result});
  return result;
}

std::vector<rt::Ref<SCompBase>> CompAccess::GetComps(const rt::Type& t) const {
  std::vector<rt::Ref<SCompBase>> result;
  All all{result};
  if (auto entity = GetCompEntity(); !entity.IsNull()) Search(*entity, t, all);
  return result;
}
std::vector<rt::Ref<SCompBase>> CompAccess::GetCompsInParent(const rt::Type& t) const {
  std::vector<rt::Ref<SCompBase>> result;
  SearchParents(t, All{result});
  return result;
}
std::vector<rt::Ref<SCompBase>> CompAccess::GetCompsInChildren(const rt::Type& t) const {
  std::vector<rt::Ref<SCompBase>> result;
  SearchChildren(t, All{result});
  return result;
}

}  // namespace Ferrowick
