#pragma once
#include "engine/graphics/GraphicsBuffer.h"
#include "engine/graphics/Mesh.h"
#include "engine/graphics/gl/Handles.h"

namespace rt::gl {

// Attribute n of a mesh is input n of the shader; these follow.
constexpr GLuint kInstanceLocation = 12;

struct DeviceMesh : DeviceObject {
  Handle<Kind::VertexArray> layout;
  Handle<Kind::Buffer> vertices, indices;
  GLenum indexType = GL_UNSIGNED_SHORT;
  int indexSize = 2;
  uint32_t version = 0;
};
DeviceMesh& Prepare(Mesh& mesh);

struct DeviceBuffer : DeviceObject {
  Handle<Kind::Buffer> buffer;
};
DeviceBuffer& Prepare(GraphicsBuffer& buffer);

GLenum GetMode(Topology topology);

}  // namespace rt::gl
