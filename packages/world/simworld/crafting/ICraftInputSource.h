#pragma once
#include "engine/core/Object.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

// What a craft gets its ingredients from, for games that bring sources of their own.
class ICraftInputSource : public virtual rt::Interface {
  RT_INTERFACE(ICraftInputSource)
  virtual rt::Ref<rt::Object> GetInput() = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
