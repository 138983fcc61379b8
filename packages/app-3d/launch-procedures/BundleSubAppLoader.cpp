/*
 * Builds a SubApp from the files of an installed package. LoadSubApp turns down an unfinished
 * install, reads the setting file, falls back to the older entries file, and packs options and
 * entries into the launch arguments. Each refusal logs an error and returns null.
 */
#include "app-3d/launch-procedures/BundleSubAppLoader.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/text/Json.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

RT_CLASS(BundleSubAppLoader, RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppLoader));

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Zaziv::Core3D::AppSetting;
using Kestrum::Zaziv::Sampler::TimeSampler;

namespace {

// A missing file and one that cannot be parsed both give none, so either way LoadSubApp tries the
// older file.
std::optional<AppSetting> ReadSetting(const SubAppMan::Data& data) {
  const auto path = data->GetBetterPerfFilePathSync(AppSetting::FILE_NAME);
  if (!path) return std::nullopt;
  try {
    return rt::FromJson<AppSetting>(ZQV::FiDi::ReadAllText(*path));
  } catch (...) {
    rt::LogException(std::current_exception());
    return std::nullopt;
  }
}

// The file of older sub-apps has the entries alone.
std::optional<AppSetting> ReadEntries(const SubAppMan::Data& data) {
  const std::string intro = "[LoadSubApp] 加载子包 " + data->GetAppId();
  const auto path = data->GetBetterPerfFilePathSync(AppSetting::OLD_NAME);
  if (!path) {
    rt::LogError(intro + " 失败!!! 子包目录下无法找到entries.json");
    return std::nullopt;
  }
  const auto json = Kestrum::Brio::KSJson::Deserialize(ZQV::FiDi::ReadAllText(*path));
  AppSetting setting;
  // Only a plain list is accepted; other JSON leaves the entries empty, which counts as a failure
  // just below.
  if (json && json->IsList() && !json->IsDictionary()) setting.entries = json->AsArray<AppSetting::Entry>();
  if (setting.entries.empty()) {
    rt::LogError(intro + " 失败!!! 无法读取子包目录下的entries.json");
    return std::nullopt;
  }
  rt::Log(intro + ". entries: " + setting.entries[0].label);
  return setting;
}

}  // namespace

rt::Ref<SubApp> BundleSubAppLoader::LoadApp(const std::string& appId, SubAppLaunchMode mode) {
  TimeSampler::Log("开始加载子包 " + appId);
  return LoadSubApp(appId, mode);
}

rt::Ref<SubApp> BundleSubAppLoader::LoadSubApp(const std::string& appId, SubAppLaunchMode mode) {
  const SubAppMan::Data data = SubAppMan::GetData(appId, true);
  // Checked before any file is read, since a half-finished update may have left files missing or
  // mixed.
  if (data->IsUnfinished()) {
    rt::LogError("[LoadSubApp] 加载子包 " + appId + " 失败!!! 安装或更新尚未完成");
    return nullptr;
  }
  auto setting = ReadSetting(data);
  auto args = rt::New<SubAppLaunchArgs>();
  args->AppId = appId;
  args->Options = SubAppManUtil::ReadLaunchOptions(data);
  // Whoever receives the arguments can count on a dictionary, if an empty one.
  if (!args->Options) args->Options = rt::New<Kestrum::Brio::KSJsonDictionary>();
  // A setting from the newer file is used even if it lists no entries; only the older file is
  // refused for that.
  if (!setting) setting = ReadEntries(data);
  if (!setting) return nullptr;
  // Must come before the move below, which takes the entries out of the setting.
  for (const AppSetting::Entry& entry : setting->entries) args->Entries.push_back({entry.label, entry.resKey});
  args->AppSetting = std::move(setting);
  return rt::New<SubApp>(appId, mode, args);
}

}  // namespace App::Main
