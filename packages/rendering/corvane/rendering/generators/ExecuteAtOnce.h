#pragma once
#include "engine/graphics/GraphicsDevice.h"

namespace Corvane::Rendering {

// Has the function record into a command buffer, and the device carry that out. Nothing runs when it throws.
template <class Record>
void ExecuteAtOnce(Record record) {
  const auto command = rt::New<rt::CommandBuffer>();
  record(*command);
  rt::GraphicsDevice::Get().Execute(*command);
}

}  // namespace Corvane::Rendering
