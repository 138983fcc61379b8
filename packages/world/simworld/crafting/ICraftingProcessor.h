#pragma once
#include "world/simworld/Processors.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

// Starts and cancels the crafts of entities by name. The processor that implements it is found by this interface:
//
//   SimWorldMan::GetProcessor<ICraftingProcessor>()
//
// ArgumentNullException for a missing or destroyed entity.
class ICraftingProcessor : public virtual IProcessor {
  RT_INTERFACE(ICraftingProcessor)
  virtual void TryCraft(rt::Ref<SWEntity> ent, const std::string& workflowName) = 0;
  virtual void TryCancel(rt::Ref<SWEntity> ent, const std::string& workflowName) = 0;
  virtual void TryCancelAll(rt::Ref<SWEntity> ent) = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
