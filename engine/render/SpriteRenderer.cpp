#include "engine/render/SpriteRenderer.h"

#include "engine/core/Describe.h"

namespace rt {

SpriteRenderer::SpriteRenderer() {
  static Ref<Material> common;
  if (!common) common = New<Material>(Shader::Find("Sprites/Default"));
  SetSharedMaterial(common);
}

Bounds SpriteRenderer::GetBounds() const {
  const Matrix4x4& matrix = GetTransform()->GetLocalToWorldMatrix();
  return sprite ? TransformBounds(matrix, sprite->GetBounds()) : Bounds{matrix.GetPosition(), {}};
}

void SpriteRenderer::CollectDraws(std::vector<RendererDraw>& draws) {
  static const PropertyId mainTexture("_MainTex"), tint("_Color");
  Ref<Material> material = GetSharedMaterial();
  if (!sprite || !sprite->GetTexture() || !material) return;
  auto values = std::make_shared<ShaderValues>();
  values->SetTexture(mainTexture, sprite->GetTexture());
  values->SetColor(tint, color * material->GetColor(tint));
  draws.push_back({sprite->GetMesh(), 0, material, GetTransform()->GetLocalToWorldMatrix(), std::move(values)});
}

}  // namespace rt

RT_CLASS(rt::SpriteRenderer, RT_BASES(rt::Renderer), RT_FIELD(sprite), RT_FIELD(color));
