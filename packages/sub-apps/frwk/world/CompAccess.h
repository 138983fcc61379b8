#pragma once
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"
#include "sub-apps/frwk/objects/SObject.h"

namespace Ferrowick {

class SComp;
class SCompBase;
class SEntity;

// Making and finding components. Entities offer it for themselves, components for their entity; as long as they have
// none nothing is made or found.
//
//   entity->AddComp<Lamp>(3, "red");          Lamp::Awaken gets the arguments
//   GetCompInParent<Room>();                  for a component of a name: GetComp<Lamp>("left")
class CompAccess {
 public:
  // An SComp gets the arguments boxed, an SGComp as they are.
  template <class T, class... A>
  rt::Ref<T> AddComp(A... args) {
    if constexpr (std::is_base_of_v<SComp, T>) {
      return rt::Cast<T>(AddComp(T::StaticType(), std::vector<rt::Box>{rt::Box(std::move(args))...}));
    } else {
      return rt::Cast<T>(
          Make(T::StaticType(), [args...](const rt::Ref<SCompBase>& comp) { rt::Cast<T>(comp)->Assemble(args...); }));
    }
  }
  rt::Ref<SComp> AddComp(const rt::Type& t, std::vector<rt::Box> args = {});

  // The first one: of the entity; of it and those above it; of it and those below it, level by level.
  rt::Ref<SCompBase> GetComp(const rt::Type& t, std::string_view name = {}) const { return Find(Way::Stay, t, name); }
  rt::Ref<SCompBase> GetCompInParent(const rt::Type& t, std::string_view name = {}) const {
    return Find(Way::Up, t, name);
  }
  rt::Ref<SCompBase> GetCompInChildren(const rt::Type& t, std::string_view name = {}) const {
    return Find(Way::Down, t, name);
  }
  template <class T>
  rt::Ref<T> GetComp(std::string_view name = {}) const {
    return rt::Cast<T>(GetComp(T::StaticType(), name));
  }
  template <class T>
  rt::Ref<T> GetCompInParent(std::string_view name = {}) const {
    return rt::Cast<T>(GetCompInParent(T::StaticType(), name));
  }
  template <class T>
  rt::Ref<T> GetCompInChildren(std::string_view name = {}) const {
    return rt::Cast<T>(GetCompInChildren(T::StaticType(), name));
  }

  // These return all components of the type.
  std::vector<rt::Ref<SCompBase>> GetComps(const rt::Type& t) const { return FindAll(Way::Stay, t); }
  std::vector<rt::Ref<SCompBase>> GetCompsInParent(const rt::Type& t) const { return FindAll(Way::Up, t); }
  std::vector<rt::Ref<SCompBase>> GetCompsInChildren(const rt::Type& t) const { return FindAll(Way::Down, t); }
  template <class T>
  std::vector<rt::Ref<T>> GetComps() const {
    return Convert<T>(GetComps(T::StaticType()));
  }
  template <class T>
  std::vector<rt::Ref<T>> GetCompsInParent() const {
    return Convert<T>(GetCompsInParent(T::StaticType()));
  }
  template <class T>
  std::vector<rt::Ref<T>> GetCompsInChildren() const {
    return Convert<T>(GetCompsInChildren(T::StaticType()));
  }

 protected:
  ~CompAccess() = default;
  virtual rt::Ref<SEntity> GetCompEntity() const = 0;

 private:
  rt::Ref<SCompBase> Make(const rt::Type& t, rt::Action<const rt::Ref<SCompBase>&> onAssemble);
  // Where a search goes from the entity.
  enum class Way { Stay, Up, Down };
  // Gives the components to `use`, which ends the search by giving true.
  template <class F>
  void Search(Way way, const rt::Type& t, F use) const;
  rt::Ref<SCompBase> Find(Way way, const rt::Type& t, std::string_view name) const;
  std::vector<rt::Ref<SCompBase>> FindAll(Way way, const rt::Type& t) const;
  template <class T>
  static std::vector<rt::Ref<T>> Convert(const std::vector<rt::Ref<SCompBase>>& comps) {
    std::vector<rt::Ref<T>> result;
    result.reserve(comps.size());
    for (const rt::Ref<SCompBase>& comp : comps) result.push_back(rt::Cast<T>(comp));
    return result;
  }
};

}  // namespace Ferrowick
