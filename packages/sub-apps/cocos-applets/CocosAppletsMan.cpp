#include "sub-apps/cocos-applets/CocosAppletsMan.h"

#include "engine/core/StateReset.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::CocosApplets {
namespace {

using Applets = std::vector<rt::Ref<CocosAppletData>>;

rt::OrderedMap<std::string, rt::Ref<CocosAppletData>> applets;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  CocosAppletsMan::TearDown();
  CocosAppletsMan::RootDataFolder.clear();
});

Applets ChooseOne(const std::string& id) {
  CocosAppletsMan::Logger->Info("准备删除cocos子包:" + id);
  return applets.contains(id) ? Applets{applets.at(id)} : Applets{};
}

Applets ChooseAll() {
  Applets all;
  for (const auto& [id, applet] : applets) all.push_back(applet);
  return all;
}

// The manifest goes first, so that what a killed process leaves of the folder does not count as an applet.
void DeleteFolder(const std::string& folder, const std::string& manifest) {
  if (rt::File::Exists(manifest)) rt::File::Delete(manifest);
  rt::Directory::Delete(folder);
}

// The registry and its logger stay with the main thread; only the work on the disk may go to another.
rt::Task<> DeleteFolders(Applets chosen, bool onWorker, rt::CancelToken token = {}) {
  const auto logger = CocosAppletsMan::Logger;
  for (const auto& applet : chosen) {
    while (onWorker && applet->IsBusy()) co_await rt::NextFrame(token);
    if (!rt::Directory::Exists(applet->WritableFolder)) continue;
    logger->Info("正在删除cocos子包:" + applet->Id);
    auto work = [folder = applet->WritableFolder, manifest = applet->GetManifestPath()] {
      DeleteFolder(folder, manifest);
    };
    if (onWorker) {
      const rt::Task<> deletion = applet->FolderWork = rt::RunOnWorker(work, token);
      co_await deletion;
    } else {
      work();
    }
    logger->Info("cocos子包删除完毕:" + applet->Id);
  }
}

}  // namespace

rt::Task<> CocosAppletsMan::Setup() {
  Logger = ::ZQV::Log::GetLogger("CocosAppletsMan");
  RootDataFolder = rt::Path::Combine(rt::AppFolders::GetPersistentData(), rt::AppFolders::kHostGames);
  if (_service) _service->Dispose();
  _service = rt::New<CocosAppletDataService>();
  co_await GetExistingApplets();
}

void CocosAppletsMan::TearDown() {
  applets.clear();
  if (auto service = std::exchange(_service, nullptr)) service->Dispose();
  Logger = nullptr;
}

rt::Ref<CocosAppletData> CocosAppletsMan::GetData(const std::string& appId, bool createIfNull) {
  if (applets.contains(appId)) return applets.at(appId);
  if (!createIfNull) return nullptr;
  auto applet = rt::New<CocosAppletData>(appId);
  return applets[appId] = applet;
}

rt::Task<> CocosAppletsMan::GetExistingApplets() {
  const auto service = _service;
  Logger->Info("正在获取已存在cocos子包...");
  if (!rt::Directory::Exists(RootDataFolder)) co_return;
  std::vector<std::string> ids;
  for (const std::string& folder : rt::Directory::GetDirectories(RootDataFolder)) {
    const std::string id = rt::Path::GetFileName(folder);
    if (!SubAppSys::SubAppManUtil::IsFolderName(id)) continue;
    ids.push_back(id);
    const auto applet = GetData(id, true);
    if (applet->Exists || applet->IsBusy()) continue;
    const rt::Task<> deletion = DeleteAsync(id);
    co_await deletion.End();
    if (_service != service) co_return;  // torn down meanwhile
    if (deletion.GetError()) Logger->Exception(deletion.GetError());
  }
  service->CheckUpdateInfo(ids);
}

void CocosAppletsMan::Delete(const std::string& appId) { DeleteFolders(ChooseOne(appId), false).GetResult(); }
void CocosAppletsMan::DeleteAll() { DeleteFolders(ChooseAll(), false).GetResult(); }
rt::Task<> CocosAppletsMan::DeleteAsync(const std::string& id, rt::CancelToken token) {
  return DeleteFolders(ChooseOne(id), true, std::move(token));
}
rt::Task<> CocosAppletsMan::DeleteAllAsync(rt::CancelToken token) {
  return DeleteFolders(ChooseAll(), true, std::move(token));
}

}  // namespace Kestrum::Nimbo::CocosApplets
