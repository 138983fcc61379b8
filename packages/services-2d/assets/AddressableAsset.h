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

// One entry in the table of an AssertManager.
class AddressableAsset : public rt::Object {
  RT_OBJECT(AddressableAsset)
  explicit AddressableAsset(rt::Ref<rt::AssetHandle> handle, std::string name = "")
      : abName(std::move(name)), handle(std::move(handle)) {}
  // Lets go of the asset, unless somebody has released its handle already.
  void Release();

  std::string abName;     // its key in the manager's table, empty after the release
  std::string scenePath;  // of the scene that it belongs to, in lower case
  bool isReleased = false;
  Addressable::LoadType LoadType = Addressable::LoadType::Follow;
  std::optional<std::string> ModuleId;  // the id of its catalog
  const rt::Ref<rt::AssetHandle> handle;
};
using IAsset = AddressableAsset;

}  // namespace Kestrum::Modules::Addressable
