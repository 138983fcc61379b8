#pragma once
#include "engine/assets/AssetHandle.h"
#include "engine/assets/AssetLocation.h"
#include "engine/core/EngineObject.h"

namespace rt {

// Which assets several keys stand for: those of the first key that has any, those of any key, or those of all keys.
enum class MergeMode : int32_t { UseFirst, Union, Intersection };
RT_ENUM(MergeMode, UseFirst, Union, Intersection)

// The result of loading several assets together.
class AssetList : public Object {
  RT_OBJECT(AssetList)
  std::vector<Ref<EngineObject>> assets;
};

// Finds and loads assets by their keys, which are their addresses and the labels that they share with others. An empty
// app id stands for the app that Assets was started with.
//
//   auto english = AssetsByKey::FindAll({"voice/hello.wav", "Locale-en"}, MergeMode::Intersection, "");
//   auto handle = AssetsByKey::LoadAllAsync(english, AudioClip::StaticType());
class AssetsByKey {
 public:
  using Locations = std::vector<Ref<AssetLocation>>;
  using EachAsset = Action<Ref<EngineObject>>;

  // Returns the locations in the order of their catalogs, and within one the labelled ones before that of the address.
  // Of an address that several catalogs have, only the latest counts.
  static Locations FindAll(const std::string& key, const std::string& appId);
  static Locations FindAll(const std::vector<std::string>& keys, MergeMode mode, const std::string& appId);

  // Loads the asset at the address. The handle has failed when there is none of that type.
  static Ref<AssetHandle> LoadAsync(const std::string& address, const std::string& appId, const Type& type);
  // Loads those that provide the type, and gives an AssetList in their order. `each` hears of every asset as it comes,
  // never inside this call. It fails as a whole when one fails, and when there is none.
  static Ref<AssetHandle> LoadAllAsync(const Locations& locations, const Type& type, EachAsset each = nullptr);
};

}  // namespace rt
