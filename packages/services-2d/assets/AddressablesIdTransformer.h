#pragma once
#include "engine/assets/AssetLocation.h"

namespace Kestrum::Modules::Addressable {

class ICustomIdTransormer : public rt::Interface {
 public:
  RT_INTERFACE(ICustomIdTransormer)
  // Returns where the location really is, or an empty text for one that it does not handle.
  virtual std::string Transform(const rt::Ref<rt::AssetLocation>& location) = 0;
};

// The 2D games' one hook for the ids of the engine's assets. It asks its transformers in the order of their adding.
class AddressablesIdTransformer {
 public:
  RT_RECORD(AddressablesIdTransformer)
  static void AddTransformer(rt::Ref<ICustomIdTransormer> transformer);
  // Removes it once, also when it was added several times.
  static void RemoveTransformer(rt::Ref<ICustomIdTransormer> transformer);
  // Returns the first answer, or the location's own id.
  static std::string Transform(const rt::Ref<rt::AssetLocation>& location);
  // Installs the hook, and logs an error when somebody else has replaced it since the last time.
  static void CheckInit();
};

// Returns "Common" for the id "#Common#/main.bundle", and none for an id that begins otherwise.
std::optional<std::string> FindModuleId(const std::string& internalId);

}  // namespace Kestrum::Modules::Addressable
