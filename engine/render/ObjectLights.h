#pragma once
#include "engine/render/Culling.h"

namespace rt {

class CommandBuffer;

// What shaders learn of the lights that reach one object: "engine_LightData" with their number and the object's layers,
// "engine_LightIndices0" and "engine_LightIndices1" with their places in the pipeline's table.
using ObjectLights = std::array<Vector4, 3>;
ObjectLights FindLights(const CullingResults& visible, const Renderer& renderer);
// Publishes what differs from the last ones.
void RecordLights(CommandBuffer& commands, const ObjectLights& lights, const ObjectLights* last = nullptr);

}  // namespace rt
