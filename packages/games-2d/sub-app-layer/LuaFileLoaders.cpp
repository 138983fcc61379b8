#include "games-2d/sub-app-layer/LuaFileLoaders.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "engine/crypto/Signature.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "games-2d/framework/Global.h"
#include "games-2d/lua/LuaManager.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"

namespace Kestrum::Modules::SubAppSys {

RT_CLASS(ModuleFolderLoader, RT_BASES(Framework::Luas::Loaders::FileLoader));
RT_CLASS(LuaHotFixFileLoader, RT_BASES(ModuleFolderLoader));
RT_CLASS(SubAppFileLoader, RT_BASES(ModuleFolderLoader));

using Files = App::SubAppManageUtil;
using Framework::App::RunningModule;
using Framework::Luas::LuaManager;

static rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<LuaHotFixFileLoader>(); }

[[maybe_unused]] static const bool areKnown = [] {
  auto& neighbours = LuaManager::GetNeighbours();
  neighbours.makeHotFixLoader = [](const std::string& folder) -> rt::Ref<Framework::Luas::Loaders::LoaderBase> {
    return rt::New<LuaHotFixFileLoader>("Assets/", ".lua", folder);
  };
  neighbours.makeSubAppFileLoader = []() -> rt::Ref<Framework::Luas::Loaders::LoaderBase> {
    return rt::New<SubAppFileLoader>("Assets/", ".lua");
  };
  return true;
}();

rt::Bytes ModuleFolderLoader::GetBytes(const std::string& text) {
  rt::Bytes bytes;
  for (const char16_t unit : rt::ToUtf16(text)) {
    bytes.push_back(uint8_t(unit));
    bytes.push_back(uint8_t(unit >> 8));
  }
  return bytes;
}

std::string ModuleFolderLoader::GetCandidate(const std::string& name, const std::string& moduleFolder) const {
  return moduleFolder + "/" + GetFullname(name).substr(prefix.size());
}

// ---- Patches

LuaHotFixFileLoader::LuaHotFixFileLoader(std::string prefix, std::string suffix, std::string path)
    : ModuleFolderLoader(std::move(prefix), std::move(suffix)), hotFixPath(std::move(path)) {
  if (!rt::Directory::Exists(hotFixPath)) return;
  const rt::ScriptFiles::OwnWork work;  // it is the host that names the folder
  hotFixFileCaches = Files::GetFiles(hotFixPath, false, "*.lua", Files::Search::AllBelow);
  std::string module = RunningModule::CurrentModuleKey;
  if (module == "__dev__") module = App::AppConfig::GetApp()->GetString("moduleName", "");
  modules = {module, "Common", "Framework"};
  if (!hotFixFileCaches.empty()) ReadList();
}

void LuaHotFixFileLoader::ReadList() {
  try {
    const std::string path = rt::Path::Combine(hotFixPath, "lua.list");
    const rt::Bytes list = rt::File::ReadAllBytes(path), signature = rt::File::ReadAllBytes(path + ".sig");
    const rt::Bytes key = rt::FromBase64(App::AppConfig::GetApp()->GetString("luaHotFixKey", ""));
    if (!rt::IsSigned(list, signature, key)) return Logger()->Warn("the patches are not signed: " + path);
    for (const std::string& line : rt::Split(std::string(list.begin(), list.end()), "\n", true)) {
      const size_t blank = line.find(' ');
      if (blank != line.npos)
        _hashes[rt::Path::Combine(hotFixPath, rt::Trim(line.substr(blank)))] = line.substr(0, blank);
    }
  } catch (const rt::Exception&) {
    Logger()->Warn("the patches have no signed list: " + hotFixPath, std::current_exception());
  }
}

ModuleFolderLoader::Script LuaHotFixFileLoader::OnLoad(std::string& path) {
  const rt::ScriptFiles::OwnWork work;
  for (const std::string& module : modules) {
    const std::string file = GetCandidate(path, rt::Path::Combine(hotFixPath, module));
    if (std::ranges::find(hotFixFileCaches, file) == hotFixFileCaches.end() || !rt::File::Exists(file)) continue;
    rt::Bytes script = rt::File::ReadAllBytes(file);
    const auto hash = _hashes.find(file);
    if (hash == _hashes.end() || hash->second != rt::ToHex(rt::Hash::Of(rt::HashKind::Sha256, script))) {
      Logger()->Warn("a patch that nobody has signed is skipped: " + file);
      continue;
    }
    Logger()->Debug("加载lua文件：" + file);
    return WithoutMark(std::move(script));
  }
  return std::nullopt;
}

// ---- Installed sub-apps

SubAppFileLoader::SubAppFileLoader(std::string prefix, std::string suffix)
    : ModuleFolderLoader(std::move(prefix), std::move(suffix)) {
  modules = {"Framework", "Common", RunningModule::CurrentModuleKey};
}

ModuleFolderLoader::Script SubAppFileLoader::OnLoad(std::string& path) {
  if (!::Kestrum::SubAppSys::SubAppSystem::GetManager()) return std::nullopt;
  const std::string folder = rt::Path::Combine(Files::PersistantDataPath, Files::SUB_APP_FOLDER_NAME);
  for (const std::string& module : modules) {
    const std::string file = GetCandidate(path, rt::Path::Combine(folder, module));
    if (Files::FileExists(file, false)) return WithoutMark(Files::ReadAllBytes(file, false));
  }
  return std::nullopt;
}

}  // namespace Kestrum::Modules::SubAppSys
