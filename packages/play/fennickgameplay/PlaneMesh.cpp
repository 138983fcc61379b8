/*
 * Fills vertex and 16-bit index buffers for a flat grid and loads them into a mesh. The size
 * constructor only makes room, so CreateVertex and CreateIndex must both run before Apply.
 * StandardPlane runs these steps, or takes ready buffers, and keeps the data beside the mesh.
 */
#include "play/fennickgameplay/PlaneMesh.h"

#include "engine/core/Log.h"

namespace Kestrum::GamePlay {

using rt::VertexAttribute;

// 255 cells make 256 x 256 = 65536 vertices, whose last index, 65535, just fits 16 bits.
constexpr int32_t kMaxWidth = 255;

// The order and sizes must match the fields of StandardVertexAttributes, 36 bytes in all.
const std::vector<rt::VertexElement> VertexLayout::Standard{{VertexAttribute::Position},
                                                            {VertexAttribute::Normal},
                                                            {VertexAttribute::Tangent, rt::VertexFormat::UNorm8, 4},
                                                            {VertexAttribute::UV0, rt::VertexFormat::Float32, 2}};

PlaneMesh::PlaneMesh(int32_t size) {
  if (size < 1 || size > kMaxWidth) throw rt::ArgumentOutOfRangeException("size");
  _width = _height = size + 1;
  _vertices.resize(size_t(_width) * _height);
  _indices.resize(size_t(size) * size * 6);
}

void PlaneMesh::CreateVertex() {
  if (_width < 2 || _height < 1) return;
  if (_vertices.size() < size_t(_width) * _height)
    throw rt::IndexOutOfRangeException("The plane has too few vertices.");
  const float step = 1 / float(_width - 1);
  for (int32_t col = 0; col < _width; ++col)
    for (int32_t row = 0; row < _height; ++row) {
      // Rows run along x, columns along z. With three vertices a side, column 1, row 2 is vertex 5
      // at (0.5, 0, 0).
      const rt::Vector2 uv{float(row) * step, float(col) * step};
      _vertices[col * _height + row].Set({uv.x - 0.5f, 0, uv.y - 0.5f}, rt::Vector3::Up(), {0, 0, 1, 1}, uv);
    }
}

void PlaneMesh::CreateIndex() {
  for (int32_t col = 0; col < _width - 1; ++col)
    for (int32_t row = 0; row < _height - 1; ++row) {
      const int32_t b = col * _height + row, d = b + 1, c = b + _height, e = c + 1;
      const size_t place = size_t(6) * (col * (_height - 1) + row);
      if (place + 6 > _indices.size()) throw rt::IndexOutOfRangeException("The plane has too few indices.");
      // Both orders wind the same way, so the faces agree. With three vertices a side, column 1,
      // row 0 writes 3 7 4, 3 6 7 from place 12.
      std::ranges::copy(col % 2 == row % 2 ? std::array{b, c, d, c, e, d} : std::array{b, e, d, b, c, e},
                        _indices.begin() + place);
    }
}

void PlaneMesh::Apply(const rt::Ref<rt::Mesh>& mesh) const {
  mesh->Clear();
  mesh->SetVertexData(VertexLayout::Standard, std::span(_vertices));
  mesh->SetTriangles(std::vector<int>(_indices.begin(), _indices.end()));
  mesh->RecalculateNormals();
}

void StandardPlane::Create() {
  if (CreateData()) ApplyAfterCreate();
}

bool StandardPlane::CreateData() {
  if (_width > kMaxWidth) {
    rt::LogError("The length must be less than 65535");
    return false;
  }
  // The constructor counts cells, not vertices. It throws for the initial width of 0, so SetWidth
  // comes first.
  _planeMesh = PlaneMesh(_width - 1);
  _planeMesh.CreateVertex();
  _planeMesh.CreateIndex();
  return _isCreate = true;
}

void StandardPlane::ApplyAfterCreate() {
  const auto mesh = rt::New<rt::Mesh>();
  _planeMesh.Apply(mesh);
  _mesh = mesh;
}

void StandardPlane::CreateByData(int32_t width, int32_t height, std::vector<StandardVertexAttributes> vertices,
                                 std::vector<uint16_t> triangles) {
  _planeMesh = PlaneMesh(width, height, std::move(vertices), std::move(triangles));
  _isCreate = true;
  ApplyAfterCreate();
}

}  // namespace Kestrum::GamePlay
