#include "games-2d/shapes/ScreenEffects.h"

#include <cmath>
#include <numbers>

#include "engine/core/Describe.h"
#include "engine/device/Input.h"
#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Immediate.h"
#include "engine/render/Camera.h"
#include "engine/tasks/Time.h"
#include "games-2d/shapes/GridShape.h"

namespace Kestrum::Modules::Effect {

RT_CLASS(EffectRipple, RT_BASES(rt::Behaviour), RT_FIELD(texture), RT_FIELD(textureScale), RT_FIELD(gridSize),
         RT_FIELD(rippleStrength), RT_FIELD(anchor));
RT_CLASS(DrawTexture, RT_BASES(rt::Component), RT_FIELD(size), RT_FIELD(anchor));

namespace {

constexpr float kStepSeconds = 0.022222223f;
constexpr float kTexCoordPerHeight = 0.0009541985f;

}  // namespace

void EffectRipple::OnCreated() {
  mesh = rt::New<rt::Mesh>();
  mesh->SetName("MeshSprite");
  GetSceneObject()->GetOrAddComponent<rt::MeshFilter>()->mesh = mesh;
  material = rt::New<rt::Material>(rt::Shader::Find("Sprites/Default"));
  material->SetName("MeshSprite");
  GetSceneObject()->GetOrAddComponent<rt::MeshRenderer>()->SetSharedMaterial(material);
  BuildGrid();
}

void EffectRipple::SetTexture(const rt::Ref<rt::Texture>& value) {
  texture = value;
  BuildGrid();
}

void EffectRipple::BuildGrid() {
  if (!texture || !mesh) return;
  if (!(gridSize > 0)) throw rt::ArgumentOutOfRangeException("gridSize");
  const float pixelsX = static_cast<float>(texture->GetWidth()), pixelsY = static_cast<float>(texture->GetHeight());
  const double across = std::ceil(double(pixelsX) / gridSize) + 1, up = std::ceil(double(pixelsY) / gridSize) + 1;
  if (across * up > 1 << 20) throw rt::ArgumentOutOfRangeException("gridSize");
  const rt::Vector2 newSize{textureScale * pixelsX / 100, textureScale * pixelsY / 100};
  // Scenes may say 1, where that has never counted.
  if (rippleStrength > 0 && rippleStrength <= 1) rippleStrength = 8;
  GridShape grid(static_cast<int>(across), static_cast<int>(up), newSize, anchor);
  material->SetMainTexture(texture);
  col = static_cast<int>(across);
  row = static_cast<int>(up);
  width = newSize.x;
  height = newSize.y;
  m_ratio = height / pixelsY;
  m_gridSize = gridSize * m_ratio;
  vertices = std::move(grid.vertices);
  org_uvs = uvs = std::move(grid.uvs);
  m_srcMat.assign(vertices.size(), 0);
  m_dstMat.assign(vertices.size(), 0);
  mesh->Clear();
  mesh->SetVertices(vertices);
  mesh->SetUVs(0, std::span<const rt::Vector2>(uvs));
  mesh->SetTriangles(grid.triangles);
}

void EffectRipple::SetAnchor(float x, float y) {
  anchor = {x, y};
  if (vertices.empty()) return;
  vertices = GridShape::GetPoints(col, row, {width, height}, anchor);
  mesh->SetVertices(vertices);
}

void EffectRipple::DoTouch(float strength, float radius) { DoTouch(rt::Input::GetMousePosition(), strength, radius); }

void EffectRipple::DoTouch(rt::Vector2 screenPosition, float strength, float radius) {
  const rt::Ref<rt::Camera> camera = rt::Camera::GetMain();
  if (!camera || vertices.empty() || !(m_gridSize > 0)) return;
  const rt::Vector3 world = camera->ScreenToWorldPoint({screenPosition.x, screenPosition.y, 0});
  const rt::Vector3 local = GetTransform()->InverseTransformPoint(world);
  const rt::Vector2 corner = anchor * rt::Vector2{width, height};
  const rt::Vector2 touch = rt::Vector2{local.x, local.y} + corner;
  const float reach = m_ratio * radius;
  // The points at the rim never move.
  auto range = [&](float at, int count) {
    const float last = static_cast<float>(count - 2);
    const float from = std::clamp(std::floor((at - reach) / m_gridSize) + 1, 1.f, last + 1);
    const float to = std::clamp(std::ceil((at + reach) / m_gridSize), 0.f, last);
    return std::pair(static_cast<int>(from), static_cast<int>(to));
  };
  if (!std::isfinite(touch.x + touch.y + reach + strength)) return;
  const auto [firstRow, lastRow] = range(touch.y, row);
  const auto [firstCol, lastCol] = range(touch.x, col);
  for (int i = firstRow; i <= lastRow; ++i) {
    for (int j = firstCol; j <= lastCol; ++j) {
      const size_t at = size_t(i) * col + j;
      const float distance = (corner + rt::Vector2{vertices[at].x, vertices[at].y} - touch).Magnitude();
      if (distance < reach)
        m_srcMat[at] -= (0.5f * std::cos(distance * std::numbers::pi_v<float> / reach) + 0.5f) * strength;
    }
  }
}

void EffectRipple::OnFrame() {
  m_time += rt::Time::GetDeltaTime();
  if (m_time < kStepSeconds) return;
  m_time = 0;
  if (!vertices.empty()) Step();
}

void EffectRipple::Step() {
  // With less than 1 the water would never come to rest.
  const float lasting = rippleStrength > 1 ? 0.5f - 0.5f / rippleStrength : 0;
  for (int i = 1; i < row - 1; ++i) {
    for (int j = 1; j < col - 1; ++j) {
      const size_t at = size_t(i) * col + j;
      const float a = m_srcMat[at - col], b = m_srcMat[at + col], c = m_srcMat[at - 1], d = m_srcMat[at + 1];
      m_dstMat[at] = lasting * (a + b + c + d - 2 * m_dstMat[at]);
      uvs[at] = org_uvs[at] + rt::Vector2{a - b, c - d} * kTexCoordPerHeight;
    }
  }
  mesh->SetUVs(0, std::span<const rt::Vector2>(uvs));
  std::swap(m_srcMat, m_dstMat);
}

rt::Vector2Int DrawTexture::GetPixels() const {
  auto pixels = [](float units) { return rt::ToInt(std::clamp(std::floor(units * 100), 0.f, 8192.f)); };
  return {pixels(size.x), pixels(size.y)};
}

void DrawTexture::OnCreated() {
  spr = GetSceneObject()->GetOrAddComponent<rt::SpriteRenderer>();
  MakeSurface();
}

void DrawTexture::MakeSurface() {
  const rt::Vector2Int pixels = GetPixels();
  if (_surface || !spr || pixels.x == 0 || pixels.y == 0) return;
  _surface = rt::RenderTexture::GetTemporary(
      {.width = pixels.x, .height = pixels.y, .color = rt::TextureFormat::RGBA8, .depth = rt::TextureFormat::D24S8});
  rt::Ref<rt::Material> shown = spr->GetMaterial();
  if (!shown || !shown->HasProperty("render_texture")) {
    shown = rt::New<rt::Material>(rt::Shader::Find("Kestrum/DrawTexture"));
    spr->SetMaterial(shown);
  }
  shown->SetTexture("render_texture", _surface);
  RebuildSprite();
  Clear();
}

void DrawTexture::RebuildSprite() {
  const rt::Vector2Int pixels = GetPixels();
  if (!spr || pixels.x == 0 || pixels.y == 0) return;
  spr->sprite = rt::New<rt::Sprite>(rt::New<rt::Texture2D>(pixels.x, pixels.y), rt::Rect(), anchor);
}

void DrawTexture::SetAnchor(rt::Vector2 value) {
  anchor = value;
  RebuildSprite();
}

void DrawTexture::Clear() {
  if (!_surface) return;
  const auto commands = rt::New<rt::CommandBuffer>();
  commands->SetRenderTarget(_surface);
  commands->ClearRenderTarget(true, true, {0, 0, 0, 0});
  rt::GraphicsDevice::Get().Execute(*commands);
}

void DrawTexture::Draw(const rt::Ref<rt::SceneObject>& object) {
  MakeSurface();  // a script that adds this sets the size afterwards
  if (!_surface || size.x == 0 || size.y == 0 || !object) return;
  const auto stamp = object->GetComponent<rt::SpriteRenderer>();
  if (!stamp || !stamp->sprite || !stamp->sprite->GetTexture()) return;
  const rt::Sprite& sprite = *stamp->sprite;
  const rt::Rect rect = sprite.GetRect();
  const rt::Rect uv = sprite.GetUVRect();
  rt::Ref<rt::Material> brush = stamp->GetMaterial();
  if (!brush) brush = rt::New<rt::Material>(rt::Shader::Find("Sprites/Default"));
  brush->SetTexture("_MainTex", sprite.GetTexture());
  std::array<rt::Immediate::Corner, 4> corners;
  constexpr rt::Vector2 kPlaces[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  for (int i = 0; i < 4; ++i) {
    const rt::Vector2 place = (kPlaces[i] * rect.Size() - sprite.GetPivot()) / sprite.GetPixelsPerUnit();
    const rt::Vector3 world = stamp->GetTransform()->TransformPoint({place.x, place.y, 0});
    const rt::Vector3 local = GetTransform()->InverseTransformPoint(world);
    corners[i].position = {anchor.x + local.x / size.x, anchor.y + local.y / size.y};
    corners[i].uv = uv.Min() + kPlaces[i] * uv.Size();
    corners[i].color = stamp->color;
  }
  const rt::Immediate::ActiveTarget target(_surface);
  rt::Immediate::DrawQuads(corners, brush);
}

void DrawTexture::Release() {
  if (_surface) rt::RenderTexture::ReleaseTemporary(_surface);
  _surface = nullptr;
  spr = nullptr;
}

}  // namespace Kestrum::Modules::Effect
