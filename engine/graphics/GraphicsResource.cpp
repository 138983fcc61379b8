/*
 * Ends a resource at once, giving back the device's object before the base class does its part.
 */
#include "engine/graphics/GraphicsResource.h"

#include "engine/core/Describe.h"

namespace rt {

void GraphicsResource::DestroyImmediate() {
  // This reference keeps the object alive until the method returns, even if the calls below drop
  // the last other one.
  Ref<GraphicsResource> self(this);
  Release();
  EngineObject::DestroyImmediate();
}

RT_CLASS(GraphicsResource, RT_BASES(EngineObject));

}  // namespace rt
