#pragma once
#include "services-2d/luabundle/LuaReaders.h"

namespace Tovu::LuaBundle {

// The map's first form.
struct LuaAssetMapV100 {
  RT_RECORD(LuaAssetMapV100)
  std::string Version = "1.0.0";
  bool IsEncode = false;
  bool IsCacheLua = false;
  std::vector<std::string> LuaPaths;
};

// The JSON file "AssetsMap.bytes", which lists the scripts of a folder and says how they are stored.
class LuaAssetMap {
 public:
  RT_RECORD(LuaAssetMap)
  // Reads the present form, or the first one where that lists no script. Throws FormatException for what is no JSON.
  static LuaAssetMap Parse(std::string_view text);

  const std::string& GetVersion() const { return m_version; }
  void SetVersion(std::string version) { m_version = std::move(version); }
  // Nothing acts on this flag.
  bool GetIsEncoded() const { return m_isEncoded; }
  void SetIsEncoded(bool value) { m_isEncoded = value; }
  // Up to version 1.0.1, tells whether the scripts are in the bundle or separate files.
  bool GetIsLuaBin() const { return m_isLuaBin; }
  void SetIsLuaBin(bool value) { m_isLuaBin = value; }
  // From version 1.0.2 on, tells which reader serves the folder.
  LuaLoadType GetLuaLoadType() const { return m_luaLoadType; }
  void SetLuaLoadType(LuaLoadType type) { m_luaLoadType = type; }
  // In version 1.0.0, tells the cipher of the whole folder.
  ESecurity GetWorldLevel() const { return m_worldLevel; }
  void SetWorldLevel(ESecurity level) { m_worldLevel = level; }

  // Returns names like "a/b.lua", in the order of the bundle's entries.
  const std::vector<std::string>& GetLuaPaths() const { return m_luaPaths; }
  void SetLuaPaths(std::vector<std::string> values) { m_luaPaths = std::move(values); }
  // Does nothing for a name that is listed.
  void AddLuaPath(const std::string& path);
  bool RemoveLuaPath(const std::string& path) { return std::erase(m_luaPaths, path) > 0; }

 private:
  std::string m_version = "1.0.0";
  bool m_isEncoded = false;
  bool m_isLuaBin = false;
  LuaLoadType m_luaLoadType = LuaLoadType::LuaBinMemoryCache;
  ESecurity m_wolrdLevel = ESecurity::None;  // an older key, which has no effect
  ESecurity m_worldLevel = ESecurity::None;
  std::vector<std::string> m_luaPaths;
};

}  // namespace Tovu::LuaBundle
