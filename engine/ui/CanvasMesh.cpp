#include "engine/ui/CanvasMesh.h"

namespace rt {
namespace {

// How many batches an element may look back for one of its kind.
constexpr size_t kFarthestBatch = 16;

Rect AreaOf(const std::vector<UIVertex>& corners) {
  Vector2 min = corners[0].position.XY(), max = min;
  for (const UIVertex& corner : corners) {
    min = {std::min(min.x, corner.position.x), std::min(min.y, corner.position.y)};
    max = {std::max(max.x, corner.position.x), std::max(max.y, corner.position.y)};
  }
  return {min.x, min.y, max.x - min.x, max.y - min.y};
}
Rect Join(const Rect& a, const Rect& b) {
  Vector2 min{std::min(a.x, b.x), std::min(a.y, b.y)};
  return {min.x, min.y, std::max(a.Max().x, b.Max().x) - min.x, std::max(a.Max().y, b.Max().y) - min.y};
}

UIVertex Between(const UIVertex& a, const UIVertex& b, float t) {
  auto mix = [t](uint8_t x, uint8_t y) { return uint8_t(std::lround(x + (y - x) * t)); };
  return {LerpUnclamped(a.position, b.position, t),
          {mix(a.color.r, b.color.r), mix(a.color.g, b.color.g), mix(a.color.b, b.color.b), mix(a.color.a, b.color.a)},
          LerpUnclamped(a.uv, b.uv, t)};
}

// Cuts off what lies beyond one edge; `inside` gives how far within it a point is.
template <class Inside>
void CutEdge(std::vector<UIVertex>& shape, Inside inside) {
  std::vector<UIVertex> kept;
  for (size_t i = 0; i < shape.size(); ++i) {
    const UIVertex &a = shape[i], &b = shape[(i + 1) % shape.size()];
    float from = inside(a.position), to = inside(b.position);
    if (from >= 0) kept.push_back(a);
    if ((from >= 0) != (to >= 0)) kept.push_back(Between(a, b, from / (from - to)));
  }
  shape = std::move(kept);
}

void Clip(std::vector<UIVertex>& corners, const Rect& clip) {
  std::vector<UIVertex> kept;
  for (size_t i = 0; i < corners.size(); i += 4) {
    std::vector<UIVertex> shape(corners.begin() + i, corners.begin() + i + 4);
    Rect area = AreaOf(shape);
    bool within = area.x >= clip.x && area.y >= clip.y && area.Max().x <= clip.Max().x && area.Max().y <= clip.Max().y;
    if (!within) {
      CutEdge(shape, [&](Vector3 p) { return p.x - clip.x; });
      CutEdge(shape, [&](Vector3 p) { return clip.Max().x - p.x; });
      CutEdge(shape, [&](Vector3 p) { return p.y - clip.y; });
      CutEdge(shape, [&](Vector3 p) { return clip.Max().y - p.y; });
    }
    for (size_t corner = 2; corner < shape.size(); corner += 2) {
      kept.insert(kept.end(), {shape[0], shape[corner - 1], shape[corner], shape[std::min(corner + 1, shape.size() - 1)]});
    }
  }
  corners = std::move(kept);
}

}  // namespace

void CanvasMesh::Update(std::vector<Item> items) {
  if (items == _items) return;
  _items = std::move(items);
  _batches.clear();
  for (const Item& item : _items) {
    for (const UIGeometry::Part& part : item.geometry->parts) Add(item, part);
  }
  Write();
}

void CanvasMesh::Add(const Item& item, const UIGeometry::Part& part) {
  _moved = part.corners;
  const Matrix4x4& m = item.matrix;
  for (UIVertex& corner : _moved) {
    corner.position = m.MultiplyPoint3x4(corner.position);
    if (item.alpha != 1) corner.color.a = uint8_t(std::lround(corner.color.a * Clamp01(item.alpha)));
  }
  if (item.clip) Clip(_moved, *item.clip);
  if (_moved.empty()) return;
  Rect area = AreaOf(_moved);
  Batch& batch = FindBatch(item, part.texture, area);
  batch.areas.push_back(area);
  batch.corners.insert(batch.corners.end(), _moved.begin(), _moved.end());
}

CanvasMesh::Batch& CanvasMesh::FindBatch(const Item& item, const Ref<Texture>& texture, const Rect& area) {
  size_t first = _batches.size() > kFarthestBatch ? _batches.size() - kFarthestBatch : 0;
  for (size_t i = _batches.size(); i-- > first;) {
    Batch& batch = _batches[i];
    if (batch.material == item.material && batch.texture == texture) {
      batch.area = Join(batch.area, area);
      return batch;
    }
    auto covers = [&](const Rect& other) { return other.Overlaps(area); };
    if (covers(batch.area) && std::any_of(batch.areas.begin(), batch.areas.end(), covers)) break;
  }
  return _batches.emplace_back(Batch{item.material, texture, area, {}, {}});
}

void CanvasMesh::Write() {
  static const PropertyId mainTexture("_MainTex");
  static const std::vector<VertexElement> layout{{VertexAttribute::Position},
                                                 {VertexAttribute::Color, VertexFormat::UNorm8, 4},
                                                 {VertexAttribute::UV0, VertexFormat::Float32, 2}};
  _draws.clear();
  _bounds = {};
  if (_batches.empty()) return;
  // A new mesh each time: commands of the last frame may still refer to the old one.
  auto mesh = New<Mesh>();
  std::vector<UIVertex> corners;
  for (const Batch& batch : _batches) corners.insert(corners.end(), batch.corners.begin(), batch.corners.end());
  mesh->SetVertexData(layout, std::span<const UIVertex>(corners));
  mesh->SetSubMeshCount(int(_batches.size()));

  std::vector<int> indices;
  int firstCorner = 0;
  for (size_t i = 0; i < _batches.size(); ++i) {
    const Batch& batch = _batches[i];
    int count = int(batch.corners.size());
    for (int corner = int(indices.size()) / 6 * 4; corner < count; corner += 4) {
      indices.insert(indices.end(), {corner, corner + 1, corner + 2, corner, corner + 2, corner + 3});
    }
    mesh->SetIndices(std::span(indices).subspan(0, count / 4 * 6), Topology::Triangles, int(i), firstCorner);
    firstCorner += count;
    std::shared_ptr<ShaderValues> values;
    if (batch.texture) {
      values = std::make_shared<ShaderValues>();
      values->SetTexture(mainTexture, batch.texture);
    }
    _draws.push_back({mesh, int(i), batch.material, Matrix4x4::Identity(), std::move(values)});
  }
  _bounds = mesh->GetBounds();
}

}  // namespace rt
