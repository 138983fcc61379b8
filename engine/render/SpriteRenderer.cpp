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
  const Color c = color * material->GetColor(tint);
  if (!_values || _values->Get<Vector4>(tint) != Vector4{c.r, c.g, c.b, c.a} ||
      _values->Get<TextureValue>(mainTexture) != TextureValue{Ref<Texture>(sprite->GetTexture())}) {
    _values = std::make_shared<ShaderValues>();
    _values->SetTexture(mainTexture, sprite->GetTexture());
    _values->SetColor(tint, c);
  }
  draws.push_back({sprite->GetMesh(), 0, material, GetTransform()->GetLocalToWorldMatrix(), _values});
}

RT_CLASS(SpriteRenderer, RT_BASES(Renderer), RT_FIELD(sprite), RT_FIELD(color));

}  // namespace rt
