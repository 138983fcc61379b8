#include "games-2d/lua/loaders/LuaLoaders.h"

#include "engine/assets/Assets.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/files/File.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/luabundle/LuaScriptPathManager.h"

namespace Kestrum::Framework::Luas::Loaders {

RT_CLASS(LoaderBase);
RT_CLASS(PathLoaderBase, RT_BASES(LoaderBase));
RT_CLASS(FileLoader, RT_BASES(PathLoaderBase));
RT_CLASS(CacheLoader, RT_BASES(PathLoaderBase));
RT_CLASS(AddressableLoader, RT_BASES(PathLoaderBase));
RT_CLASS(DirectoryLoader, RT_BASES(PathLoaderBase));
RT_CLASS(DecodableLoader, RT_BASES(LoaderBase));

using ::Kestrum::Modules::Addressable::AddressablesManager;
using ::Kestrum::Modules::Addressable::AysncLoaderManger;

PathLoaderBase::PathLoaderBase(std::string prefix, std::string suffix)
    : prefix(std::move(prefix)), suffix(std::move(suffix)) {
  std::string& folder = this->prefix;
  std::replace(folder.begin(), folder.end(), '\\', '/');
  if (!folder.empty() && !folder.ends_with('/')) folder += '/';
}

std::string PathLoaderBase::GetFullname(const std::string& className) const {
  std::string path = prefix + className;
  std::replace(path.begin(), path.end(), '.', '/');
  return path + suffix;
}

bool FileLoader::HasBOMFlag(rt::ByteView data) {
  return data.size() > 2 && data[0] == 0xEF && data[1] == 0xBB && data[2] == 0xBF;
}

rt::Bytes FileLoader::WithoutMark(rt::Bytes data) {
  if (HasBOMFlag(data)) data.erase(data.begin(), data.begin() + 3);
  return data;
}

Script FileLoader::OnLoad(std::string& path) {
  const std::string file = GetFullname(path);
  if (rt::File::Exists(file)) {
    path = file;
    return WithoutMark(rt::File::ReadAllBytes(file));
  }
  if (path.starts_with("GameEngine") || path.starts_with("MainGame")) rt::LogWarning("can't found  " + path);
  return std::nullopt;
}

Script CacheLoader::OnLoad(std::string& path) {
  path = GetFullname(path);
  const rt::Ref<rt::TextAsset> text = AysncLoaderManger::GetInstance()->GetLuaCache(path);
  return text ? Script(text->GetBytes()) : std::nullopt;
}

Script AddressableLoader::OnLoad(std::string& path) {
  path = GetFullname(path);
  const rt::Ref<rt::AssetLocation> location = AddressablesManager::LoadResourceLocation<rt::TextAsset>(path);
  if (!location) return std::nullopt;
  const rt::Ref<rt::AssetHandle> handle = rt::Assets::LoadAsync<rt::TextAsset>(location);
  handle->WaitForCompletion();
  const auto text = handle->GetResult<rt::TextAsset>();
  if (!text) {
    handle->Release();
    return std::nullopt;
  }
  const rt::Bytes script = text->GetBytes();
  AysncLoaderManger::GetInstance()->AddLuaCache(path, text);
  return script;
}

Script DirectoryLoader::OnLoad(std::string& path) {
  path = GetFullname(path);
  return Tovu::LuaBundle::LuaScriptPathManager::GetInstance()->GetLuaBytes(path);
}

Script DecodableLoader::OnLoad(std::string& path) {
  const Script script = loader(path);
  return script ? decryptor->Decrypt(*script) : std::nullopt;
}

}  // namespace Kestrum::Framework::Luas::Loaders
