/*
 * Merges the elements of a canvas into one mesh with as few draws as their order allows. Update
 * stops if nothing has changed; otherwise Add cuts each part by its masks, FindBatch picks a batch
 * of the same material and texture, and Write copies all batches into one vertex buffer with a
 * sub-mesh and a draw for each. Corners come in fours throughout, one quad after another.
 */
#include "engine/ui/CanvasMesh.h"

namespace rt {
namespace {

// How many batches an element may look back for one of its kind.
constexpr size_t kFarthestBatch = 16;

bool Contains(const Rect& whole, const Rect& part) {
  return part.x >= whole.x && part.y >= whole.y && part.Max().x <= whole.Max().x && part.Max().y <= whole.Max().y;
}
Rect Join(const Rect& a, const Rect& b) {
  Vector2 min{std::min(a.x, b.x), std::min(a.y, b.y)};
  return {min.x, min.y, std::max(a.Max().x, b.Max().x) - min.x, std::max(a.Max().y, b.Max().y) - min.y};
}

UIVertex Between(const UIVertex& a, const UIVertex& b, float t) {
  // The difference is taken as an int, so falling values do not wrap: from 200 to 100 at 0.25
  // gives 175.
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
    // One end is inside and the other is not, so the divisor cannot be 0. Distances of 3 and -1
    // put the new corner at 3 / 4 of the way.
    if ((from >= 0) != (to >= 0)) kept.push_back(Between(a, b, from / (from - to)));
  }
  shape = std::move(kept);
}

void Clip(std::vector<UIVertex>& corners, const CanvasMesh::Item& item) {
  std::vector<UIVertex> kept;
  for (size_t i = 0; i < corners.size(); i += 4) {
    std::vector<UIVertex> shape(corners.begin() + i, corners.begin() + i + 4);
    for (Vector3 edge : item.edges) CutEdge(shape, [&](Vector3 p) { return Dot(edge, {p.x, p.y, 1}); });
    // A shape that lies wholly within the rectangle is spared the four cuts.
    if (item.clip && !shape.empty() && !Contains(*item.clip, AreaOf(shape))) {
      const Rect& clip = *item.clip;
      CutEdge(shape, [&](Vector3 p) { return p.x - clip.x; });
      CutEdge(shape, [&](Vector3 p) { return clip.Max().x - p.x; });
      CutEdge(shape, [&](Vector3 p) { return p.y - clip.y; });
      CutEdge(shape, [&](Vector3 p) { return clip.Max().y - p.y; });
    }
    // Spreads the shape into quads from its first corner. Five corners give 0, 1, 2, 3 and 0, 3,
    // 4, 4, where the doubled corner leaves the second triangle without area. Fewer than three
    // corners give nothing.
    for (size_t corner = 2; corner < shape.size(); corner += 2) {
      kept.insert(kept.end(),
                  {shape[0], shape[corner - 1], shape[corner], shape[std::min(corner + 1, shape.size() - 1)]});
    }
  }
  corners = std::move(kept);
}

// Into the canvas's space. Gives the place behind the last corner.
UIVertex* Move(const CanvasMesh::Item& item, const std::vector<UIVertex>& corners, UIVertex* to) {
  // Kept within 0 to 1 so that the product still fits a byte.
  float alpha = Clamp01(item.alpha);
  for (const UIVertex& corner : corners) {
    *to = {item.matrix.MultiplyPoint3x4(corner.position), corner.color, corner.uv};
    if (alpha != 1) to->color.a = uint8_t(std::lround(corner.color.a * alpha));
    ++to;
  }
  return to;
}

}  // namespace

void CanvasMesh::Update(std::vector<Item> items) {
  // The draws and bounds of the last time stay valid then.
  if (items == _items) return;
  _items = std::move(items);
  for (const Item& item : _items) {
    for (const UIGeometry::Part& part : item.geometry->parts) Add(item, part);
  }
  Write();
  // The pieces point into _items, which the next change replaces, so no batch may outlast this
  // call.
  _batches.clear();
}

void CanvasMesh::Add(const Item& item, const UIGeometry::Part& part) {
  Rect area = MoveRect(item.matrix, part.area);
  Piece piece{&item, &part, {}};
  // Masks are given in the canvas's space, so a part is moved there, alpha included, before it is
  // cut, and Write only copies it. Uncut parts are moved later, straight into the buffer.
  if (!item.edges.empty() || (item.clip && !Contains(*item.clip, area))) {
    piece.cut.resize(part.corners.size());
    Move(item, part.corners, piece.cut.data());
    Clip(piece.cut, item);
    // Write takes an empty cut for an uncut part, so one of which nothing is left has to stop here
    // or it would be drawn whole.
    if (piece.cut.empty()) return;
    area = AreaOf(piece.cut);
  }
  Batch& batch = FindBatch(item, part.texture, area);
  batch.areas.push_back(area);
  batch.cornerCount += piece.cut.empty() ? part.corners.size() : piece.cut.size();
  batch.pieces.push_back(std::move(piece));
}

// Searches backwards for a batch of the same kind. It may step past another batch only if nothing
// in that one overlaps the area, or the part would end up below what it has to cover. After
// batches A and B, a new part of A's kind joins A if it is clear of B, and otherwise opens a
// third.
CanvasMesh::Batch& CanvasMesh::FindBatch(const Item& item, const Ref<Texture>& texture, const Rect& area) {
  // With 20 batches the search runs from 19 down to 4. The test keeps the unsigned difference from
  // wrapping when there are fewer than 16.
  size_t first = _batches.size() > kFarthestBatch ? _batches.size() - kFarthestBatch : 0;
  for (size_t i = _batches.size(); i-- > first;) {
    Batch& batch = _batches[i];
    if (batch.material == item.material && batch.texture == texture) {
      batch.area = Join(batch.area, area);
      return batch;
    }
    auto covers = [&](const Rect& other) { return other.Overlaps(area); };
    // The joined area may span gaps, so it only rules batches out quickly; the single areas
    // decide.
    if (covers(batch.area) && std::any_of(batch.areas.begin(), batch.areas.end(), covers)) break;
  }
  return _batches.emplace_back(Batch{item.material, texture, area, {}, {}, 0});
}

void CanvasMesh::Write() {
  static const PropertyId mainTexture("_MainTex");
  // The vertices are copied as they lie in memory, so this has to match the fields of UIVertex in
  // order and size.
  static const std::vector<VertexElement> layout{{VertexAttribute::Position},
                                                 {VertexAttribute::Color, VertexFormat::UNorm8, 4},
                                                 {VertexAttribute::UV0, VertexFormat::Float32, 2}};
  _draws.clear();
  _bounds = {};
  size_t total = 0, largest = 0;
  for (const Batch& batch : _batches) {
    total += batch.cornerCount;
    largest = std::max(largest, batch.cornerCount);
  }
  if (total == 0) return;
  std::vector<uint8_t> bytes(total * sizeof(UIVertex));
  auto corner = reinterpret_cast<UIVertex*>(bytes.data());
  for (const Batch& batch : _batches) {
    for (const Piece& piece : batch.pieces) {
      if (piece.cut.empty())
        corner = Move(*piece.item, piece.part->corners, corner);
      else
        corner = std::copy(piece.cut.begin(), piece.cut.end(), corner);
    }
  }
  // A new mesh each time: commands of the last frame may still refer to the old one.
  auto mesh = New<Mesh>();
  mesh->SetVertexData(layout, std::move(bytes));
  mesh->SetSubMeshCount(int(_batches.size()));

  // Two triangles for each four corners, the same for all batches.
  static std::vector<int> indices;
  // The list is kept between calls and only grows: 12 indices stand for 2 quads, so it goes on at
  // corner 8.
  for (int first = int(indices.size()) / 6 * 4; first < int(largest); first += 4) {
    indices.insert(indices.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
  }
  int firstCorner = 0;
  for (size_t i = 0; i < _batches.size(); ++i) {
    const Batch& batch = _batches[i];
    // Each batch counts its corners from 0 and is shifted by firstCorner, so all share the start
    // of one list: 8 corners take the first 12 indices.
    mesh->SetIndices(std::span(indices).subspan(0, batch.cornerCount / 4 * 6), Topology::Triangles, int(i),
                     firstCorner);
    firstCorner += int(batch.cornerCount);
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
