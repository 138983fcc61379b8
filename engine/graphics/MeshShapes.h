#pragma once
#include "engine/graphics/Mesh.h"

// Simple bodies of size 1 around the origin, with normals and texture coordinates.
namespace rt {

Ref<Mesh> MakeCube();
Ref<Mesh> MakeSphere(int segments = 24);
Ref<Mesh> MakeQuad();  // upright, seen from -z

// One triangle that covers the screen, in clip coordinates.
Ref<Mesh> MakeFullScreenTriangle();

}  // namespace rt
