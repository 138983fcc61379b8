/*
 * Finds assets by address in the loaded catalogs and starts their loads. A location names the
 * bundles it depends on; the handle made for it passes them to AssetHandle::Start, and its own
 * Begin goes on once they are open. The catalogs, the current app, the id transform and the bundle
 * loader are globals that these functions share. Start has to name the app before a lookup can
 * leave out the app id, and before scenes in closed bundles can be found through SceneManager.
 */
#include "engine/assets/Assets.h"

#include "engine/assets/AssetBundle.h"
#include "engine/assets/BundleOpening.h"
#include "engine/assets/OpenBundle.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/FileAddress.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"

namespace rt {
namespace {

std::string currentApp;
std::vector<Ref<Catalog>> catalogs;
Assets::IdTransform idTransform;
Ref<BundleLoader> bundleLoader;

// Downloads or reads a catalog, parses it on a worker and adds it to the list. Follow does this
// without blocking, FinishNow while the caller waits. Both use the one task that BeginReading
// starts, and whichever comes to Finish second finds the handle done and returns.
class CatalogLoad : public AssetHandle {
  RT_LOCAL_OBJECT(CatalogLoad, AssetHandle)
  explicit CatalogLoad(std::string path) : _path(std::move(path)) {}
  using AssetHandle::Start;

  void Release() override {
    if (_download) _download->Abort();
    AssetHandle::Release();
  }

 protected:
  void Begin() override {
    if (IsOnline(_path)) _download = WebRequest::Get(_path)->Send();
    Follow().Forget();
  }
  void FinishNow() override {
    if (_download) _download->SleepUntilDone();
    BeginReading();
    _catalog.Wait();
    Finish();
  }

 private:
  void BeginReading() {
    if (_catalog) return;
    _catalog = RunOnWorker([path = _path, download = _download] {
      if (download && download->GetResult() != WebResult::Success) throw IOException(download->GetError());
      std::vector<uint8_t> bytes = download ? download->GetBytes() : FileAddress(path).ReadAllBytes();
      return Catalog::Parse({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, path);
    });
  }
  Task<> Follow() {
    if (_download) co_await _download;
    BeginReading();
    co_await LastUpdate();
    co_await _catalog.End();
    Finish();
  }
  void Finish() {
    const std::exception_ptr error = _catalog.GetError();
    if (IsDone()) return;
    _download = nullptr;
    // A catalog whose handle was released is not added; Succeed turns this into a cancellation.
    if (!IsValid()) return Succeed(nullptr);
    if (error) {
      LogError("The catalog " + _path + " cannot be loaded: " + MessageOf(error));
      return Fail(error);
    }
    // Listed before the handle completes, so that whoever waits for it can look up addresses right
    // away.
    Assets::AddCatalog(_catalog.GetResult());
    Succeed(_catalog.GetResult());
  }
  std::string _path;
  Ref<WebRequest> _download;
  Task<Ref<Catalog>> _catalog;
};

class AssetLoad : public AssetHandle {
  RT_LOCAL_OBJECT(AssetLoad, AssetHandle)
  AssetLoad(std::string name, const Type& type) : _name(std::move(name)), _type(type) {}
  using AssetHandle::Start;
  const Type* GetAssetType() const override { return &_type; }
  void Release() override {
    if (const Ref<AssetRequest> request = std::exchange(_request, nullptr)) {
      // Taken off before the cancelling, as OnLoaded would use _request, which is already null
      // here.
      request->RemoveCompleted({this, &AssetLoad::OnLoaded});
      request->Cancel();
    }
    AssetHandle::Release();
  }

 protected:
  void Begin() override {
    _request = GetBundle()->LoadAssetAsync(_name, _type);
    _request->AddCompleted({this, &AssetLoad::OnLoaded});
  }
  // Without a request the handle was released after Begin, and it ends now instead of in the next
  // frame.
  void FinishNow() override { _request ? _request->WaitForCompletion() : Succeed(nullptr); }

 private:
  void OnLoaded(const Ref<AsyncOperation>&) {
    if (_request->GetError())
      Fail(_request->GetError());
    else
      Succeed(_request->GetAsset());
    _request = nullptr;
  }
  std::string _name;
  const Type& _type;
  Ref<AssetRequest> _request;
};

class BundleLoad : public AssetHandle {
  RT_LOCAL_OBJECT(BundleLoad, AssetHandle)
  using AssetHandle::Start;

 protected:
  // LoadBundleAsync puts the wanted bundle behind its dependencies, and GetBundle returns the
  // last.
  void Begin() override { Succeed(GetBundle()); }
};

const Ref<AssetLocation>& Check(const Ref<AssetLocation>& location) {
  if (!location) throw ArgumentNullException("location");
  return location;
}

// The address of a file that lies in a catalog's folder.
std::string FindBeside(const std::string& catalog, std::string_view name) {
  // The catalog "/data/hall/list.json" and the name "main.bundle" give "/data/hall/main.bundle".
  // For an online catalog the query is cut off first, since a slash in it would be taken for the
  // end of a folder.
  if (!IsOnline(catalog)) return Path::CombineInside(Path::GetDirectoryName(catalog), name);
  // A server would get only what stands before the "#" of "res#lang_en/main.bundle".
  return Path::CombineInside(Path::GetDirectoryName(catalog.substr(0, catalog.find('?'))), EscapeUrl(name, "/"));
}

// The scenes of bundles that are closed. Theirs is open as long as the scene lives.
class CatalogScenes : public Object, public SceneProvider {
  RT_LOCAL_OBJECT(CatalogScenes, SceneProvider)
  std::optional<SceneSource> Find(std::string_view nameOrPath) override {
    const Ref<AssetLocation> location = FindLocation(nameOrPath);
    if (!location) return std::nullopt;
    // Collects what has been opened, so that the early return below lets go of it again.
    const auto needed = New<Bundles>();
    for (const Ref<AssetLocation>& each : location->GetDependencies()) {
      needed->list.push_back(OpenBundle::Use(each));
      needed->list.back()->GetRequest()->WaitForCompletion();
    }
    const Ref<AssetBundle> own = needed->list.back()->GetRequest()->GetAssetBundle();
    if (!own) return std::nullopt;
    SceneSource source = own->GetScene(location->GetInternalId());
    // The scene source carries the whole list, so the dependencies stay in use along with the
    // scene's own bundle.
    source.owner = needed;
    return source;
  }

 private:
  struct Bundles : Object {
    RT_LOCAL_OBJECT(Bundles, Object)
    std::vector<Ref<OpenBundle>> list;
  };
  static Ref<AssetLocation> FindLocation(std::string_view nameOrPath) {
    for (size_t i = catalogs.size(); i-- > 0;) {
      if (catalogs[i]->GetAppId() != currentApp) continue;
      for (const auto& [address, location] : catalogs[i]->GetLocations()) {
        const std::string& path = location->GetInternalId();
        // The scene "maps/hall.scene" is found by that path and by "hall". Its class is checked
        // too, as a picture "maps/hall.png" has the same short name.
        const bool isMeant = path == nameOrPath || Path::GetFileNameWithoutExtension(path) == nameOrPath;
        if (isMeant && location->Provides<Scene>()) return location;
      }
    }
    return nullptr;
  }
};

}  // namespace

// They stay when the program ends, as the bundles do.
std::unordered_set<Ref<AssetHandle>>& Assets::handles = *new std::unordered_set<Ref<AssetHandle>>;

void Assets::Start(const std::string& appId) {
  currentApp = appId;
  static const Ref<SceneProvider> scenes = New<CatalogScenes>();
  // Removing it first keeps a second Start from adding the provider twice.
  SceneManager::RemoveProvider(scenes);
  SceneManager::AddProvider(scenes);
}

void Assets::TearDown() {
  // Release takes finished handles off the list, so the loop needs a copy.
  auto all = handles;
  for (const Ref<AssetHandle>& handle : all) handle->Release();
  ClearCatalogs();
  currentApp.clear();
}

Ref<AssetHandle> Assets::LoadCatalogAsync(const std::string& path) {
  auto handle = New<CatalogLoad>(path);
  handle->Start({});
  return handle;
}

void Assets::AddCatalog(const Ref<Catalog>& catalog) { catalogs.push_back(catalog); }
// The argument may be an element of this very list, as GetCatalogs gives it out. Erasing moves the
// elements while they are compared with it, so a copy is compared instead.
void Assets::RemoveCatalog(const Ref<Catalog>& catalog) { std::erase(catalogs, Ref(catalog)); }
void Assets::ClearCatalogs() { std::exchange(catalogs, {}); }
const std::vector<Ref<Catalog>>& Assets::GetCatalogs() { return catalogs; }

// Goes from the newest catalog to the oldest, so a later one overrides an earlier one of the same
// app. An empty app id stands for the current app; without a match the result is null.
Ref<AssetLocation> Assets::Find(const std::string& address, const std::string& appId, const Type* type) {
  const std::string& wanted = appId.empty() ? currentApp : appId;
  for (size_t i = catalogs.size(); i-- > 0;) {
    if (catalogs[i]->GetAppId() != wanted) continue;
    if (Ref<AssetLocation> location = catalogs[i]->Find(address, type)) return location;
  }
  return nullptr;
}

Ref<AssetHandle> Assets::LoadAsync(const Ref<AssetLocation>& location, const Type& type) {
  auto handle = New<AssetLoad>(Check(location)->GetInternalId(), type);
  handle->Start(location->GetDependencies());
  return handle;
}

Ref<AssetHandle> Assets::LoadBundleAsync(const Ref<AssetLocation>& location) {
  std::vector<Ref<AssetLocation>> bundles = Check(location)->GetDependencies();
  bundles.push_back(location);
  auto handle = New<BundleLoad>();
  handle->Start(bundles);
  return handle;
}

Ref<SceneHandle> Assets::LoadSceneAsync(const Ref<AssetLocation>& location, LoadSceneMode mode, bool activateOnLoad) {
  auto handle = New<SceneHandle>(Check(location)->GetInternalId(), mode, activateOnLoad);
  handle->Start(location->GetDependencies());
  return handle;
}

Ref<SceneHandle> Assets::LoadSceneAsync(const std::string& address, const std::string& appId, LoadSceneMode mode,
                                        bool activateOnLoad) {
  if (Ref<AssetLocation> location = Find<Scene>(address, appId)) return LoadSceneAsync(location, mode, activateOnLoad);
  auto handle = New<SceneHandle>(address, mode, activateOnLoad);
  // A missing scene gives a failed handle instead of null, so callers learn of it in the same way
  // as of a failed load.
  handle->Fail(std::make_exception_ptr(KeyNotFoundException("The app " + appId + " has no scene " + address)));
  return handle;
}

// Several handles can have the same asset. One that nobody but the list holds is preferred, since
// no caller has it to release; otherwise the last match is taken. If a caller keeps one handle of
// a lamp and has dropped another, the dropped one goes.
void Assets::Release(Ref<Object> asset) {
  // A handle that is still loading has a null result too, and would otherwise match.
  if (asset.IsNull()) return;
  AssetHandle* chosen = nullptr;
  for (const Ref<AssetHandle>& handle : handles) {
    if (handle->GetResult().GetObject() != asset.GetObject()) continue;
    chosen = handle.Get();
    if (!chosen->IsHeld()) break;
  }
  // Done after the loop, since Release can erase the handle from the set that the loop goes
  // through.
  if (chosen) chosen->Release();
}

const Assets::IdTransform& Assets::GetIdTransform() { return idTransform; }
void Assets::SetIdTransform(IdTransform transform) { idTransform = std::move(transform); }
const Ref<BundleLoader>& Assets::GetBundleLoader() { return bundleLoader; }
void Assets::SetBundleLoader(const Ref<BundleLoader>& loader) { bundleLoader = loader; }

// The transform comes first, and a bundle loader gets the path as it then is. Without a loader,
// "/main.bundle" of an app whose first catalog is "/data/hall/list.json" is opened as
// "/data/hall/main.bundle"; a path that the transform changed is used as it stands.
Ref<BundleRequest> Assets::OpenBundleFile(const Ref<AssetLocation>& location) {
  const std::string& id = location->GetInternalId();
  std::string path = idTransform ? idTransform(location) : id;
  if (bundleLoader) return bundleLoader->LoadBundleAsync(location->GetAppId(), path, location->GetCrc());
  // Nobody knows the app's folders: it lies where its first catalog does.
  auto first = std::ranges::find_if(catalogs, [&](auto& each) { return each->GetAppId() == location->GetAppId(); });
  if (path == id && id.starts_with('/') && first != catalogs.end())
    path = FindBeside((*first)->GetPath(), id.substr(1));
  return AssetBundle::LoadAsync(path, location->GetCrc());
}

static const StateReset reset(Until::ProcessEnds, [] {
  currentApp.clear();
  std::exchange(catalogs, {});
  idTransform = nullptr;
  bundleLoader = nullptr;
});

}  // namespace rt
