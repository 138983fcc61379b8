/*
 * Holds vertices as one block of interleaved bytes described by a layout, and the indices of all
 * sub-meshes in one array where each sub-mesh owns a range. Setters check their input before they
 * change anything and then mark the mesh as changed, so that the device renews its copy. Indices
 * are checked when they are set and again when the vertices become fewer. Bounds are calculated
 * when first asked for, unless they were given. Once the mesh is made non-readable, the vertex
 * bytes go after the next upload, and what needs them throws.
 */
#include "engine/graphics/Mesh.h"

#include "engine/core/Exception.h"
#include "engine/scene/content/AuthoredProperty.h"

namespace rt {
namespace {

// The stride of a vertex, as elements lie packed: a position and a normal of three floats and a UV
// of two make 12 + 12 + 8 = 32 bytes.
int SizeOf(const std::vector<VertexElement>& layout) {
  int size = 0;
  for (auto& element : layout) size += element.GetSize();
  return size;
}
// Where an attribute begins in a vertex; -1 for one that the layout lacks.
int OffsetOf(const std::vector<VertexElement>& layout, VertexAttribute attribute) {
  int offset = 0;
  for (auto& element : layout) {
    if (element.attribute == attribute) return offset;
    offset += element.GetSize();
  }
  return -1;
}
VertexAttribute UVOf(int channel) {
  if (channel < 0 || channel > 7) throw ArgumentOutOfRangeException("channel");
  // Counts on UV0 to UV7 following each other in the enum.
  return static_cast<VertexAttribute>(static_cast<int>(VertexAttribute::UV0) + channel);
}
// Normalized() would give none for the areas of small triangles.
Vector3 ToUnitLength(Vector3 v) {
  const float length = v.Magnitude();
  // A zero vector stays zero; dividing by its length would give NaN.
  return length > 0 ? v / length : v;
}

}  // namespace

// Lays the vertices out anew and takes over what they have.
void Mesh::Arrange(const std::vector<VertexElement>& layout, int vertexCount) {
  if (layout == _layout && vertexCount == _vertexCount) return;
  int stride = SizeOf(layout);
  // Starts as zeros, which is what added vertices and new attributes hold until they are set.
  std::vector<uint8_t> vertices(static_cast<size_t>(stride) * vertexCount);
  int offset = 0;
  for (auto& element : layout) {
    // The whole element has to match, not only its attribute. Bytes of another format would be
    // misread, so they are not taken over and stay zero.
    int from =
        std::find(_layout.begin(), _layout.end(), element) == _layout.end() ? -1 : OffsetOf(_layout, element.attribute);
    // Going from 3 to 5 vertices copies 3 and leaves 2 at zero; going from 5 to 3 drops the last
    // 2.
    for (int i = 0; from >= 0 && i < std::min(vertexCount, _vertexCount); ++i) {
      std::memcpy(&vertices[static_cast<size_t>(i) * stride + offset],
                  &_vertices[static_cast<size_t>(i) * _stride + from], element.GetSize());
    }
    offset += element.GetSize();
  }
  // The old layout, stride and count were needed for reading until here, so they are replaced only
  // after the copying.
  _layout = layout;
  _stride = stride;
  _vertexCount = vertexCount;
  _vertices = std::move(vertices);
}

void Mesh::SetVertexData(std::vector<VertexElement> layout, std::vector<uint8_t> data) {
  CheckReadable();
  int stride = SizeOf(layout);
  // This also keeps the stride from being 0 in the division below.
  if (OffsetOf(layout, VertexAttribute::Position) < 0) throw ArgumentException("Vertices need a position", "layout");
  if (data.size() % stride) throw ArgumentException("The bytes are no whole number of vertices", "data");
  int count = static_cast<int>(data.size() / stride);
  // More vertices cannot make a stored index invalid, so only fewer need the check. It comes
  // before the members change: a refusal leaves the mesh as it was.
  if (count < _vertexCount) {
    for (auto& part : _subMeshes)
      CheckIndices(std::span(_indices).subspan(part.firstIndex, part.indexCount), part.baseVertex, count);
  }
  _layout = std::move(layout);
  _stride = stride;
  _vertexCount = count;
  _vertices = std::move(data);
  // Bounds that were given outlive new vertices; calculated ones are forgotten and made again on
  // demand.
  if (!_boundsGiven) _bounds.reset();
  MarkChanged();
}

// Writes one attribute into the interleaved bytes. Positions decide the number of vertices, so
// they are set first; the other attributes must match that number, or be empty, which removes them
// from the layout.
void Mesh::SetAttribute(VertexElement element, const void* values, size_t count) {
  CheckReadable();
  bool isPosition = element.attribute == VertexAttribute::Position;
  int vertexCount = isPosition ? static_cast<int>(count) : _vertexCount;
  if (!isPosition && count && static_cast<int>(count) != _vertexCount)
    throw ArgumentException(fmt::format("{} values for {} vertices", count, _vertexCount), "values");
  if (vertexCount < _vertexCount) {
    for (auto& part : _subMeshes)
      CheckIndices(std::span(_indices).subspan(part.firstIndex, part.indexCount), part.baseVertex, vertexCount);
  }
  // The bytes are laid out anew only if an attribute goes, the count changes, or the element is
  // new or has another format. Otherwise the values are overwritten in place.
  if (!count || vertexCount != _vertexCount || std::ranges::find(_layout, element) == _layout.end()) {
    std::vector<VertexElement> layout = _layout;
    std::erase_if(layout, [&](const VertexElement& e) { return e.attribute == element.attribute; });
    // The position stays in the layout even without any vertices.
    if (count || isPosition) {
      // Sorted by attribute, so that a mesh filled by these setters has the same layout whatever
      // order they are called in.
      auto after = [](const VertexElement& a, const VertexElement& b) { return a.attribute < b.attribute; };
      layout.insert(std::upper_bound(layout.begin(), layout.end(), element, after), element);
    }
    Arrange(layout, vertexCount);
  }
  // The offset is -1 after an attribute was removed, but then there is nothing to copy.
  int offset = OffsetOf(_layout, element.attribute), size = element.GetSize();
  // The source is packed tightly, while the target steps by the stride.
  for (size_t i = 0; i < count; ++i)
    std::memcpy(&_vertices[i * _stride + offset], static_cast<const uint8_t*>(values) + i * size, size);
  if (isPosition && !_boundsGiven) _bounds.reset();
  MarkChanged();
}

void Mesh::SetVertices(std::span<const Vector3> v) {
  SetAttribute({VertexAttribute::Position, VertexFormat::Float32, 3}, v.data(), v.size());
}
void Mesh::SetNormals(std::span<const Vector3> v) {
  SetAttribute({VertexAttribute::Normal, VertexFormat::Float32, 3}, v.data(), v.size());
}
void Mesh::SetTangents(std::span<const Vector4> v) {
  SetAttribute({VertexAttribute::Tangent, VertexFormat::Float32, 4}, v.data(), v.size());
}
void Mesh::SetColors(std::span<const Color32> v) {
  SetAttribute({VertexAttribute::Color, VertexFormat::UNorm8, 4}, v.data(), v.size());
}
void Mesh::SetUVs(int channel, std::span<const Vector2> v) {
  SetAttribute({UVOf(channel), VertexFormat::Float32, 2}, v.data(), v.size());
}
void Mesh::SetUVs(int channel, std::span<const Vector4> v) {
  SetAttribute({UVOf(channel), VertexFormat::Float32, 4}, v.data(), v.size());
}

template <class V>
std::vector<V> Mesh::GetAttribute(VertexAttribute attribute) const {
  CheckReadable();
  constexpr bool bytes = std::is_same_v<V, Color32>;
  constexpr int wanted = bytes ? 4 : sizeof(V) / 4;
  int offset = OffsetOf(_layout, attribute);
  if (offset < 0) return {};
  VertexElement element =
      *std::find_if(_layout.begin(), _layout.end(), [&](auto& e) { return e.attribute == attribute; });
  std::vector<V> values(_vertexCount);
  for (int i = 0; i < _vertexCount; ++i) {
    const uint8_t* from = &_vertices[static_cast<size_t>(i) * _stride + offset];
    // Components that are not stored keep these values: a position of two floats gets z = 0, a
    // colour without alpha becomes opaque.
    float read[4] = {0, 0, 0, 1};
    for (int c = 0; c < element.components; ++c) {
      if (element.format == VertexFormat::UNorm8)
        read[c] = from[c] / 255.0f;
      else
        std::memcpy(&read[c], from + c * 4, 4);
    }
    if constexpr (bytes)
      values[i] = Color{read[0], read[1], read[2], read[3]}.To32();
    else
      std::memcpy(&values[i], read, wanted * 4);
  }
  return values;
}
std::vector<Vector3> Mesh::GetVertices() const { return GetAttribute<Vector3>(VertexAttribute::Position); }
std::vector<Vector3> Mesh::GetNormals() const { return GetAttribute<Vector3>(VertexAttribute::Normal); }
std::vector<Vector4> Mesh::GetTangents() const { return GetAttribute<Vector4>(VertexAttribute::Tangent); }
std::vector<Color32> Mesh::GetColors() const { return GetAttribute<Color32>(VertexAttribute::Color); }
std::vector<Vector2> Mesh::GetUVs(int channel) const { return GetAttribute<Vector2>(UVOf(channel)); }

void Mesh::CheckIndices(std::span<const uint32_t> indices, int baseVertex, int vertexCount) const {
  for (uint32_t index : indices) {
    // 64 bits hold the sum without wrapping. With a base vertex of 100 and 104 vertices, index 3
    // is the last valid one; 4 gives 104 and is refused.
    int64_t vertex = static_cast<int64_t>(index) + baseVertex;
    if (vertex < 0 || vertex >= vertexCount)
      throw ArgumentOutOfRangeException("indices",
                                        fmt::format("Index {} of a mesh with {} vertices", vertex, vertexCount));
  }
}

// Replaces the range of one sub-mesh inside the shared array and moves the ranges behind it.
void Mesh::SetIndices(std::span<const int> given, Topology topology, int subMesh, int baseVertex) {
  CheckReadable();
  if (subMesh < 0 || subMesh >= GetSubMeshCount()) throw ArgumentOutOfRangeException("subMesh");
  if (topology == Topology::Triangles && given.size() % 3)
    throw ArgumentException("The number of a triangle list's indices is a multiple of 3", "indices");
  // A negative index becomes a huge one and is refused.
  std::vector<uint32_t> indices(given.begin(), given.end());
  CheckIndices(indices, baseVertex, _vertexCount);
  SubMesh& part = _subMeshes[subMesh];
  // Erasing gives the place where the old range began, and the new indices go in right there.
  auto at = _indices.erase(_indices.begin() + part.firstIndex, _indices.begin() + part.firstIndex + part.indexCount);
  _indices.insert(at, indices.begin(), indices.end());
  // Needs the old count, so it comes before the part is overwritten. If a first part grows from 6
  // to 12 indices, the second one's start moves from 6 to 12.
  int grown = static_cast<int>(indices.size()) - part.indexCount;
  part = {topology, part.firstIndex, static_cast<int>(indices.size()), baseVertex};
  for (int i = subMesh + 1; i < GetSubMeshCount(); ++i) _subMeshes[i].firstIndex += grown;
  MarkChanged();
}

// Gives the indices as they were set, without the base vertex added. They stay in memory after an
// upload, so this works for a non-readable mesh too.
std::vector<int> Mesh::GetIndices(int subMesh) const {
  if (subMesh < 0 || subMesh >= GetSubMeshCount()) throw ArgumentOutOfRangeException("subMesh");
  auto first = _indices.begin() + _subMeshes[subMesh].firstIndex;
  return {first, first + _subMeshes[subMesh].indexCount};
}

void Mesh::SetSubMeshCount(int count) {
  CheckReadable();
  if (count < 1) throw ArgumentOutOfRangeException("count");
  // The ranges lie one behind the other in the order of the sub-meshes, so cutting at the first
  // dropped one removes the indices of all that follow.
  if (count < GetSubMeshCount()) _indices.resize(_subMeshes[count].firstIndex);
  // New sub-meshes begin at the end of the array and are empty.
  _subMeshes.resize(count, {.firstIndex = static_cast<int>(_indices.size())});
  MarkChanged();
}

const Bounds& Mesh::GetBounds() const {
  if (!_bounds) {
    std::vector<Vector3> positions = GetVertices();
    _bounds.emplace();
    // Begins at a vertex; growing from the default centre would draw a point into the box that may
    // lie far from the mesh.
    if (!positions.empty()) _bounds->center = positions[0];
    for (Vector3 position : positions) _bounds->Encapsulate(position);
  }
  return *_bounds;
}
// Fixes the box until RecalculateBounds() or Clear(). The version stays the same, as no vertex
// data changes.
void Mesh::SetBounds(const Bounds& bounds) {
  _bounds = bounds;
  _boundsGiven = true;
}
void Mesh::RecalculateBounds() {
  // A non-readable mesh keeps its box, because it could not be calculated again.
  if (_readable) _bounds.reset();
  _boundsGiven = false;
}

// Adds up the normals of the triangles around each vertex and brings the sums to unit length.
// Vertices are joined by index, not by place, so two at the same spot keep separate normals and
// the edge stays hard. A vertex without triangles gets a zero normal.
void Mesh::RecalculateNormals() {
  std::vector<Vector3> positions = GetVertices(), normals(positions.size());
  for (auto& part : _subMeshes) {
    if (part.topology != Topology::Triangles) continue;
    for (int i = part.firstIndex; i + 2 < part.firstIndex + part.indexCount; i += 3) {
      uint32_t corner[3];
      // A negative base vertex wraps around in unsigned arithmetic and still gives the right
      // vertex, as the checked sum is not negative.
      for (int k = 0; k < 3; ++k) corner[k] = _indices[i + k] + part.baseVertex;
      // The length of the cross product is twice the triangle's area, so large triangles count for
      // more. A right triangle with legs of 3 adds a vector of length 9, one with legs of 1 adds
      // length 1.
      Vector3 normal = Cross(positions[corner[1]] - positions[corner[0]], positions[corner[2]] - positions[corner[0]]);
      for (uint32_t vertex : corner) normals[vertex] += normal;
    }
  }
  for (Vector3& normal : normals) normal = ToUnitLength(normal);
  SetNormals(normals);
}

// Finds for each vertex the directions in which U and V grow, summed over its triangles, and makes
// a tangent from them. It needs normals and the first UV set; without them the tangents stay as
// they are.
void Mesh::RecalculateTangents() {
  const std::vector<Vector3> positions = GetVertices(), normals = GetNormals();
  const std::vector<Vector2> uvs = GetUVs(0);
  if (normals.empty() || uvs.empty()) return;
  std::vector<Vector3> alongU(positions.size()), alongV(positions.size());
  for (const SubMesh& part : _subMeshes) {
    if (part.topology != Topology::Triangles) continue;
    for (int i = part.firstIndex; i + 2 < part.firstIndex + part.indexCount; i += 3) {
      const uint32_t a = _indices[i] + part.baseVertex, b = _indices[i + 1] + part.baseVertex,
                     c = _indices[i + 2] + part.baseVertex;
      const Vector3 ab = positions[b] - positions[a], ac = positions[c] - positions[a];
      const Vector2 uvAB = uvs[b] - uvs[a], uvAC = uvs[c] - uvs[a];
      // Only the sign of the UV area is used. Dividing by the area would fail for triangles whose
      // UVs fall on a line; this way they add nothing, and others count by their UV area.
      const float turn = std::copysign(1.0f, uvAB.x * uvAC.y - uvAC.x * uvAB.y);
      for (const uint32_t vertex : {a, b, c}) {
        // For edges 1, 0, 0 and 0, 1, 0 with UV steps 1, 0 and 0, 1 this gives 1, 0, 0 along U and
        // 0, 1, 0 along V.
        alongU[vertex] += (ab * uvAC.y - ac * uvAB.y) * turn;
        alongV[vertex] += (ac * uvAB.x - ab * uvAC.x) * turn;
      }
    }
  }
  std::vector<Vector4> tangents;
  for (size_t i = 0; i < positions.size(); ++i) {
    // Takes away the part along the normal, so the tangent is at a right angle to it.
    const Vector3 tangent = ToUnitLength(alongU[i] - normals[i] * Dot(normals[i], alongU[i]));
    // The fourth component tells which way the bitangent points. With a normal of 0, 0, 1 and U
    // mirrored, the tangent is -1, 0, 0 and the cross product 0, -1, 0 runs against V, so it is
    // -1.
    tangents.push_back(
        {tangent.x, tangent.y, tangent.z, Dot(Cross(normals[i], tangent), alongV[i]) < 0 ? -1.0f : 1.0f});
  }
  SetTangents(tangents);
}

void Mesh::MakeNonReadable() {
  // The box has to be calculated now, since GetVertices() throws as soon as the flag is off.
  GetBounds();
  _readable = false;
}
void Mesh::OnUploaded() {
  // Assigning a new vector gives the memory back, which clear() would not. The vertex count,
  // layout and indices remain.
  if (!_readable) _vertices = std::vector<uint8_t>();
}
void Mesh::CheckReadable() const {
  // After an upload the bytes may be gone while the count is still there, so reading by the count
  // would run past the end.
  if (!_readable) throw InvalidOperationException(fmt::format("The mesh '{}' is not readable", GetName()));
}

void Mesh::Clear() {
  // Must come before RecalculateBounds(), which drops the old box only for a readable mesh.
  _readable = true;
  _layout.clear();
  _vertices.clear();
  _indices.clear();
  // One empty sub-mesh remains, so indices can be set at once without setting the count.
  _subMeshes.assign(1, {});
  _stride = _vertexCount = 0;
  boneWeights.clear();
  bindPoses.clear();
  blendShapes.clear();
  RecalculateBounds();
  MarkChanged();
}

// The copy begins without a device object and gets its own on first use. Like the other members, a
// new one has to be copied here by hand.
Ref<Mesh> Mesh::Clone() const {
  CheckReadable();
  auto copy = New<Mesh>();
  copy->SetName(GetName());
  copy->_layout = _layout;
  copy->_vertices = _vertices;
  copy->_stride = _stride;
  copy->_vertexCount = _vertexCount;
  copy->_indices = _indices;
  copy->_subMeshes = _subMeshes;
  copy->_bounds = _bounds;
  copy->_boundsGiven = _boundsGiven;
  copy->boneWeights = boneWeights;
  copy->bindPoses = bindPoses;
  copy->blendShapes = blendShapes;
  return copy;
}

// Converts the bytes into plain lists, which throws for a non-readable mesh. Content takes
// positions, normals, colours, two UV sets and triangles; tangents and further UV sets are not
// among them.
void Mesh::BeforeSave() {
  _content = {GetVertices(), GetNormals(), GetColors(), GetUVs(0), GetUVs(1), {}};
  for (int i = 0; i < GetSubMeshCount(); ++i) _content.triangles.push_back(GetTriangles(i));
}
void Mesh::AfterLoad() {
  // Takes the lists out of the member, so their memory is freed at the end of this call.
  MeshContent content = std::exchange(_content, {});
  // Positions come first because they set the count that the other attributes and the triangles
  // are checked against.
  SetVertices(content.vertices);
  SetNormals(content.normals);
  SetColors(content.colors);
  SetUVs(0, content.uvs);
  SetUVs(1, content.lightmapUVs);
  // Content without triangles still needs one sub-mesh, as a count of 0 is refused.
  SetSubMeshCount(std::max(static_cast<int>(content.triangles.size()), 1));
  for (size_t i = 0; i < content.triangles.size(); ++i) SetTriangles(content.triangles[i], static_cast<int>(i));
  CheckBoneWeights();
}

// Accepts either no weights at all or one sound entry for each vertex. It runs at the end of
// loading, when the vertex count is known.
void Mesh::CheckBoneWeights() {
  auto isSound = [&](const BoneWeight& weight) {
    float total = 0;
    for (int k = 0; k < 4; ++k) {
      // An unused slot may name any bone, so its number is not checked.
      if (weight.weights[k] == 0) continue;
      if (weight.weights[k] < 0 || static_cast<size_t>(weight.bones[k]) >= bindPoses.size()) return false;
      total += weight.weights[k];
    }
    // NaN fails the first comparison, infinity the second. The sum need not be 1.
    return total > 0 && std::isfinite(total);
  };
  if (boneWeights.empty() || (std::ssize(boneWeights) == _vertexCount && std::ranges::all_of(boneWeights, isSound)))
    return;
  // Dropped before throwing, so that whoever catches this is left with a mesh without weights
  // instead of unsound ones.
  boneWeights.clear();
  throw InvalidDataException(
      fmt::format("The bone weights do not fit {} vertices and {} bind poses", _vertexCount, bindPoses.size()));
}

RT_CLASS(BoneWeight, RT_FIELD(bones), RT_FIELD(weights));
RT_CLASS(MeshContent, RT_FIELD(vertices), RT_FIELD(normals), RT_FIELD(colors), RT_FIELD(uvs), RT_FIELD(lightmapUVs),
         RT_FIELD(triangles));
// Layout, bytes and indices are not listed: they pass through the content member, which
// BeforeSave() fills and AfterLoad() empties.
RT_CLASS(Mesh, RT_BASES(GraphicsResource, ISaveCallbacks), RT_STORED(content), RT_FIELD(boneWeights),
         RT_FIELD(bindPoses));

}  // namespace rt
