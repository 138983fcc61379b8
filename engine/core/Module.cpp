/*
 * Keeps the process-wide register of modules and finds the module for a name or a code address.
 * Enter and Leave fill and empty the table of address ranges that OfCode searches, while List and
 * Unlist do the same for the table behind All and Find; one shared lock guards both tables and the
 * dead marks. A separate lock in each module guards its linked list of living objects, which New
 * extends through Add and ReleaseStrong shortens through Remove. What is still in that list at
 * unloading shows up in DescribeLeftovers.
 */
#include "engine/core/Module.h"

#include <atomic>
#include <map>
#include <shared_mutex>

#include "engine/core/Delegate.h"
#include "engine/core/Describe.h"
#include "engine/core/TypeRegistry.h"

namespace rt {
namespace {

struct Code {
  const char* start;
  const char* end;
  Ref<Module> module;
};
struct Modules {
  std::shared_mutex lock;
  std::vector<Ref<Module>> listed;  // without the platform
  std::vector<Code> code;           // of the modules in memory
  std::unordered_set<int32_t> dead;
};
// Never deleted, so code that runs during static destruction can still use the tables.
Modules& Instance() {
  static Modules* modules = new Modules;
  return *modules;
}

// Around the code of all modules. Most addresses that are asked for lie outside, which is found without a lock.
std::atomic<const char*> lowest{nullptr};
std::atomic<const char*> highest{nullptr};

// Call it with the lock held exclusively. Ranges 0x1000-0x2000 and 0x5000-0x6000 give 0x1000 and
// 0x6000, so 0x3000 passes the quick test and is turned away only by the search. Without ranges
// both bounds are null and no address passes.
void FindBounds(const std::vector<Code>& code) {
  const char* low = code.empty() ? nullptr : code[0].start;
  const char* high = nullptr;
  for (const Code& each : code) {
    low = std::min(low, each.start);
    high = std::max(high, each.end);
  }
  lowest = low;
  highest = high;
}

}  // namespace

int32_t Module::HashOf(std::string_view name) {
  uint32_t hash = 2166136261u;
  // Bytes are taken as unsigned, so that names beyond ASCII hash alike whether or not char is
  // signed.
  for (unsigned char c : name) hash = (hash ^ c) * 16777619u;
  return hash == 0 ? 1 : static_cast<int32_t>(hash);
}

Module::Module(Info info) : _info(std::move(info)), _hash(HashOf(_info.name)) {}

// The view points into the module's own strings and must not outlive it. Of duplicate keys the
// first wins.
std::string_view Module::GetMetadata(std::string_view key) const {
  for (auto& [name, value] : _info.metadata) {
    if (name == key) return value;
  }
  return {};
}

std::vector<const Type*> Module::GetTypes() const { return TypeRegistry::Of(*this); }

const Type* Module::FindType(std::string_view fullName) const {
  for (const Type* type : GetTypes()) {
    if (type->GetFullName() == fullName) return type;
  }
  return nullptr;
}

void Module::SetDead(int32_t hash, bool dead) {
  std::unique_lock guard(Instance().lock);
  if (dead) Instance().dead.insert(hash);
  else Instance().dead.erase(hash);
}

bool Module::IsDead(int32_t hash) {
  std::shared_lock guard(Instance().lock);
  return Instance().dead.contains(hash);
}

Module& Module::Platform() {
  static Ref<Module>* platform = new Ref(New<Module>(Info{.name = "Kestrum", .fullName = "Kestrum", .metadata = {}}));
  return **platform;
}

std::vector<Ref<Module>> Module::All() {
  // Returns copies, so that callers can walk the modules without holding the lock.
  std::vector<Ref<Module>> all{&Platform()};
  std::shared_lock guard(Instance().lock);
  all.insert(all.end(), Instance().listed.begin(), Instance().listed.end());
  return all;
}

Ref<Module> Module::Find(std::string_view name) {
  for (Ref<Module>& module : All()) {
    if (module->GetName() == name) return module;
  }
  return {};
}

Module& Module::OfCode(const void* address) {
  Module* module = FindUnloadable(address);
  return module ? *module : Platform();
}

// Ends are exclusive. The plain pointer stays good after the lock is released because the table's
// entry holds a Ref until Leave.
Module* Module::FindUnloadable(const void* address) {
  if (address < lowest.load(std::memory_order_relaxed) || address >= highest.load(std::memory_order_relaxed))
    return nullptr;
  std::shared_lock guard(Instance().lock);
  for (const Code& code : Instance().code) {
    if (address >= code.start && address < code.end) return code.module.Get();
  }
  return nullptr;
}

void Module::Enter(const char* codeStart, const char* codeEnd) {
  std::unique_lock guard(Instance().lock);
  Instance().code.push_back({codeStart, codeEnd, this});
  FindBounds(Instance().code);
}

void Module::List() {
  std::unique_lock guard(Instance().lock);
  Instance().listed.push_back(this);
}

void Module::Unlist() {
  // From here on Refs to the module test false, yet they still compare by identity, which the
  // erase below relies on.
  MarkDestroyed();
  TypeRegistry::Remove(*this);
  for (const Type* type : _types) type->_memory->authoredLayout = nullptr;
  std::unique_lock guard(Instance().lock);
  std::erase(Instance().listed, Ref(this));
}

void Module::Leave() {
  for (const Type* type : _types) delete type->_memory;
  _types.clear();
  std::unique_lock guard(Instance().lock);
  std::erase_if(Instance().code, [this](const Code& code) { return code.module.Get() == this; });
  // Addresses left behind the end would pass for references to the next module that lies there.
  Instance().code.shrink_to_fit();
  FindBounds(Instance().code);
}

void Module::CutDelegates() {
  // Letting go of a target may end others, so each round takes one.
  for (detail::DelegateBase::Binding cut; detail::DelegateBase::CutOne(*this, cut);) cut.Release();
}

std::vector<Ref<Object>> Module::GetLiveObjects() const {
  // Declared before the guard so that it is destroyed after it: releasing a last Ref calls Remove,
  // which takes the same lock.
  std::vector<Ref<Object>> objects;
  std::lock_guard guard(_lock);
  for (detail::ModuleEntry* entry = _objects; entry; entry = entry->next) {
    // One whose last reference has just gone stays in the list until its thread comes here.
    if (detail::TryAddStrong(entry->object->_counts)) objects.push_back(Ref<Object>::Adopt(entry->object, entry->object));
  }
  return objects;
}

std::vector<std::string> Module::DescribeLeftovers() const {
  std::map<std::string, int> alive;
  // This finishes, temporary Refs included, before the lock is taken below; the mutex is not
  // recursive. Three living objects of a class Foo give "3 living Foo".
  for (const Ref<Object>& object : GetLiveObjects()) ++alive[std::string(object->GetType().GetFullName())];
  std::vector<std::string> lines;
  for (auto& [name, count] : alive) lines.push_back(std::to_string(count) + " living " + name);
  std::lock_guard guard(_lock);
  for (const Type* type : _types) {
    if (int count = type->_boxed) lines.push_back(std::to_string(count) + " boxed " + std::string(type->GetFullName()));
  }
  return lines;
}

std::vector<const void*> Module::GetOwnBlocks() const {
  std::vector<const void*> blocks{this, _types.data()};
  for (const Type* type : _types) blocks.push_back(type->_ancestors.data());
  return blocks;
}

void Module::Add(detail::ModuleEntry& entry) {
  std::lock_guard guard(_lock);
  entry.next = _objects;
  if (_objects) _objects->previous = &entry;
  _objects = &entry;
}

// An entry without a predecessor is the head, so the head itself moves on. ReleaseStrong calls
// this before the destructor, so entries found under the lock still have their memory.
void Module::Remove(detail::ModuleEntry& entry) {
  std::lock_guard guard(_lock);
  (entry.previous ? entry.previous->next : _objects) = entry.next;
  if (entry.next) entry.next->previous = entry.previous;
}

void Module::Add(const Type& type) {
  std::lock_guard guard(_lock);
  _types.push_back(&type);
}

RT_CLASS(Module);

}  // namespace rt
