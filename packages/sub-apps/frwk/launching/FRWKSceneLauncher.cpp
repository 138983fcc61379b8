/*
 * Keeps, under the full name of each registered assembly, a weak reference to its code and the
 * list of scenes that its classes stand behind. AddLaunchInfo fills both maps. TryLaunch searches
 * the lists with ever looser rules and gives the first match to Launch, which finds the class by
 * name, makes the scene and hands it to SWorld. Clear drops one assembly from both maps, so they
 * stay in step.
 */
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/scene/loading/SceneProvider.h"
#include "sub-apps/frwk/world/SWorld.h"

namespace Ferrowick {

const rt::Tag SceneEntrance{"SceneEntrance"};
const rt::Tag MatchFullPath{"MatchFullPath"};

namespace {

std::string WithoutExtension(std::string_view name) { return rt::Replace(name, rt::FolderScenes::kExtension, ""); }

// The name is the end of a path, or its last part but for the file's extension.
bool EndsPath(const std::string& path, const std::string& sceneName) {
  if (rt::EndsWithIgnoringCase(path, sceneName)) {
    // For the path "town/hall" and the name "hall", `before` is "town/" and matches. For "bighall"
    // it is "big", which ends in no slash, so the check falls through.
    std::string_view before = std::string_view(path).substr(0, path.size() - sceneName.size());
    if (before.empty() || before.ends_with('/') || sceneName.starts_with('/')) return true;
  }
  // Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole path is taken.
  std::string last = path.substr(path.rfind('/') + 1);
  return rt::EqualsIgnoringCase(WithoutExtension(last), WithoutExtension(rt::ToLower(sceneName)));
}

}  // namespace

void FRWKSceneLauncher::AddLaunchInfo(const Domain& domain, const std::string& address, const rt::Type* type) {
  if (domain.IsNull()) throw rt::ArgumentNullException("domain");
  if (rt::IsBlank(address)) throw rt::ArgumentNullException("address");
  if (!type) throw rt::ArgumentNullException("type");
  const std::string& key = domain->GetAssemblyFullName();
  rt::WeakRef<rt::Module>& assembly = m_AssemblyRefs[key];
  // The reference is empty for a new key and no longer locks once the code is gone; in both cases
  // the domain's present assembly is taken.
  if (!assembly.Lock()) assembly = domain->GetAssembly();
  std::vector<SceneLaunchInfo>& infos = LaunchInfos[key];
  for (const SceneLaunchInfo& info : infos) {
    if (rt::EqualsIgnoringCase(info.SceneName, address))
      return rt::LogError("[AddLaunchInfo] 程序集" + key + "已存在场景" + address + "，无法重复添加！");
  }
  infos.push_back({domain->GetAppId(), address, std::string(type->GetFullName())});
}

rt::Ref<SScene> FRWKSceneLauncher::TryLaunch(const std::string& sceneName) {
  std::string name = rt::ToLower(sceneName);
  // "town/hall" itself comes before every "hall", and "bighall" before "hall".
  using Rule = bool (*)(const std::string& path, const std::string& registered);
  const Rule rules[] = {
      [](const std::string& path, const std::string& registered) { return rt::EqualsIgnoringCase(path, registered); },
      &EndsPath,
      [](const std::string& path, const std::string& registered) {
        return rt::EndsWithIgnoringCase(path, registered);
      }};
  // The rules form the outer loop, so a looser one is tried only after a stricter one has failed
  // for all games.
  for (Rule matches : rules) {
    for (const auto& [fullName, infos] : LaunchInfos) {
      for (const SceneLaunchInfo& info : infos) {
        // Launch gets copies, because code that runs while the scene starts may change the maps
        // that these references point into.
        if (matches(name, info.SceneName)) return Launch(std::string(fullName), SceneLaunchInfo(info));
      }
    }
  }
  return nullptr;
}

rt::Ref<SScene> FRWKSceneLauncher::Launch(const std::string& fullName, const SceneLaunchInfo& info) {
  auto found = m_AssemblyRefs.find(fullName);
  rt::Ref<rt::Module> assembly = found == m_AssemblyRefs.end() ? nullptr : found->second.Lock();
  if (!assembly) throw rt::Exception("[TryLaunch] 场景" + info.SceneName + "对应的程序集" + fullName + "不存在！");
  const rt::Type* type = assembly->FindType(info.TargetType);
  // An unknown type and one that is no SScene both end as null here and share the error below.
  rt::Ref<SScene> scene = type ? rt::Cast<SScene>(type->Make()) : nullptr;
  if (scene.IsNull())
    throw rt::Exception("[TryLaunch] 场景" + info.SceneName + "对应的类型" + info.TargetType + "不是SScene类型！");
  SWorld::SwitchScene(info.AppId, scene);
  return scene;
}

void FRWKSceneLauncher::Clear(const std::string& fullName) {
  m_AssemblyRefs.erase(fullName);
  LaunchInfos.erase(fullName);
}

void FRWKSceneLauncher::ClearEverything() {
  m_AssemblyRefs.clear();
  LaunchInfos.clear();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &FRWKSceneLauncher::ClearEverything);

}  // namespace Ferrowick
