#pragma once
#include "services-2d/luabundle/LuaPath.h"

namespace Tovu::LuaBundle {

// The script folders of the loaded sub-apps, one for each id, in which Lua's loaders look. Main thread only.
//
//   LuaScriptPathManager::GetInstance()->AddLuaPath(catalogFolder, "farm");
//   auto script = LuaScriptPathManager::GetInstance()->GetLuaBytes("farm/Main.lua");
class LuaScriptPathManager : public rt::Object {
  RT_OBJECT(LuaScriptPathManager)
  static rt::Ref<LuaScriptPathManager> GetInstance();

  // These register the folder "LuaScripts", or `folderPath`, inside the path. A missing folder is passed over, and a
  // second one of an id with a warning. A damaged one throws, and nothing is registered.
  void AddLuaPath(const std::string& path, const std::string& subAppId);
  void AddLuaPath(const std::string& path, const std::string& subAppId, bool useStreamingAssetsPath);
  void AddLuaPath(const std::string& path, const std::string& subAppId, bool useStreamingAssetsPath,
                  const std::string& folderPath);
  void RemoveLuaPath(const std::string& subAppId);
  void AddLuaPathForLua(const std::string& path, const std::string& subAppId) { AddLuaPath(path, subAppId); }
  void RemoveLuaPathForLua(const std::string& subAppId) { RemoveLuaPath(subAppId); }
  void Clear();

  // Returns the plain script, or none. The first folder that lists the name answers, whatever it finds. Folders are
  // asked in the order of registration, but one that comes after a removal takes the freed place.
  std::optional<rt::Bytes> GetLuaBytes(const std::string& luaPath);

 private:
  std::vector<rt::Ref<LuaPath>>::iterator Find(const std::string& subAppId);

  std::vector<rt::Ref<LuaPath>> _places;  // a freed one is null
  std::vector<size_t> _freed;             // the last is taken first
};

}  // namespace Tovu::LuaBundle
