#pragma once
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/core/Object.h"

namespace rt {
namespace detail {
struct ModuleBinding;
}

// A body of code with its classes: the platform itself, or a game that ModuleLoader loaded. Its number stays the same
// as long as its name does, so that marks on a module outlive it. A Ref to a module reads as none once it is unloaded.
class Module : public Object {
  RT_OBJECT(Module)
  struct Info {
    std::string name;      // "Hotfix_hall"
    std::string fullName;  // with version and the like
    std::vector<std::pair<std::string, std::string>> metadata;  // "AppId", "SegmentName"
  };
  explicit Module(Info info);

  const std::string& GetName() const { return _info.name; }
  const std::string& GetFullName() const { return _info.fullName; }
  std::string ToString() const override { return _info.fullName; }
  // Returns the module's hash, which is never zero.
  int32_t GetHash() const { return _hash; }
  std::string_view GetMetadata(std::string_view key) const;  // "" where missing
  bool IsUnloadable() const { return this != &Platform(); }

  // Its classes in the order of registration, and one by full name.
  std::vector<const Type*> GetTypes() const;
  const Type* FindType(std::string_view fullName) const;

  // Objects of its classes that are alive. None for the platform.
  std::vector<Ref<Object>> GetLiveObjects() const;

  // Marks by number and by name; a module without a mark is alive. They outlive the module.
  static void SetDead(int32_t hash, bool dead);
  static bool IsDead(int32_t hash);
  static int32_t HashOf(std::string_view name);

  // The platform's own code. Everything that was not loaded at run time belongs to it.
  static Module& Platform();
  // All loaded ones in the order of loading, the platform first.
  static std::vector<Ref<Module>> All();
  static Ref<Module> Find(std::string_view name);
  // The module that a function or constant lies in. Called for every delegate made, so it is quick.
  static Module& OfCode(const void* address);

  // The rest is for ModuleLoader, which calls it in this order. Code belongs to its module from Enter on, which is before
  // any of it runs, and until Leave.
  void Enter(const char* codeStart, const char* codeEnd);
  void List();
  void Unlist();
  // Delegates into the module do nothing from now on and let go of their targets.
  void CutDelegates();
  // One line for each class that has objects or boxed values left.
  std::vector<std::string> DescribeLeftovers() const;
  // Memory in which the core itself keeps addresses of the module.
  std::vector<const void*> GetOwnBlocks() const;
  void Leave();

 private:
  friend class Type;
  friend class detail::DelegateBase;
  friend void detail::Track(detail::Counts*, Object*, const Type&);
  friend void detail::ReleaseStrong(Object*);

  // The module of an address, null for the platform.
  static Module* FindUnloadable(const void* address);
  void Add(detail::ModuleEntry& entry);
  void Remove(detail::ModuleEntry& entry);
  void Add(const Type& type);

  Info _info;
  int32_t _hash;
  mutable std::mutex _lock;
  detail::ModuleEntry* _objects = nullptr;
  std::vector<const Type*> _types;  // all that its code described, also those that nobody looks up by name
  std::unordered_set<detail::ModuleBinding*> _bindings;
};

}  // namespace rt
