#pragma once
#include "engine/text/Version.h"
#include "services-2d/luabundle/LuaAssetMap.h"

namespace Tovu::LuaBundle {

// One sub-app's folder of scripts, which it serves deciphered. The version of the folder's map says how:
//
//   1.0.0   "Lua.bin" or separate files, with one cipher for all
//   1.0.1   the same, with a cipher for each script
//   1.0.2   the map names the reader
//   1.0.3   the same, and the bundle is "Lua.bundle"
//
// A folder without a map lists its ".lua" files by their full paths, and serves them as they are.
class LuaPath : public rt::Object {
  RT_OBJECT(LuaPath)
  // Reads the map and the bundle's index. Throws when either is damaged, and when the bundle is missing, which up to
  // version 1.0.1 must be there even if the scripts are separate files.
  LuaPath(std::string rootDirectory, std::string subappID, bool useStreamingAssets);

  const std::string& GetRootDirectory() const { return _rootDirectory; }
  const std::string& GetSubappID() const { return _subappID; }
  bool GetUseStreamingAssetsPath() const { return _useStreamingAssets; }
  bool IsCacheLua() const { return _isCacheLua; }
  bool IsEncode() const { return _isEncode; }
  // Returns the reader, which folders have from version 1.0.2 on.
  const rt::Ref<ILuaPathLoader>& GetLuaPathLoader() const { return _loader; }

  // Tells whether the folder lists the script.
  bool FileExists(const std::string& path) const;
  // Returns none for a script that is missing or does not decipher.
  std::optional<rt::Bytes> GetLuaBytes(const std::string& luaPath);
  // Also tells which cipher of the script's own was undone.
  LuaScriptData GetLuaBytesWithSecurityType(const std::string& luaPath);
  void Dispose();

 private:
  void OpenWithMap(const LuaAssetMap& map);
  // Reads from "Lua.bin" or a separate file, as folders up to version 1.0.1 do.
  std::optional<rt::Bytes> ReadOld(const std::string& luaPath);
  LuaScriptData Decipher(LuaScriptData script, const std::string& luaPath) const;

  const std::string _rootDirectory;
  const std::string _subappID;
  const bool _useStreamingAssets;
  bool _isCacheLua = false;
  bool _isEncode = false;
  std::optional<rt::Version> _version;  // absent without a map
  rt::Ref<LuaBin> _luaBin;
  rt::Ref<::Kestrum::Framework::Base::Security::Cryptography::IDecryptor> _folderDecryptor;
  std::unordered_map<std::string, int> _names;  // of folders without a reader
  rt::Ref<ILuaPathLoader> _loader;
};

}  // namespace Tovu::LuaBundle
