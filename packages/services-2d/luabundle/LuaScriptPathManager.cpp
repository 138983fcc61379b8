#include "services-2d/luabundle/LuaScriptPathManager.h"

#include "engine/core/StateReset.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaExport.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/luabundle/LuaBinUtil.h"

namespace {
using Text = const std::string&;
}
RT_CLASS(Tovu::LuaBundle::LuaScriptPathManager, RT_METHOD(GetInstance),
         RT_OVERLOAD(AddLuaPath, void (Self::*)(Text, Text)), RT_OVERLOAD(AddLuaPath, void (Self::*)(Text, Text, bool)),
         RT_OVERLOAD(AddLuaPath, void (Self::*)(Text, Text, bool, Text)), RT_METHOD(RemoveLuaPath),
         RT_METHOD(AddLuaPathForLua), RT_METHOD(RemoveLuaPathForLua), RT_METHOD(Clear), RT_METHOD(GetLuaBytes));
RT_LUA(Tovu::LuaBundle::LuaScriptPathManager);

namespace Tovu::LuaBundle {
namespace {

rt::Ref<LuaScriptPathManager> instance;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { instance = nullptr; });

auto Logger() { return ::Kestrum::Log::LogManager::GetLogger<LuaScriptPathManager>(); }

}  // namespace

rt::Ref<LuaScriptPathManager> LuaScriptPathManager::GetInstance() {
  if (!instance) instance = rt::New<LuaScriptPathManager>();
  return instance;
}

void LuaScriptPathManager::AddLuaPath(const std::string& path, const std::string& subAppId) {
  AddLuaPath(path, subAppId, LuaBinUtil::GetFileOps()->IsStreamingAssetPath(path));
}

void LuaScriptPathManager::AddLuaPath(const std::string& path, const std::string& subAppId,
                                      bool useStreamingAssetsPath) {
  AddLuaPath(path, subAppId, useStreamingAssetsPath, "LuaScripts");
}

void LuaScriptPathManager::AddLuaPath(const std::string& path, const std::string& subAppId, bool useStreamingAssetsPath,
                                      const std::string& folderPath) {
  const std::string folder = rt::Path::Combine(path, folderPath);
  if (!LuaBinUtil::GetFileOps()->DirectoryExists(folder, useStreamingAssetsPath)) return;
  Logger()->DebugFormat("UpdateLuaPath: path: {0} subAppId:{1} UseStreamingAssetsPath:{2}", folder, subAppId,
                        useStreamingAssetsPath);
  auto record = rt::New<LuaPath>(folder, subAppId, useStreamingAssetsPath);
  if (Find(subAppId) != _places.end()) return Logger()->Warn("添加重复的SubAppId: " + subAppId);
  if (_freed.empty()) {
    _places.push_back(record);
  } else {
    _places[_freed.back()] = record;
    _freed.pop_back();
  }
  Logger()->Debug("Added new LuaPath for subAppId: " + subAppId);
}

void LuaScriptPathManager::RemoveLuaPath(const std::string& subAppId) {
  auto place = Find(subAppId);
  if (place == _places.end()) return;
  const rt::Ref<LuaPath> removed = std::exchange(*place, nullptr);
  _freed.push_back(place - _places.begin());
  Logger()->Debug("Removed LuaPath for subAppId: " + subAppId);
}

void LuaScriptPathManager::Clear() {
  _places.clear();
  _freed.clear();
}

std::optional<rt::Bytes> LuaScriptPathManager::GetLuaBytes(const std::string& luaPath) {
  for (rt::Ref<LuaPath> record : _places) {
    if (record && record->FileExists(luaPath)) return record->GetLuaBytes(luaPath);
  }
  return std::nullopt;
}

std::vector<rt::Ref<LuaPath>>::iterator LuaScriptPathManager::Find(const std::string& subAppId) {
  return std::ranges::find_if(_places, [&](const auto& record) { return record && record->GetSubappID() == subAppId; });
}

}  // namespace Tovu::LuaBundle
