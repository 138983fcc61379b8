#include "engine/core/EngineObject.h"

#include "engine/core/Describe.h"

namespace rt {

static std::atomic<int> lastInstanceID{0};

EngineObject::EngineObject() : _instanceID(++lastInstanceID) {}

std::string EngineObject::ToString() const { return GetName() + " (" + std::string(GetType().GetName()) + ")"; }

void EngineObject::DestroyImmediate() { MarkDestroyed(); }

}  // namespace rt

RT_CLASS(rt::EngineObject, RT_PROPERTY(Name), RT_GETTER(InstanceID));
