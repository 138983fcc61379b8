#pragma once
#include <mutex>
#include <unordered_map>

#include "engine/assets/BundleRequest.h"
#include "sub-apps/upkeep/file-loading/FileStreamLoaders.h"

namespace App::Main {

// Opens a sub-app's asset bundle from wherever it lies. All who ask for a bundle that is on its way get the same
// loader.
class AppMainAssetBundleLoader : public rt::BundleRequest {
  RT_LOCAL_OBJECT(AppMainAssetBundleLoader, rt::BundleRequest)
  // A BundleLoadException for a packaged file that belongs to no sub-app. Every other failure is the loader's.
  static rt::Ref<AppMainAssetBundleLoader> GetLoader(const std::string& appId, const std::string& path);

  void WaitForCompletion() override;
  rt::Ref<rt::AssetBundle> GetAssetBundle() override;

 private:
  template <class T, class... A>
  friend rt::Ref<T> rt::New(A&&...);
  AppMainAssetBundleLoader(std::string srcPath, std::string finalPath)
      : _srcPath(std::move(srcPath)), _finalPath(std::move(finalPath)) {}

  void Start();
  void OnFileStreamLoaded(const rt::Ref<IFileStreamLoader>& loader);
  void OnBundleLoaded(const rt::Ref<rt::AsyncOperation>&);
  void LoadBundle(const rt::Ref<rt::BundleRequest>& request);
  void FailWith(rt::BundleFailure kind, const std::string& message, std::exception_ptr inner = nullptr);
  void FailWith(std::exception_ptr error);
  void Unregister();

  static inline std::mutex _lock;
  static inline std::unordered_map<std::string, rt::Ref<AppMainAssetBundleLoader>> _runningLoaders;  // by source

  const std::string _srcPath;
  const std::string _finalPath;  // where a packaged file is copied to
  rt::Ref<AppMainFileStreamLoader> _fileStreamLoader;
  rt::Ref<rt::BundleRequest> _bundleReq;
  rt::Ref<rt::AssetBundle> _bundle;
};

}  // namespace App::Main
