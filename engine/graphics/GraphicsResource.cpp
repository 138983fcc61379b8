#include "engine/graphics/GraphicsResource.h"

#include "engine/core/Describe.h"

namespace rt {

void GraphicsResource::DestroyImmediate() {
  Ref<GraphicsResource> self(this);
  Release();
  EngineObject::DestroyImmediate();
}

}  // namespace rt

RT_CLASS(rt::GraphicsResource, RT_BASES(rt::EngineObject));
