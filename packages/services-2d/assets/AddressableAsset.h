#pragma once
#include "engine/assets/AssetHandle.h"

namespace Kestrum::Modules::Addressable {

// When an asset is unloaded, besides by its address and with all others.
enum class LoadType : int32_t {
  Follow,  // with its catalog, and with the assets of scenes that are no longer active
  Manual,  // with all manual ones
  Global
};
RT_ENUM(LoadType, Follow, Manual, Global)

class IAsset : public rt::Interface {
 public:
  RT_INTERFACE(IAsset)
  // Lets go of the asset, unless somebody has released its handle already.
  virtual void Release() = 0;

  std::string abName;     // its key in the manager's table, empty after the release
  std::string scenePath;  // of the scene that it belongs to, in lower case
  bool isReleased = false;
  Addressable::LoadType LoadType = Addressable::LoadType::Follow;
};

// One entry in the table of an AssertManager.
class AddressableAsset : public rt::Object, public IAsset {
  RT_OBJECT(AddressableAsset)
  explicit AddressableAsset(rt::Ref<rt::AssetHandle> handle, std::string name = "") : handle(std::move(handle)) {
    abName = std::move(name);
  }
  void Release() override;

  std::optional<std::string> ModuleId;  // the id of its catalog
  const rt::Ref<rt::AssetHandle> handle;
};

}  // namespace Kestrum::Modules::Addressable
