#pragma once
#include "engine/core/Disposable.h"
#include "engine/core/Enum.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace rt {
class AssetLocation;
}

namespace ZQV {

// A loaded scene. Scene switches pass it on without knowing more of it.
class ISceneRes : public rt::Interface {
 public:
  RT_INTERFACE(ISceneRes)
  virtual void Activate() = 0;
  virtual rt::Task<> ActivateAsync() = 0;
};

// Assets and scenes by address. Each resource manager loads for one app and is known by a name; what really loads is
// put in place by the asset kit.
//
//   auto manager = Res::GetOrNewManager("hall", appId);
//   auto lamp = co_await manager->LoadAsync<rt::Texture2D>("lamp");
//   if (lamp->IsLoaded()) Show(lamp->GetResult<rt::Texture2D>());
class Res {
 public:
  enum class ReleasePolicy : int32_t { OnSceneChange = 0, Manual = 1 };
  RT_NESTED_ENUM(ReleasePolicy, OnSceneChange, Manual)

  class IRes : public rt::Interface {
   public:
    RT_INTERFACE(IRes)
    virtual const std::string& GetAssetName() const = 0;
    virtual bool IsLoaded() const = 0;
    virtual rt::Ref<rt::Object> GetResult() const = 0;
    virtual std::exception_ptr GetException() const = 0;
    template <class T>
    rt::Ref<T> GetResult() const {
      return rt::Cast<T>(GetResult());
    }
  };

  using ISceneRes = ::ZQV::ISceneRes;

  class IResourceManager : public virtual rt::IDisposable {
   public:
    using Locations = std::vector<rt::Ref<rt::AssetLocation>>;

    RT_INTERFACE(IResourceManager)
    virtual const std::string& GetAppId() const = 0;
    virtual const std::string& GetName() const = 0;
    virtual bool GetDisposed() const = 0;

    virtual bool HasAsset(const rt::Type* type, const std::string& assetUrl) = 0;
    virtual rt::Task<bool> HasAssetAsync(const rt::Type* type, std::string assetUrl) = 0;
    template <class T>
    bool HasAsset(const std::string& assetUrl) {
      return HasAsset(&T::StaticType(), assetUrl);
    }
    template <class T>
    rt::Task<bool> HasAssetAsync(std::string assetUrl) {
      return HasAssetAsync(&T::StaticType(), std::move(assetUrl));
    }
    virtual rt::Ref<IRes> Load(const rt::Type* type, const std::string& assetUrl, ReleasePolicy releasePolicy) = 0;
    virtual rt::Task<rt::Ref<IRes>> LoadAsync(const rt::Type* type, std::string assetUrl, rt::CancelToken token,
                                              ReleasePolicy releasePolicy) = 0;
    template <class T>
    rt::Ref<IRes> Load(const std::string& assetUrl, ReleasePolicy releasePolicy = ReleasePolicy::OnSceneChange) {
      return Load(&T::StaticType(), assetUrl, releasePolicy);
    }
    template <class T>
    rt::Task<rt::Ref<IRes>> LoadAsync(std::string assetUrl, rt::CancelToken token = {},
                                      ReleasePolicy releasePolicy = ReleasePolicy::OnSceneChange) {
      return LoadAsync(&T::StaticType(), std::move(assetUrl), std::move(token), releasePolicy);
    }
    virtual rt::Ref<ISceneRes> LoadScene(const std::string& assetUrl, bool activateOnLoad = true,
                                         bool additive = false) = 0;
    virtual rt::Task<rt::Ref<ISceneRes>> LoadSceneAsync(std::string assetUrl, bool activateOnLoad = true,
                                                        bool additive = false) = 0;
    virtual void Unload(const rt::Ref<IRes>& res) = 0;
    virtual void Unload(const std::string& assetUrl) = 0;
    virtual void UnloadAll(ReleasePolicy mode) = 0;

    virtual bool PreloadBundles(const Locations& locations) = 0;
    virtual rt::Task<bool> PreloadBundlesAsync(Locations locations, rt::CancelToken token) = 0;
    // Files that are read directly.
    virtual bool HasStaticAsset(const std::string& assetUrl) = 0;
    virtual std::string GetStaticAssetPath(const std::string& assetUrl) = 0;
    virtual rt::Task<std::string> GetStaticAssetPathAsync(std::string abPath, rt::CancelToken token) = 0;
  };

  class IResourceManagerFactory : public rt::Interface {
   public:
    RT_INTERFACE(IResourceManagerFactory)
    virtual rt::Ref<IResourceManager> Create(const std::string& name, const std::string& appId) = 0;
  };

  // A registered catalog.
  class IResIndexer : public rt::Interface {
   public:
    RT_INTERFACE(IResIndexer)
    virtual bool GetUseBinary() const = 0;
  };
  class IIndexerManager : public rt::Interface {
   public:
    RT_INTERFACE(IIndexerManager)
    // The input describes a catalog in a way that the implementation understands.
    virtual rt::Ref<IResIndexer> AddIndexer(const rt::Box& input) = 0;
    virtual rt::Task<rt::Ref<IResIndexer>> AddIndexerAsync(rt::Box input) = 0;
    virtual void RemoveIndexer(const rt::Ref<IResIndexer>& indexer) = 0;
  };

  // Returns the one manager of this name and app, making it if needed. Returns null when the service cannot start.
  static rt::Ref<IResourceManager> GetOrNewManager(const std::string& name, const std::string& appId);
  static rt::Ref<IResourceManager> FindManager(const std::string& name, const std::string& appId);
  static void DisposeManager(const std::string& name, const std::string& appId);
  static void DisposeManager(const rt::Ref<IResourceManager>& manager);

  // Refused, with the operation to use instead: a manager belongs to an app.
  static rt::Ref<IResourceManager> GetManager(const std::string& name, bool createIfNull = true,
                                              const std::string& appId = "");
  static rt::Ref<IResourceManager> FindManager(const std::string& name);
  static void DisposeManager(const std::string& name);

  static rt::Ref<IResIndexer> AddIndexer(const rt::Box& data);
  static rt::Task<rt::Ref<IResIndexer>> AddIndexerAsync(rt::Box data);
  static void RemoveIndexer(const rt::Ref<IResIndexer>& indexer);

  static void SetIndexerManager(rt::Ref<IIndexerManager> indexerManager);
  static void SetManagerFactory(rt::Ref<IResourceManagerFactory> managerFactory);
  static bool CheckInit();
  static void ClearEverything();
};

}  // namespace ZQV
