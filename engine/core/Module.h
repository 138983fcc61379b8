#pragma once
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/core/Object.h"

namespace rt {

// A body of code with its classes: the platform itself, or a game that was loaded at run time. Its number stays the
// same as long as its name does, so that marks on a module outlive it.
class Module {
 public:
  struct Info {
    std::string name;      // "Hotfix_hall"
    std::string fullName;  // with version and the like
    std::vector<std::pair<std::string, std::string>> metadata;  // "AppId", "SegmentName"
    const char* codeStart = nullptr;  // empty for the platform
    const char* codeEnd = nullptr;
  };
  explicit Module(Info info);
  ~Module();
  Module(const Module&) = delete;

  const std::string& GetName() const { return _info.name; }
  const std::string& GetFullName() const { return _info.fullName; }
  // Never zero.
  int32_t GetHash() const { return _hash; }
  std::string_view GetMetadata(std::string_view key) const;  // "" where missing
  bool IsUnloadable() const { return _info.codeStart; }

  // Its classes in the order of registration, and one by full name.
  std::vector<const Type*> GetTypes() const;
  const Type* FindType(std::string_view fullName) const;

  // Objects of its classes that are alive.
  std::vector<Ref<Object>> GetLiveObjects() const;

  // Marks by number and by name; a module without a mark is alive. They outlive the module.
  static void SetDead(int32_t hash, bool dead);
  static bool IsDead(int32_t hash);
  static int32_t HashOf(std::string_view name);

  // The platform's own code. Everything that was not loaded at run time belongs to it.
  static Module& Platform();
  // All loaded ones in the order of loading, the platform first.
  static std::vector<Module*> All();
  static Module* Find(std::string_view name);
  // The module that a function or constant lies in. Called for every delegate made, so it is quick.
  static Module& OfCode(const void* address);

 private:
  friend void detail::Track(Object*, const Type&);
  friend void detail::ReleaseStrong(Object*);
  void Track(Object* object);
  static void Untrack(Object* object);

  Info _info;
  int32_t _hash;
  mutable std::mutex _lock;
  std::unordered_set<Object*> _live;
};

}  // namespace rt
