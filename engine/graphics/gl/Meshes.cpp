/*
 * Gives a mesh its vertex array and two buffers, and a GraphicsBuffer its one buffer, and brings
 * them up to date. The GL objects live in the resource's deviceObject and are made at the first
 * Prepare. Later calls upload a mesh when its version has changed, and a buffer's waiting writes.
 */
#include "engine/graphics/gl/Meshes.h"

namespace rt::gl {

// Indexed by the enum's value, so the table must keep the order of Topology.
GLenum GetMode(Topology topology) {
  constexpr GLenum modes[] = {GL_TRIANGLES, GL_LINES, GL_LINE_STRIP, GL_POINTS};
  return modes[static_cast<int>(topology)];
}

static void DescribeVertices(const Mesh& mesh) {
  size_t offset = 0;
  // An earlier layout may have enabled attributes that this one lacks. Those from
  // kInstanceLocation on are not touched.
  for (GLuint i = 0; i < kInstanceLocation; ++i) glDisableVertexAttribArray(i);
  for (auto& element : mesh.GetLayout()) {
    auto location = static_cast<GLuint>(element.attribute);
    bool floats = element.format == VertexFormat::Float32;
    glEnableVertexAttribArray(location);
    // What isn't Float32 is read as normalised bytes: 255 reaches the shader as 1.0.
    glVertexAttribPointer(location, element.components, floats ? GL_FLOAT : GL_UNSIGNED_BYTE, !floats, mesh.GetStride(),
                          reinterpret_cast<const void*>(offset));
    offset += element.GetSize();
  }
}

DeviceMesh& Prepare(Mesh& mesh) {
  auto own = static_cast<DeviceMesh*>(mesh.deviceObject.get());
  if (!own) {
    mesh.deviceObject = std::make_unique<DeviceMesh>();
    own = static_cast<DeviceMesh*>(mesh.deviceObject.get());
    own->layout = Handle<Kind::VertexArray>::Make();
    own->vertices = Handle<Kind::Buffer>::Make();
    own->indices = Handle<Kind::Buffer>::Make();
  }
  if (own->version == mesh.GetVersion()) return *own;
  own->version = mesh.GetVersion();
  // Bound before the rest, because the vertex array records the attribute pointers and the index
  // buffer. A call that finds the version unchanged returns before this and binds nothing.
  glBindVertexArray(own->layout);
  glBindBuffer(GL_ARRAY_BUFFER, own->vertices);
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(mesh.GetVertexData().size()), mesh.GetVertexData().data(),
               GL_DYNAMIC_DRAW);
  DescribeVertices(mesh);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, own->indices);
  auto& indices = mesh.GetAllIndices();
  // With 65536 vertices the highest index is 65535, which still fits 16 bits; one vertex more
  // needs 32.
  if (mesh.GetVertexCount() <= 0x10000) {
    std::vector<uint16_t> small(indices.begin(), indices.end());
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(small.size() * 2), small.data(), GL_DYNAMIC_DRAW);
    own->indexType = GL_UNSIGNED_SHORT;
    own->indexSize = 2;
  } else {
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * 4), indices.data(), GL_DYNAMIC_DRAW);
    own->indexType = GL_UNSIGNED_INT;
    own->indexSize = 4;
  }
  mesh.OnUploaded();
  return *own;
}

DeviceBuffer& Prepare(GraphicsBuffer& buffer) {
  auto own = static_cast<DeviceBuffer*>(buffer.deviceObject.get());
  // A target that no drawing state depends on.
  constexpr GLenum target = GL_COPY_WRITE_BUFFER;
  if (!own) {
    buffer.deviceObject = std::make_unique<DeviceBuffer>();
    own = static_cast<DeviceBuffer*>(buffer.deviceObject.get());
    own->buffer = Handle<Kind::Buffer>::Make();
    glBindBuffer(target, own->buffer);
    // Without data from here the buffer's first content would be undefined.
    std::vector<uint8_t> zeros(buffer.GetSize());
    glBufferData(target, static_cast<GLsizeiptr>(zeros.size()), zeros.data(), GL_DYNAMIC_DRAW);
  }
  // Applied in the order they were taken, so the later of two overlapping writes wins.
  for (auto& write : buffer.TakeWrites()) {
    glBindBuffer(target, own->buffer);
    glBufferSubData(target, static_cast<GLintptr>(write.offset), static_cast<GLsizeiptr>(write.bytes.size()),
                    write.bytes.data());
  }
  return *own;
}

}  // namespace rt::gl
