#pragma once
#include <string>

#include "engine/core/EngineObject.h"

namespace rt {

// Finds the assets that content refers to by address, and the addresses of assets when content is written. Where the
// content comes from decides who does it: a bundle, a folder of files, a test.
class AssetResolver : public Interface {
 public:
  RT_INTERFACE(AssetResolver)
  // Returns the asset at the address, or none when there is no such asset of that type. A component's type asks for
  // that component on a template.
  virtual Ref<EngineObject> Resolve(std::string_view address, const Type& type) = 0;
  // "" for what has none.
  virtual std::string GetAddress(EngineObject& asset) = 0;
  // What the content stands for exists, though its references are still open: others may refer back to it.
  virtual void Announce(const Ref<EngineObject>& asset) {}
};

}  // namespace rt
