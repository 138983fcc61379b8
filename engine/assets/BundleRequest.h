#pragma once
#include "engine/assets/LoadOperation.h"
#include "engine/core/Enum.h"
#include "engine/core/Exception.h"

namespace rt {

class AssetBundle;

// A bundle on its way.
class BundleRequest : public LoadOperation {
  RT_OBJECT(BundleRequest)
  // Returns the bundle, or none when loading failed. A request that is still under way is finished on the spot.
  virtual Ref<AssetBundle> GetAssetBundle() = 0;
};

enum class BundleFailure {
  Unknown = 0,
  FileNotFound = 1,
  NullReference = 2,
  NotSupported = 3,
  FileStreamNotDone = 4,
  AssetBundleLoadFailed = 5,
};
RT_ENUM(BundleFailure, Unknown, FileNotFound, NullReference, NotSupported, FileStreamNotDone, AssetBundleLoadFailed)

// What bundle loaders of the app's own report.
class BundleLoadException : public Exception {
 public:
  BundleLoadException(BundleFailure kind, std::string message, std::exception_ptr inner = nullptr)
      : Exception(std::move(message), std::move(inner)), _kind(kind) {}
  std::string_view GetTypeName() const override { return "BundleLoadException"; }
  BundleFailure GetKind() const { return _kind; }

 private:
  BundleFailure _kind;
};

// Opens bundles in the engine's place, see Assets::SetBundleLoader.
class BundleLoader : public Interface {
 public:
  RT_INTERFACE(BundleLoader)
  // The checksum is the one that the catalog names, 0 for none.
  virtual Ref<AssetBundle> LoadBundle(const std::string& appId, const std::string& path, uint32_t crc) = 0;
  virtual Ref<BundleRequest> LoadBundleAsync(const std::string& appId, const std::string& path, uint32_t crc) = 0;
};

}  // namespace rt
