#include "engine/core/Module.h"

#include <atomic>
#include <shared_mutex>

#include "engine/core/TypeRegistry.h"

namespace rt {
namespace {

struct Modules {
  std::shared_mutex lock;
  std::vector<Module*> loaded;  // without the platform
  std::atomic<size_t> count{0};
  std::unordered_set<int32_t> dead;
};
Modules& Instance() {
  static Modules* modules = new Modules;
  return *modules;
}

}  // namespace

int32_t Module::HashOf(std::string_view name) {
  uint32_t hash = 2166136261u;
  for (unsigned char c : name) hash = (hash ^ c) * 16777619u;
  return hash == 0 ? 1 : static_cast<int32_t>(hash);
}

Module::Module(Info info) : _info(std::move(info)), _hash(HashOf(_info.name)) {
  if (!IsUnloadable()) return;
  std::unique_lock guard(Instance().lock);
  Instance().loaded.push_back(this);
  Instance().count = Instance().loaded.size();
}

Module::~Module() {
  std::unique_lock guard(Instance().lock);
  std::erase(Instance().loaded, this);
  Instance().count = Instance().loaded.size();
}

std::string_view Module::GetMetadata(std::string_view key) const {
  for (auto& [name, value] : _info.metadata) {
    if (name == key) return value;
  }
  return {};
}

std::vector<const Type*> Module::GetTypes() const {
  if (IsUnloadable()) return TypeRegistry::Between(_info.codeStart, _info.codeEnd);
  std::vector<const Type*> types = TypeRegistry::All();
  std::erase_if(types, [this](const Type* type) { return &type->GetModule() != this; });
  return types;
}

const Type* Module::FindType(std::string_view fullName) const {
  for (const Type* type : GetTypes()) {
    if (type->GetFullName() == fullName) return type;
  }
  return nullptr;
}

std::vector<Ref<Object>> Module::GetLiveObjects() const {
  std::lock_guard guard(_lock);
  return {_live.begin(), _live.end()};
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
  static Module* platform = new Module({.name = "Kestrum", .fullName = "Kestrum"});
  return *platform;
}

std::vector<Module*> Module::All() {
  std::shared_lock guard(Instance().lock);
  std::vector<Module*> all{&Platform()};
  all.insert(all.end(), Instance().loaded.begin(), Instance().loaded.end());
  return all;
}

Module* Module::Find(std::string_view name) {
  for (Module* module : All()) {
    if (module->GetName() == name) return module;
  }
  return nullptr;
}

Module& Module::OfCode(const void* address) {
  if (Instance().count == 0) return Platform();
  std::shared_lock guard(Instance().lock);
  for (Module* module : Instance().loaded) {
    if (address >= module->_info.codeStart && address < module->_info.codeEnd) return *module;
  }
  return Platform();
}

void Module::Track(Object* object) {
  std::lock_guard guard(_lock);
  _live.insert(object);
}

void Module::Untrack(Object* object) {
  Module& module = object->GetType().GetModule();
  std::lock_guard guard(module._lock);
  module._live.erase(object);
}

}  // namespace rt
