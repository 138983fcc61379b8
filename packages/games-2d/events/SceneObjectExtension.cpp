/*
 * Joins scene objects to listeners, to their Lua scripts and to free Lua tables. Listener calls go
 * through a relay component on the object, which adding creates and removing merely looks up.
 * Script searches first gather components from the object, its children or its parents, then pass
 * them through Select, which drops those without a table or with another name. The free tables
 * live in one dictionary shared by the whole program, and the code that empties it takes entries
 * out before it lets them go.
 */
#include "games-2d/events/SceneObjectExtension.h"

#include "engine/core/StateReset.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaEnvironment.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/ILuaBehaviour.h"

namespace Kestrum::Framework::ExtensionMethods {
namespace {

using Luas::ILuaBehaviour;
using Tables = SceneObjectExtension::Tables;
using Name = SceneObjectExtension::Name;

// Objects hash by address, so renaming one does not lose its entry. Other values hash by their
// text: a number and a text that read alike share a bucket, and the equality of rt::Box decides
// between them.
struct HashBox {
  size_t operator()(const rt::Box& box) const {
    const rt::Object* object = box.GetObject();
    return object ? std::hash<const void*>()(object) : std::hash<std::string>()(box.ToString());
  }
};
std::unordered_map<rt::Box, rt::Ref<rt::LuaTable>, HashBox> dictionary;
// The exchange leaves an empty map in place before the old tables are released, so code that runs
// as they die does not meet a half-cleared map. Unlike DeleteAllLuaData, this does not call
// Dispose.
const rt::StateReset reset([] { std::exchange(dictionary, {}); });

// No name fits any script, while an empty text is still compared as a name. A script at
// "Game/Ball.lua" whose module is "Game.Ball" answers to "Ball" and to "Game.Ball", but not to
// "Game".
bool Matches(ILuaBehaviour& script, const Name& name) {
  if (!name || *name == rt::Path::GetFileNameWithoutExtension(script.GetLuaPath())) return true;
  // Dots part the folders of a module's name.
  const std::string file = script.GetFileName();
  // Without a dot, rfind gives npos, and adding 1 wraps it to 0, so the whole name is compared.
  return *name == file || *name == file.substr(file.rfind('.') + 1);
}

// Keeps the order of the scripts given, so the caller's way of gathering them decides which one is
// first.
Tables Select(const std::vector<rt::Ref<ILuaBehaviour>>& scripts, const Name& name, bool isFirstEnough) {
  Tables tables;
  for (const rt::Ref<ILuaBehaviour>& script : scripts) {
    // A component without a script has no table, nor has one that has never been active.
    const rt::Ref<rt::LuaTable> table = script->GetLuaTable();
    // A script without a table is passed over and does not end the search, so a later one of the
    // same name can still be found.
    if (!table || !Matches(*script, name)) continue;
    tables.push_back(table);
    if (isFirstEnough) break;
  }
  return tables;
}

rt::Ref<rt::LuaTable> First(const std::vector<rt::Ref<ILuaBehaviour>>& scripts, const Name& name) {
  const Tables tables = Select(scripts, name, true);
  return tables.empty() ? nullptr : tables.front();
}

// Starts at the object itself and climbs to the root, so the nearest script comes first. An
// inactive object is skipped, but the climb goes on: below an active root, an inactive parent and
// its child give nothing, and the root's scripts are still found.
std::vector<rt::Ref<ILuaBehaviour>> FindInParent(const rt::Ref<rt::SceneObject>& obj, bool includeInactive) {
  std::vector<rt::Ref<ILuaBehaviour>> scripts;
  for (rt::Ref<rt::Transform> up = obj->GetTransform(); up; up = up->GetParent()) {
    if (includeInactive || up->GetSceneObject()->GetActiveInHierarchy())
      std::ranges::move(up->GetComponents<ILuaBehaviour>(), std::back_inserter(scripts));
  }
  return scripts;
}

}  // namespace

// Removing a listener does not create a relay, and the relay stays on the object after its last
// listener has gone. To remove one, pass a listener equal to the one added.
#define DEFINE_PAIR(Handle, UnHandle, Relay, Event)                                                                  \
  void SceneObjectExtension::Handle(const Object& obj, Events::MonoEvents::Relay::Event::Listener action) {          \
    obj->GetOrAddComponent<Events::MonoEvents::Relay>()->Get##Event()->AddListener(std::move(action));               \
  }                                                                                                                  \
  void SceneObjectExtension::UnHandle(const Object& obj, const Events::MonoEvents::Relay::Event::Listener& action) { \
    if (const auto relay = obj->GetComponent<Events::MonoEvents::Relay>())                                           \
      relay->Get##Event()->RemoveListener(action);                                                                   \
  }
// The same list declares these functions in the header, so a new pair is entered there once and
// gets both its declaration and its body.
KESTRUM_RELAYS(DEFINE_PAIR)
#undef DEFINE_PAIR

rt::Ref<rt::LuaTable> SceneObjectExtension::GetLuaTable(const Object& obj, const Name& name) {
  return First(obj->GetComponents<ILuaBehaviour>(), name);
}
Tables SceneObjectExtension::GetLuaTables(const Object& obj, const Name& name) {
  return Select(obj->GetComponents<ILuaBehaviour>(), name, false);
}
rt::Ref<rt::LuaTable> SceneObjectExtension::GetLuaTableInChildren(const Object& obj, const Name& name,
                                                                  Flag includeInactive) {
  return First(obj->GetComponentsInChildren<ILuaBehaviour>(includeInactive.value_or(false)), name);
}
Tables SceneObjectExtension::GetLuaTablesInChildren(const Object& obj, const Name& name, Flag includeInactive) {
  return Select(obj->GetComponentsInChildren<ILuaBehaviour>(includeInactive.value_or(false)), name, false);
}
rt::Ref<rt::LuaTable> SceneObjectExtension::GetLuaTableInParent(const Object& obj, const Name& name,
                                                                Flag includeInactive) {
  return First(FindInParent(obj, includeInactive.value_or(false)), name);
}
Tables SceneObjectExtension::GetLuaTablesInParent(const Object& obj, const Name& name, Flag includeInactive) {
  return Select(FindInParent(obj, includeInactive.value_or(false)), name, false);
}

bool SceneObjectExtension::HasLuaData(const rt::Box& obj) { return dictionary.contains(obj); }

rt::Ref<rt::LuaTable> SceneObjectExtension::GetLuaData(const rt::Box& obj) {
  if (obj.IsEmpty()) throw rt::ArgumentNullException("obj");
  // The search comes before the check for running Lua, so a table that exists can be fetched
  // without it.
  if (const auto found = dictionary.find(obj); found != dictionary.end()) return found->second;
  if (!App::RunningLua::LuaEnvInstance) throw rt::InvalidOperationException("No Lua scripts are running");
  // The right side of the assignment runs first. If NewTable throws, no entry with an empty table
  // is left behind.
  return dictionary[obj] = App::RunningLua::LuaEnvInstance->NewTable();
}

// A value without a table is ignored. The extracted entry keeps its table referenced until Dispose
// has returned.
void SceneObjectExtension::DeleteLuaData(const rt::Box& obj) {
  // The entry goes first: what dies with the table may come back here.
  if (const auto entry = dictionary.extract(obj)) entry.mapped()->Dispose();
}

// The keys are gathered first, because erasing inside the loop would break its iterator. Texts and
// numbers hold no object, so their tables stay until they are deleted by key or with all the
// others.
void SceneObjectExtension::DeleteDieLuaData() {
  std::vector<rt::Box> dead;
  for (const auto& [key, table] : dictionary) {
    if (key.GetObject() && key.GetObject()->IsDestroyed()) dead.push_back(key);
  }
  for (const rt::Box& key : dead) DeleteLuaData(key);
}

// The loop walks the old map, which has already been swapped out. A table made while another is
// being disposed lands in the new map and survives this call.
void SceneObjectExtension::DeleteAllLuaData() {
  for (const auto& [key, table] : std::exchange(dictionary, {})) table->Dispose();
}

}  // namespace Kestrum::Framework::ExtensionMethods
