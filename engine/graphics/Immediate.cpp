/*
 * Draws quads without a camera by building a mesh and a command buffer for each call and executing
 * them at once. All drawing goes to one shared active target, where null means the screen.
 * DrawQuads() draws into the target that is set, while BlitMultiTap() first makes its destination
 * the active one and leaves it so. Both end in Draw(), which reads the active target at that
 * moment, so it has to be set before.
 */
#include "engine/graphics/Immediate.h"

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/graphics/GraphicsDevice.h"

namespace rt::Immediate {
namespace {

Ref<RenderTexture> active;
const StateReset reset(Until::ProcessEnds, [] { active = nullptr; });

// The records are corners: a position of two floats, then the given elements.
template <class Record>
void Draw(std::span<const Record> records, std::vector<VertexElement> elements, const Ref<Material>& material, int pass,
          ShaderValues values) {
  std::vector<int> triangles;
  // Nine corners give quads at 0 and 4; the ninth is ignored. Each quad becomes the triangles 0,
  // 1, 2 and 0, 2, 3, which share a diagonal and keep the corners' direction.
  for (int first = 0; first + 3 < std::ssize(records); first += 4) {
    for (int corner : {0, 1, 2, 0, 2, 3}) triangles.push_back(first + corner);
  }
  if (triangles.empty()) return;
  auto mesh = New<Mesh>();
  // The elements must stand in the order of the record's members, as the records become the vertex
  // bytes unchanged.
  elements.insert(elements.begin(), {VertexAttribute::Position, VertexFormat::Float32, 2});
  mesh->SetVertexData(std::move(elements), records);
  mesh->SetTriangles(triangles);
  values.Set("engine_MatrixVP", Matrix4x4::Ortho(0, 1, 0, 1, -1, 1));
  GraphicsDevice& device = GraphicsDevice::Get();
  auto commands = New<CommandBuffer>();
  commands->SetRenderTarget(active.IsNull() ? device.GetScreen() : active);
  commands->DrawMesh(mesh, Matrix4x4::Identity(), material, 0, pass, std::make_shared<ShaderValues>(std::move(values)));
  // What was meant for a destroyed target must not land on the screen.
  if (active || active.IsNull()) device.Execute(*commands);
}

VertexElement Coordinates(VertexAttribute set) { return {set, VertexFormat::Float32, 2}; }

}  // namespace

// Relies on None being the first and D24S8 the last format of the enum.
bool IsFormatSupported(TextureFormat format) { return format > TextureFormat::None && format <= TextureFormat::D24S8; }

// The reference shows later changes of the target too; whoever wants to restore it has to keep a
// copy.
const Ref<RenderTexture>& GetActiveTarget() { return active; }
void SetActiveTarget(const Ref<RenderTexture>& target) { active = target; }

void DrawQuads(std::span<const Corner> corners, const Ref<Material>& material, int pass) {
  Draw(corners, {Coordinates(VertexAttribute::UV0), {VertexAttribute::Color, VertexFormat::Float32, 4}}, material, pass,
       {});
}

void BlitMultiTap(const Ref<Texture>& source, const Ref<RenderTexture>& destination, const Ref<Material>& material,
                  const std::array<Vector2, 4>& offsets, int pass) {
  if (!source) throw ArgumentNullException("source");
  using Record = std::array<Vector2, 5>;
  // The size of one texel in coordinates: 1/256 across for a source 256 wide, so an offset of 2
  // moves a tap by 2/256.
  const Vector2 texel{1.0f / source->GetWidth(), 1.0f / source->GetHeight()};
  // Only the position is given here. It serves as the unmoved texture coordinate as well, because
  // both run from 0 to 1, and the loop fills the four taps behind it from it.
  Record records[] = {{Vector2{0, 0}}, {Vector2{0, 1}}, {Vector2{1, 1}}, {Vector2{1, 0}}};
  for (Record& record : records) {
    for (size_t tap = 0; tap < offsets.size(); ++tap) record[tap + 1] = record[0] + offsets[tap] * texel;
  }
  ShaderValues values;
  values.SetTexture("_MainTex", source);
  SetActiveTarget(destination);
  using enum VertexAttribute;
  Draw<Record>(records, {Coordinates(UV0), Coordinates(UV1), Coordinates(UV2), Coordinates(UV3)}, material, pass,
               std::move(values));
}

}  // namespace rt::Immediate
