#include "games-2d/lua/LuaScriptManager.h"

#include "engine/core/Describe.h"

namespace Kestrum::Framework::Luas {

RT_CLASS(LuaGroup, RT_FIELD(Id), RT_FIELD(LuaScripts), RT_FIELD(IsKeep));
RT_CLASS(LuaScriptManager);

std::vector<std::string> LuaScriptManager::GroupIdKeys() const {
  std::vector<std::string> ids;
  for (const auto& [id, group] : _luaGroups) ids.push_back(id);
  return ids;
}

std::optional<rt::Bytes> LuaScriptManager::GetLuaCache(const std::string& luaPath, const std::string& groupId) const {
  for (const auto& [id, group] : _luaGroups) {
    if (!groupId.empty() && id != groupId) continue;
    const auto found = group->LuaScripts.find(luaPath);
    if (found != group->LuaScripts.end()) return found->second;
  }
  return std::nullopt;
}

LuaScriptManager::Group LuaScriptManager::CreatLuaGroup(const std::string& groupId, bool isKeep) {
  if (Group group = GetLuaGroup(groupId)) return group;
  Group group = rt::New<LuaGroup>();
  group->Id = groupId;
  group->IsKeep = isKeep;
  return _luaGroups[groupId] = group;
}

LuaScriptManager::Group LuaScriptManager::GetLuaGroup(const std::string& groupId) const {
  const auto found = _luaGroups.find(groupId);
  return found == _luaGroups.end() ? nullptr : found->second;
}

void LuaScriptManager::AddLuaCache(const std::string& luaPath, rt::Bytes bytes, const std::string& groupId) {
  CreatLuaGroup(groupId, false)->LuaScripts[luaPath] = std::move(bytes);
}

void LuaScriptManager::RemoveLuaCache(const std::string& luaPath, const std::string& groupId) {
  for (const auto& [id, group] : _luaGroups) {
    if (groupId.empty() || id == groupId) group->LuaScripts.erase(luaPath);
  }
}

void LuaScriptManager::RemoveLuaCacheGroups(const std::vector<std::string>& groupIds) {
  for (const std::string& id : groupIds) _luaGroups.erase(id);
}

void LuaScriptManager::ClearLuaCacheGroup(bool isClearKeep) {
  for (const std::string& id : GroupIdKeys()) {
    if (isClearKeep || !_luaGroups[id]->IsKeep) _luaGroups.erase(id);
  }
}

}  // namespace Kestrum::Framework::Luas
