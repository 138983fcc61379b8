#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/core/Type.h"

// Unions to which a game adds records of its own for as long as its code is loaded. Main thread only; a save that is
// running on another thread is waited for.
//
//   class Loader : public rt::Object, public IUnloadableUnionLoader {
//     RT_LOCAL_OBJECT(Loader, IUnloadableUnionLoader)
//     void RegisterTypes() override { _actions.RegisterTypes(7, {{300, &Juggle::StaticType()}}); }
//     void UnRegisterTypes() override { _actions.UnRegisterTypes(7); }
//     UnloadableUnionFormatterOf<IEntityActionConf> _actions;
//   };
//   UnloadableUnionFormatter::AddLoader(rt::New<Loader>());
namespace Stowbin::Hybrid {

class IUnloadableUnionLoader : public rt::Interface {
 public:
  RT_INTERFACE(IUnloadableUnionLoader)
  virtual void RegisterTypes() = 0;
  virtual void UnRegisterTypes() = 0;
};

// The members of one open union. All objects for the same union work on the same table.
class UnloadableUnionFormatter {
 public:
  struct Entry {
    uint16_t Tag = 0;
    const rt::Type* TargetType = nullptr;
    uint16_t GroupID = 0;
    bool operator==(const Entry&) const = default;
    std::string ToString() const;
  };
  struct Member {
    uint16_t tag;
    const rt::Type* type;
  };

  // ArgumentException for a type that is not marked UnloadableUnionAttribute.
  explicit UnloadableUnionFormatter(const rt::Type& unionType);

  // Adds the members one by one. InvalidOperationException at the first whose type or tag is taken; those before it
  // stay.
  void RegisterTypes(uint16_t groupId, const std::vector<Member>& unions) const;
  // Group 0 holds the built-in members: removing it, or one of them, is an InvalidOperationException.
  void UnRegisterTypes(uint16_t groupId) const;
  // Passes over null and over types that are no members.
  void UnRegisterTypes(const std::vector<const rt::Type*>& types) const;
  // Returns the union's entries in the order of their tags.
  std::vector<Entry> GetEntries() const;

  // Has the loader register its members and keeps it for StowbinCleaner, unless one of its class is kept already.
  static void AddLoader(const rt::Ref<IUnloadableUnionLoader>& loader);
  static void AddLoaders(const std::vector<rt::Ref<IUnloadableUnionLoader>>& loaders);
  // Does nothing: a game adds its loaders itself.
  static void TryRegisterFromAssemblies() {}

 private:
  const rt::Type& _union;
};

template <class T>
class UnloadableUnionFormatterOf : public UnloadableUnionFormatter {
 public:
  UnloadableUnionFormatterOf() : UnloadableUnionFormatter(T::StaticType()) {}
};

}  // namespace Stowbin::Hybrid
