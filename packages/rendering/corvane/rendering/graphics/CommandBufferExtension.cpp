/*
 * Records draws of shared meshes, with the numbers for their shaders set as globals just before.
 * Every full-screen variant ends in Draw::Once; they differ in the viewport and in the scales and
 * offsets that they pass. The draws go to whatever target is bound, so callers bind one first. The
 * meshes are made on first use and held until the process ends.
 */
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"

#include "engine/core/StateReset.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"

namespace Corvane::CommandBufferExtension {
namespace {

const rt::PropertyId m_FSProjectionMatrixId("_FSProjectionMatrix"), m_FSGlobalSTId("_FSGlobalST"),
    m_FSLocalSTId("_FSLocalST"), ID_CUBE_TO_WORLD("_CubeToWorld"), ID_WORLD_TO_CUBE("_WorldToCube");
constexpr rt::Vector4 kWhole{1, 1, 0, 0};

rt::Ref<rt::Mesh> m_FullScreen, m_InvFullScreen, m_Cube;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { m_FullScreen = m_InvFullScreen = m_Cube = nullptr; });

struct Vertex {
  rt::Vector4 Position;  // w is the corner's number
  rt::Vector2 UV;
};

const rt::Ref<rt::Mesh>& GetTriangle(bool reverse) {
  // Reaching out to 3 lets one triangle cover the square from -1 to 1, without the diagonal seam
  // of two. At x = 1, halfway along the edge, U is 1, so the visible part still runs from 0 to 1.
  static constexpr Vertex corners[] = {{{-1, -1, 1, 0}, {0, 0}}, {{-1, 3, 1, 1}, {0, 2}}, {{3, -1, 1, 2}, {2, 0}}};
  rt::Ref<rt::Mesh>& mesh = reverse ? m_InvFullScreen : m_FullScreen;
  if (mesh) return mesh;
  mesh = rt::New<rt::Mesh>();
  mesh->SetName(reverse ? "Reverse Full Screen" : "Full Screen");
  mesh->SetVertexData<Vertex>({{rt::VertexAttribute::Position, rt::VertexFormat::Float32, 4},
                               {rt::VertexAttribute::UV0, rt::VertexFormat::Float32, 2}},
                              corners);
  mesh->SetTriangles(reverse ? std::array{0, 2, 1} : std::array{0, 1, 2});
  return mesh;
}

const rt::Ref<rt::Mesh>& GetCube() {
  constexpr float h = 0.5f;
  static constexpr rt::Vector3 corners[] = {{-h, -h, -h}, {-h, h, -h}, {h, h, -h}, {h, -h, -h},
                                            {-h, -h, h},  {-h, h, h},  {h, h, h},  {h, -h, h}};
  // All triangles are wound the same way as seen from outside, so culling treats the faces alike.
  // The faces share eight corners, which leaves no room for normals or UVs per face.
  static constexpr int triangles[] = {0, 1, 2, 2, 3, 0, 4, 5, 1, 1, 0, 4, 3, 2, 6, 6, 7, 3,
                                      1, 5, 6, 6, 2, 1, 4, 0, 3, 3, 7, 4, 7, 6, 5, 5, 4, 7};
  if (m_Cube) return m_Cube;
  m_Cube = rt::New<rt::Mesh>();
  m_Cube->SetName("Cube");
  m_Cube->SetVertices(corners);
  m_Cube->SetTriangles(triangles);
  return m_Cube;
}

rt::Matrix4x4 GetProjection(bool backBuffer) {
  constexpr rt::Matrix4x4 quarterTurn{{0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
  const GraphicsInfo& info = GraphicsInfo::Get();
  rt::Matrix4x4 projection =
      Rendering::EngineGraphics::GetGPUProjectionMatrix(rt::Matrix4x4::Identity(), !backBuffer && info.UVStartsAtTop);
  return backBuffer && info.GraphicsType == rt::GraphicsDeviceType::Vulkan ? projection * quarterTurn : projection;
}

struct Draw {
  rt::CommandBuffer& command;
  const rt::Ref<rt::Material>& material;
  int pass;
  bool backBuffer, reverse;

  void Once(rt::Vector4 global, rt::Vector4 local) const {
    // Globals outlive a draw, so all three are set each time. Otherwise a draw over the whole
    // target would reuse the offsets of an earlier piece.
    command.SetGlobal(m_FSGlobalSTId, global);
    command.SetGlobal(m_FSLocalSTId, local);
    command.SetGlobal(m_FSProjectionMatrixId, GetProjection(backBuffer));
    command.DrawMesh(GetTriangle(reverse), rt::Matrix4x4::Identity(), material, 0, pass);
  }
};

// A stretch of the buffer along one axis, and the part of the whole draw that it shows.
struct Piece {
  float start, length;
  float scale, offset;
};

// Cuts the stretch wherever it crosses a multiple of the buffer's size, and moves the pieces into the buffer.
std::vector<Piece> Wrap(float start, float length, float size) {
  constexpr size_t kMostPieces = 64;
  std::vector<Piece> pieces;
  // Written so that NaN fails too. An empty result means that nothing is drawn.
  if (!(length > 0 && size >= 1 && std::isfinite(start + length))) return pieces;
  // A start less than a pixel before zero is kept, and one further out is moved by whole sizes.
  // With size 64, start -10 becomes -10 + 64 = 54.
  float at = start <= -1 || start >= size ? start - std::floor(start / size) * size : start;
  // Pieces after the first start at 0. Whatever is left after the limit of 64 pieces is not drawn.
  for (float done = 0; done < length && pieces.size() < kMostPieces; at = 0) {
    // An overhang of less than a pixel stays in its piece. Start -10, length 100 and size 64 give
    // the starts 54, 0 and 0, the lengths 10, 64 and 26, and the offsets 0, 0.1 and 0.74.
    const float rest = length - done, part = at + rest >= size + 1 ? size - at : rest;
    pieces.push_back({at, part, part / length, done / length});
    // The last piece sets this to the length itself, since a rounded sum could fall short and
    // leave a sliver for another turn.
    done = part == rest ? length : done + part;
  }
  return pieces;
}

void SetTarget(rt::CommandBuffer& command, const rt::TargetId& target, bool loaded, bool isColor) {
  const rt::command::TargetBinding kept{target, loaded ? rt::LoadAction::Load : rt::LoadAction::DontCare,
                                        rt::StoreAction::Store};
  // This half is bound but neither loaded nor stored, so its content cannot be relied on
  // afterwards.
  const rt::command::TargetBinding unused{target, rt::LoadAction::DontCare, rt::StoreAction::DontCare};
  command.SetRenderTarget({isColor ? kept : unused}, isColor ? unused : kept);
}

}  // namespace

void DrawFullScreen(rt::CommandBuffer& command, const rt::Ref<rt::Material>& material, int pass, bool backBuffer,
                    bool reverse) {
  Draw{command, material, pass, backBuffer, reverse}.Once(kWhole, kWhole);
}

void DrawFullScreen(rt::CommandBuffer& command, rt::Rect viewport, const rt::Ref<rt::Material>& material, int pass,
                    bool backBuffer, bool reverse) {
  SetViewport(command, viewport);
  DrawFullScreen(command, material, pass, backBuffer, reverse);
}

void DrawScreen(rt::CommandBuffer& command, rt::Rect rect, const rt::Ref<rt::Material>& material, int pass,
                bool backBuffer, bool reverse) {
  Draw{command, material, pass, backBuffer, reverse}.Once({rect.width, rect.height, rect.x, rect.y}, kWhole);
}

void DrawFullScreenRepeat(rt::CommandBuffer& command, const rt::Ref<rt::Material>& material, int pass,
                          rt::Rect viewport, rt::Vector2 size, bool backBuffer) {
  const Draw draw{command, material, pass, backBuffer, false};
  // The rows are cut once and serve each column. If either axis yields no pieces, nothing is
  // recorded.
  const std::vector<Piece> rows = Wrap(viewport.y, viewport.height, size.y);
  for (const Piece& x : Wrap(viewport.x, viewport.width, size.x)) {
    for (const Piece& y : rows) {
      SetViewport(command, {x.start, y.start, x.length, y.length});
      draw.Once({x.length / size.x, y.length / size.y, x.start / size.x, y.start / size.y},
                {x.scale, y.scale, x.offset, y.offset});
    }
  }
}

void DrawCube(rt::CommandBuffer& command, const rt::Matrix4x4& localToWorld, const rt::Ref<rt::Material>& material,
              int pass) {
  command.SetGlobal(ID_CUBE_TO_WORLD, localToWorld);
  command.SetGlobal(ID_WORLD_TO_CUBE, localToWorld.Inverse());
  command.DrawMesh(GetCube(), rt::Matrix4x4::Identity(), material, 0, pass);
}

void SetColorTarget(rt::CommandBuffer& command, const rt::TargetId& target, bool loaded) {
  SetTarget(command, target, loaded, true);
}
void SetDepthTarget(rt::CommandBuffer& command, const rt::TargetId& target, bool loaded) {
  SetTarget(command, target, loaded, false);
}

void SetViewport(rt::CommandBuffer& command, const rt::Texture& texture) {
  command.SetViewport({0, 0, texture.GetWidth(), texture.GetHeight()});
}

void SetViewport(rt::CommandBuffer& command, rt::Rect viewport) {
  const float x = std::round(viewport.x), y = std::round(viewport.y);
  // The size comes from the rounded edges, not from the width. A rectangle from 10.4 to 15.6
  // covers 10 to 16, where its neighbour starts; rounding the width of 5.2 to 5 would leave pixel
  // 15 open.
  command.SetViewport({rt::ToInt(x), rt::ToInt(y), rt::ToInt(std::round(viewport.Max().x) - x),
                       rt::ToInt(std::round(viewport.Max().y) - y)});
}

}  // namespace Corvane::CommandBufferExtension
