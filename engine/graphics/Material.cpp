#include "engine/graphics/Material.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {
namespace {

template <class T>
T ValueOr(const ShaderValue* value, T missing) {
  const T* typed = value ? std::get_if<T>(value) : nullptr;
  return typed ? *typed : missing;
}

}  // namespace

PropertyId GetScaleOffsetId(PropertyId texture) { return texture.GetName() + "_ST"; }

Material::Material(Ref<Shader> shader) : _shader(std::move(shader)) {
  if (!_shader) throw ArgumentNullException("shader");
}

Ref<Material> Material::Clone() const {
  auto copy = New<Material>(_shader);
  copy->SetName(GetName());
  copy->values = values;
  copy->keywords = keywords;
  copy->_renderQueue = _renderQueue;
  return copy;
}

const ShaderValue* Material::Find(PropertyId id) const {
  const ShaderValue* value = values.Find(id);
  return value || !_shader ? value : _shader->GetDefaults().Find(id);
}
bool Material::HasProperty(PropertyId id) const { return _shader && _shader->GetDefaults().Find(id); }

float Material::GetFloat(PropertyId id) const {
  const ShaderValue* value = Find(id);
  return value && std::holds_alternative<int>(*value) ? static_cast<float>(std::get<int>(*value)) : ValueOr(value, 0.0f);
}
int Material::GetInt(PropertyId id) const {
  const ShaderValue* value = Find(id);
  return value && std::holds_alternative<float>(*value) ? ToInt(std::get<float>(*value)) : ValueOr(value, 0);
}
Vector4 Material::GetVector(PropertyId id) const { return ValueOr(Find(id), Vector4()); }
Color Material::GetColor(PropertyId id) const {
  Vector4 v = GetVector(id);
  return {v.x, v.y, v.z, v.w};
}
Matrix4x4 Material::GetMatrix(PropertyId id) const { return ValueOr(Find(id), Matrix4x4()); }
Ref<Texture> Material::GetTexture(PropertyId id) const {
  return ValueOr(values.Find(id), TextureValue()).target.texture;
}

static Vector4 ScaleOffset(const Material& material, PropertyId texture) {
  return material.values.Get(GetScaleOffsetId(texture), Vector4{1, 1, 0, 0});
}
Vector2 Material::GetTextureScale(PropertyId id) const {
  Vector4 v = ScaleOffset(*this, id);
  return {v.x, v.y};
}
void Material::SetTextureScale(PropertyId id, Vector2 scale) {
  Vector4 v = ScaleOffset(*this, id);
  SetVector(GetScaleOffsetId(id), {scale.x, scale.y, v.z, v.w});
}
Vector2 Material::GetTextureOffset(PropertyId id) const {
  Vector4 v = ScaleOffset(*this, id);
  return {v.z, v.w};
}
void Material::SetTextureOffset(PropertyId id, Vector2 offset) {
  Vector4 v = ScaleOffset(*this, id);
  SetVector(GetScaleOffsetId(id), {v.x, v.y, offset.x, offset.y});
}

}  // namespace rt

RT_CLASS(rt::Material, RT_BASES(rt::EngineObject), RT_PROPERTY(Shader), RT_PROPERTY(RenderQueue));
