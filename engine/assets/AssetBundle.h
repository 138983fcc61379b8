#pragma once
#include <memory>

#include "engine/assets/BundleRequest.h"
#include "engine/files/Stream.h"
#include "engine/scene/loading/SceneProvider.h"

namespace rt {

class AssetPreparer;
class BundleContent;

// An asset on its way out of a bundle.
class AssetRequest : public LoadOperation {
  RT_OBJECT(AssetRequest)
  // Returns the asset, or none when loading failed. A request that is still under way is finished on the spot.
  virtual Ref<EngineObject> GetAsset() = 0;
  // Ends a request that is still under way, which then forgets the class that it was asked for.
  virtual void Cancel() = 0;
};

// Many assets in one file, or in a folder that stands for one. It is open from its loading until Unload(), whoever
// holds it, and then reads as none.
//
//   auto bundle = rt::AssetBundle::Load("/data/hall.bundle");
//   auto lamp = bundle->LoadAsset<rt::Texture2D>("textures/lamp.png");
//   bundle->Unload(true);
//
// An asset is made once and stays with the bundle, until UnusedAssets finds that nobody else holds it; templates and
// shaders stay as long as the bundle. What an asset refers to comes from the same bundle, from others of the same app
// that are open, or from Resources. The bundle's scenes can be loaded through SceneManager, by name or path.
class AssetBundle : public EngineObject, public AssetResolver, public SceneProvider {
  RT_OBJECT(AssetBundle)
  // From a path, "file://…", "jar:file://…!/assets/…", "http://…" or "https://…". A bundle with another checksum than
  // `crc` is refused; 0 takes any. None, and an error in the log, when there is no sound bundle.
  static Ref<AssetBundle> Load(const std::string& address, uint32_t crc = 0);
  static Ref<BundleRequest> LoadAsync(const std::string& address, uint32_t crc = 0);
  // The stream belongs to the bundle from now on, which closes it in the end.
  static Ref<AssetBundle> Load(const Ref<Stream>& stream, uint32_t crc = 0);
  static Ref<BundleRequest> LoadAsync(const Ref<Stream>& stream, uint32_t crc = 0);
  // Downloaded bundles are kept in the temporary cache: one whose checksum is known is not downloaded again.
  static void ClearDownloads();

  // Opens what somebody has read himself.
  static Ref<AssetBundle> Open(std::shared_ptr<const BundleContent> content);
  explicit AssetBundle(const std::shared_ptr<const BundleContent>& content);

  const std::string& GetPath() const { return _path; }
  // Whose it is: content refers to assets in other bundles of the same app.
  const std::string& GetAppId() const { return _appId; }
  std::vector<std::string> GetAssetNames() const;
  bool Contains(std::string_view name) const;

  // The asset of that name and class, or one derived from it; the class of a component finds it on a template. None
  // when there is no such asset, and when it is damaged, which the log then tells.
  template <class T>
  Ref<T> LoadAsset(std::string_view name) {
    return Cast<T>(LoadAsset(name, T::StaticType()));
  }
  Ref<EngineObject> LoadAsset(std::string_view name, const Type& type);
  // Reads and decodes in the background, also what the asset refers to.
  template <class T>
  Ref<AssetRequest> LoadAssetAsync(const std::string& name) {
    return LoadAssetAsync(name, T::StaticType());
  }
  Ref<AssetRequest> LoadAssetAsync(const std::string& name, const Type& type);
  // Returns the path of the open bundle that the asset comes from, and its name in there. Empty for any other object.
  static std::string FindFile(const EngineObject& asset);
  // By its path in the bundle. InvalidDataException when there is no such scene.
  SceneSource GetScene(std::string_view path);

  // Closes it, and destroys what was loaded from it if asked to. Otherwise assets live on as long as somebody holds
  // them; who keeps a template destroys it himself.
  void Unload(bool destroyLoadedObjects);
  // As Unload(false), but without leaving templates behind.
  void Close();
  void DestroyImmediate() override { Unload(true); }

  Ref<EngineObject> Resolve(std::string_view address, const Type& type) override;
  std::string GetAddress(EngineObject& asset) override;
  std::optional<SceneSource> Find(std::string_view nameOrPath) override;

 private:
  friend class AssetMaking;
  friend class AssetLoading;
  static void ReleaseUnused();
  std::optional<size_t> FindPlace(std::string_view name, const Type& type) const;
  // Throws when it cannot be made.
  Ref<EngineObject> Make(size_t place);
  Ref<EngineObject> Make(size_t place, const Type& type);

  std::string _path;
  std::string _appId;
  std::shared_ptr<AssetPreparer> _preparer;  // none once it is closed
  std::vector<Ref<EngineObject>> _assets;    // by place in the bundle, as far as they are made
  std::vector<size_t> _making;               // one inside the other
};

}  // namespace rt
