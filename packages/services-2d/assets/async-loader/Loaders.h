#pragma once
#include "engine/assets/AssetBundle.h"
#include "engine/assets/AssetHandle.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/TypeRef.h"
#include "engine/net/WebRequest.h"
#include "engine/tasks/Waits.h"

// The loads that AysncLoaderManger polls in every frame.
namespace Kestrum::Modules::Addressable {

// A load that advances only when it is polled. A routine yields it to wait for its end.
class ResourceAsyncOperation : public rt::CustomWait {
  RT_OBJECT(ResourceAsyncOperation)
  virtual void Update() = 0;
  virtual bool IsDone() const = 0;
  // Returns a number from 0 to 1.
  virtual float Progress() const = 0;
  virtual void Dispose() {}
  bool KeepWaiting() override { return !IsDone(); }
  bool GetIsDone() const { return IsDone(); }
  float GetProgress() const { return Progress(); }
};

class BaseAssetAsyncLoader : public ResourceAsyncOperation {
  RT_OBJECT(BaseAssetAsyncLoader)
  void Dispose() override { asset = nullptr; }

  rt::Ref<rt::EngineObject> asset;
};

class BaseAssetBundleAsyncLoader : public ResourceAsyncOperation {
  RT_OBJECT(BaseAssetBundleAsyncLoader)
  void Dispose() override;

  std::string assetbundleName;
  rt::Ref<rt::AssetBundle> assetbundle;
};

// Loads one asset. After a failure, which is logged, it is done without one.
class AddressablesAsyncLoader : public BaseAssetAsyncLoader {
  RT_OBJECT(AddressablesAsyncLoader)
  // Gives one that was recycled, or a new one with the next number.
  static rt::Ref<AddressablesAsyncLoader> Get();
  static void Recycle(rt::Ref<AddressablesAsyncLoader> loader);
  // Empties the pool, and counts from 1 again.
  static void ClearEverything();

  // Starts to load a sprite, a texture or a text asset. Any other type stands for a template.
  void Init(const std::string& addressPath, rt::TypeRef assetType);
  void Update() override;
  bool IsDone() const override { return isOver; }
  float Progress() const override { return isOver ? 1 : 0; }
  // Recycles it. The asset stays until its next use.
  void Dispose() override { Recycle(this); }
  // Calls the load off.
  void Abandon();

  int Sequence = 0;
  rt::TypeRef AssetType;
  std::string AddressPath;

 private:
  bool isOver = false;
  rt::Ref<rt::AssetHandle> handle;
};

// Loads the texts of several scripts.
class LuaAsyncLoader : public BaseAssetAsyncLoader {
  RT_OBJECT(LuaAsyncLoader)
  static rt::Ref<LuaAsyncLoader> Get() { return rt::New<LuaAsyncLoader>(); }

  // Starts the loads. Carriage returns in the paths are dropped. A path that comes twice throws, and none is started.
  void Init(const std::vector<std::string>& luaPaths);
  // It is done one step after the one in which the last load has ended.
  void Update() override;
  bool IsDone() const override { return isOver; }
  float Progress() const override { return handles.empty() ? 1 : 0; }
  // Forgets the texts. While loads are pending it only logs a warning.
  void Dispose() override;
  // Calls the loads off, and releases the texts that have come.
  void Abandon();

  // The loads that have ended, by their paths. A failed one has no text.
  rt::OrderedMap<std::string, rt::Ref<rt::TextAsset>> luaAssets;

 private:
  bool isOver = false;
  rt::OrderedMap<std::string, rt::Ref<rt::AssetHandle>> handles;
};

// Fetches one address, of the web or of a file.
class ResourceWebRequester : public ResourceAsyncOperation {
  RT_OBJECT(ResourceWebRequester)
  // Gives one that was recycled, or a new one with the next number.
  static rt::Ref<ResourceWebRequester> Get();
  static void Recycle(rt::Ref<ResourceWebRequester> requester);
  // Ends a request that is still under way: nobody is left who wants its answer.
  ~ResourceWebRequester() override;

  void Init(const std::string& name, const std::string& url, rt::Ref<rt::DownloadHandler> downloadHandler,
            bool noCache = false);
  // Sends the request. Without a handler nothing is sent, and it is done at its next step.
  void Start();
  void Update() override;
  bool IsDone() const override { return isOver; }
  float Progress() const override;
  // Ends the request, whether it waits, runs or is done, and recycles the requester.
  void Dispose() override;

  // These three need a handler that keeps the answer in memory. The bundle is opened by the first call.
  std::vector<uint8_t> GetBytes() const;
  std::string GetText() const;
  rt::Ref<rt::AssetBundle> GetAssetbundle();
  // Returns " error" while there is no request, and none unless the request has failed.
  std::optional<std::string> GetError() const;

  int Sequence = 0;
  bool noCache = false;
  std::string assetbundleName;
  std::string url;

 private:
  rt::Ref<rt::WebRequest> www;
  bool isOver = false;
  rt::Ref<rt::DownloadHandler> downloadHandler;
  rt::Ref<rt::AssetBundle> _bundle;
};

}  // namespace Kestrum::Modules::Addressable
