#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/crypto/Bytes.h"
#include "services-2d/base/Singleton.h"

namespace Kestrum::Framework::Luas {

class LuaGroup : public rt::Object {
  RT_OBJECT(LuaGroup)
  std::string Id;
  rt::OrderedMap<std::string, rt::Bytes> LuaScripts;  // by their paths
  bool IsKeep = false;                                // stays when a launch clears the groups
};

// Keeps scripts in memory, in groups that are named after the asset maps that list them. Main thread only.
//
//   LuaScriptManager::GetInstance()->AddLuaCache("Common.Cards", bytes, mapKey);
class LuaScriptManager : public Base::Singleton::Singleton<LuaScriptManager> {
  RT_OBJECT(LuaScriptManager)
  using Group = rt::Ref<LuaGroup>;

  bool HasGroupIds(const std::string& groupId) const { return _luaGroups.contains(groupId); }
  std::vector<std::string> GroupIdKeys() const;
  // Searches the group, or without an id all of them, the oldest first.
  std::optional<rt::Bytes> GetLuaCache(const std::string& luaPath, const std::string& groupId = "") const;
  // A group that exists is returned as it is, its keep flag included.
  Group CreatLuaGroup(const std::string& groupId, bool isKeep);
  Group GetLuaGroup(const std::string& groupId) const;
  // Replaces a script of that path. A missing group is made.
  void AddLuaCache(const std::string& luaPath, rt::Bytes bytes, const std::string& groupId);
  // Without an id the script goes from every group. The groups stay.
  void RemoveLuaCache(const std::string& luaPath, const std::string& groupId = "");
  void RemoveLuaCacheGroups(const std::vector<std::string>& groupIds);
  void RemoveLuaCacheGroup(const std::string& groupId) { _luaGroups.erase(groupId); }
  void ClearLuaCacheGroup(bool isClearKeep);
  void Dispose() override { ClearLuaCacheGroup(true); }

 private:
  rt::OrderedMap<std::string, Group> _luaGroups;
};

}  // namespace Kestrum::Framework::Luas
