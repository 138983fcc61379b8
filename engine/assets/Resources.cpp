#include "engine/assets/Resources.h"

#include <unistd.h>

#include <map>

#include "engine/assets/AssetBundle.h"
#include "engine/assets/ContentFolder.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/graphics/Shader.h"
#include "engine/graphics/ShaderFiles.h"

namespace rt {
namespace {

struct Folder {
  Ref<AssetBundle> bundle;
  std::multimap<std::string, std::string, std::less<>> names;  // by path with and without the ending
};
std::vector<Folder> folders;  // the latest last
bool isKnown = false;

std::string GetProgramFolder() {
  char path[4096];
  ssize_t length = readlink("/proc/self/exe", path, sizeof path);
  return length <= 0 ? "" : Path::GetDirectoryName({path, size_t(length)});
}

void Open(const std::string& address) {
  const ScriptFiles::OwnWork work;
  Folder folder{AssetBundle::Open(std::make_shared<ContentFolder>(address, Resources::kAppId)), {}};
  for (const std::string& name : folder.bundle->GetAssetNames()) {
    folder.names.emplace(name, name);
    folder.names.emplace(name.substr(0, name.size() - Path::GetExtension(name).size()), name);
  }
  folders.push_back(std::move(folder));
}

void FindFolders() {
  isKnown = true;
  const ScriptFiles::OwnWork work;
  std::string built = Path::Combine(GetProgramFolder(), "../resources");
  if (Directory::Exists(built)) {
    for (const std::string& package : Directory::GetDirectories(built)) Open(package);
  }
  if (!AppFolders::AreSet()) return;
  std::string shipped = AppFolders::GetStreamingAssets() + "/resources";
  try {
    if (ContentFolder::Exists(shipped)) Open(shipped);
  } catch (...) {
    LogError("The resources in " + shipped + " cannot be opened: " + MessageOf(std::current_exception()));
  }
}

std::optional<std::string> ReadText(std::string_view path) {
  Ref<TextAsset> file = Resources::Load<TextAsset>(path);
  return file ? std::optional<std::string>(file->GetText()) : std::nullopt;
}
Ref<Shader> LoadShader(std::string_view name) { return Resources::Load<Shader>(fmt::format("Shaders/{}.shader", name)); }
const ShaderFiles& shaderFiles = ShaderFiles::Get() = {&ReadText, &LoadShader};

}  // namespace

Ref<EngineObject> Resources::Load(std::string_view path, const Type& type) {
  if (!isKnown) FindFolders();
  for (size_t i = folders.size(); i-- > 0;) {
    auto [first, last] = folders[i].names.equal_range(path);
    for (auto name = first; name != last; ++name) {
      if (Ref<EngineObject> asset = folders[i].bundle->LoadAsset(name->second, type)) return asset;
    }
  }
  return nullptr;
}

void Resources::AddFolder(const std::string& address) {
  if (!isKnown) FindFolders();
  Open(address);
}

void Resources::Clear() {
  for (const Folder& folder : std::exchange(folders, {})) folder.bundle->Unload(true);
  isKnown = false;
}

static const StateReset reset(Until::ProcessEnds, &Resources::Clear);

}  // namespace rt
