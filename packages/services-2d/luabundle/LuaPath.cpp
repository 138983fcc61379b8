#include "services-2d/luabundle/LuaPath.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/crypto/Cipher.h"
#include "engine/files/Path.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/luabundle/LuaBinUtil.h"

namespace Tovu::LuaBundle {

RT_CLASS(LuaPath, RT_GETTER(RootDirectory), RT_GETTER(SubappID), RT_GETTER(UseStreamingAssetsPath));

namespace {

using ::Kestrum::Framework::Base::Security::Cryptography::CryptographCache;
using ::Kestrum::Framework::Base::Security::Cryptography::IDecryptor;

const rt::Version kTypedScripts(1, 0, 1);
const rt::Version kChosenReader(1, 0, 2);

void LogError(const std::string& text) { ::Kestrum::Log::LogManager::GetLogger<LuaPath>()->Error(text); }

std::unordered_map<std::string, int> MakeNameTable(const std::vector<std::string>& names) {
  std::unordered_map<std::string, int> table;
  for (const std::string& name : names) {
    if (!table.emplace(name, int(table.size())).second)
      throw rt::ArgumentException("the map of scripts lists a name twice: " + name);
  }
  return table;
}

// A folder with one cipher for all may hold plain scripts among the enciphered ones.
rt::Bytes DecipherOrKeep(IDecryptor& decryptor, const rt::Bytes& stored) {
  try {
    return decryptor.Decrypt(stored).value_or(stored);
  } catch (const rt::CryptographicException&) {
    return stored;
  }
}

}  // namespace

LuaPath::LuaPath(std::string rootDirectory, std::string subappID, bool useStreamingAssets)
    : _rootDirectory(std::move(rootDirectory)),
      _subappID(std::move(subappID)),
      _useStreamingAssets(useStreamingAssets) {
  rt::Ref<IFileOperations> files = LuaBinUtil::GetFileOps();
  const std::string mapPath = rt::Path::Combine(_rootDirectory, LuaBinUtil::AssetsMapFileName);
  if (files->FileExists(mapPath, useStreamingAssets))
    OpenWithMap(LuaAssetMap::Parse(files->ReadAllText(mapPath, useStreamingAssets)));
  else
    _names =
        MakeNameTable(files->GetFiles(_rootDirectory, useStreamingAssets, "*.lua", rt::Directory::Search::AllBelow));
}

void LuaPath::OpenWithMap(const LuaAssetMap& map) {
  _version = rt::Version::Parse(map.GetVersion());
  if (_version > kTypedScripts) {
    auto create = _version == kChosenReader ? &LuaLoaderFactory::CreateLoaderV102 : &LuaLoaderFactory::CreateLoader;
    _loader = create(map.GetLuaLoadType(), _rootDirectory, _useStreamingAssets);
    _loader->LuaFilepathDictionary = MakeNameTable(map.GetLuaPaths());
    return;
  }
  _folderDecryptor = CryptographCache::GetDecryptor(map.GetWorldLevel());
  _isCacheLua = map.GetIsLuaBin();
  _isEncode = map.GetIsEncoded();
  _luaBin = rt::New<LuaBin>();
  _luaBin->ReadBinaryData(_rootDirectory, LuaBinUtil::OLD_FILE_NAME, _useStreamingAssets, false);
  _names = MakeNameTable(map.GetLuaPaths());
}

bool LuaPath::FileExists(const std::string& path) const {
  return _names.contains(path) || (_loader && _loader->FileExists(path));
}

std::optional<rt::Bytes> LuaPath::GetLuaBytes(const std::string& luaPath) {
  return GetLuaBytesWithSecurityType(luaPath).Bytes;
}

LuaScriptData LuaPath::GetLuaBytesWithSecurityType(const std::string& luaPath) {
  if (_loader) return Decipher(_loader->GetSecurityScriptByPath(luaPath), luaPath);
  if (!_version) {
    if (!FileExists(luaPath)) return {};
    return {LuaBinUtil::GetFileOps()->ReadAllBytes(luaPath, _useStreamingAssets)};
  }
  std::optional<rt::Bytes> stored = ReadOld(luaPath);
  if (_version == kTypedScripts) return Decipher(LuaScriptData::Of(std::move(stored)), luaPath);
  if (stored && _folderDecryptor) return {DecipherOrKeep(*_folderDecryptor, *stored)};
  return {std::move(stored)};
}

std::optional<rt::Bytes> LuaPath::ReadOld(const std::string& luaPath) {
  if (_isCacheLua && _names.contains(luaPath)) return _luaBin->GetScriptByIndex(_names.at(luaPath));
  auto bytes = rt::New<LuaDirectoryLoader>(_rootDirectory, _useStreamingAssets)->GetScriptByPath(luaPath);
  if (!bytes) LogError("Lua文件缺失：" + rt::Path::Combine(_rootDirectory, luaPath));
  return bytes;
}

LuaScriptData LuaPath::Decipher(LuaScriptData script, const std::string& luaPath) const {
  auto decryptor = CryptographCache::GetDecryptor(script.SecurityType);
  if (!decryptor) return {std::move(script.Bytes)};
  script.Bytes = decryptor->Decrypt(script.Bytes.value());
  if (!script.Bytes) LogError("the script " + luaPath + " of " + _subappID + " is damaged or belongs to another key");
  return script;
}

void LuaPath::Dispose() {
  if (_loader) _loader->Dispose();
}

}  // namespace Tovu::LuaBundle
