/*
 * Keeps a shader with the values and keywords set for it, and answers for unset values with the
 * shader's defaults. Getters look into the material's own values first and return zero where the
 * type does not fit. For content, BeforeSave() sorts the values by type into maps keyed by
 * property name, and AfterLoad() finds the shader by name and sets everything again. Scale and
 * offset of a texture share one vector under a derived property, so each setter reads the whole
 * vector before writing its half.
 */
#include "engine/graphics/Material.h"

#include "engine/core/Exception.h"
#include "engine/scene/content/AuthoredProperty.h"

namespace rt {
namespace {

// Gives the fallback both for no value and for a value of another type; nothing is converted here.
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

// The shader is shared with the copy. The maps for content are left out, as they mean nothing
// outside saving and loading. A new member of the class has to be added here by hand.
Ref<Material> Material::Clone() const {
  auto copy = New<Material>();
  copy->_shader = _shader;
  copy->SetName(GetName());
  copy->values = values;
  copy->keywords = keywords;
  copy->enableInstancing = enableInstancing;
  copy->_renderQueue = _renderQueue;
  return copy;
}

// A value set on the material hides the shader's default. The result is null if neither has one.
const ShaderValue* Material::Find(PropertyId id) const {
  const ShaderValue* value = values.Find(id);
  return value || !_shader ? value : _shader->GetDefaults().Find(id);
}
// Asks the shader alone: a value that was set but that the shader does not have does not count.
bool Material::HasProperty(PropertyId id) const { return _shader && _shader->GetDefaults().Find(id); }

float Material::GetFloat(PropertyId id) const {
  const ShaderValue* value = Find(id);
  // An int is accepted as a float, and GetInt() does the reverse. This matters after loading, when
  // all numbers have become floats.
  return value && std::holds_alternative<int>(*value) ? static_cast<float>(std::get<int>(*value))
                                                      : ValueOr(value, 0.0f);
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

void Material::BeforeSave() {
  _shaderName = _shader ? _shader->GetName() : "";
  // Leftovers of an earlier save would otherwise bring back properties that have since gone.
  _floats.clear();
  _vectors.clear();
  _textures.clear();
  _keywords.clear();
  for (auto& [id, value] : values.GetEntries()) {
    const std::string& name = PropertyId(id).GetName();
    if (auto number = std::get_if<float>(&value)) _floats[name] = *number;
    // Content has one map for numbers, so an int of 3 is saved as 3.0 and comes back as a float. A
    // matrix fits none of these maps and is not saved.
    if (auto number = std::get_if<int>(&value)) _floats[name] = static_cast<float>(*number);
    if (auto vector = std::get_if<Vector4>(&value)) _vectors[name] = *vector;
    if (auto texture = std::get_if<TextureValue>(&value)) _textures[name] = texture->target.texture;
  }
  for (int id : keywords.GetIds()) _keywords.push_back(PropertyId(id).GetName());
}

void Material::AfterLoad() {
  _shader = Shader::Find(_shaderName);
  for (auto& [name, value] : _floats) SetFloat(name, value);
  for (auto& [name, value] : _vectors) SetVector(name, value);
  // Else it would keep them in memory when it shows others.
  for (auto& [name, value] : std::exchange(_textures, {})) SetTexture(name, value);
  for (auto& name : _keywords) keywords.Enable(name);
  // The missing shader is reported last, so the material has its values and keywords even when
  // this throws.
  if (_shader) return;
  throw InvalidDataException(
      fmt::format("The material '{}' needs the shader '{}', which nobody knows", GetName(), _shaderName));
}

// The shader's defaults are not asked: until something is set, the scale is 1, 1 and the offset 0,
// 0.
static Vector4 ScaleOffset(const Material& material, PropertyId texture) {
  return material.values.Get(GetScaleOffsetId(texture), Vector4{1, 1, 0, 0});
}
Vector2 Material::GetTextureScale(PropertyId id) const {
  Vector4 v = ScaleOffset(*this, id);
  return {v.x, v.y};
}
void Material::SetTextureScale(PropertyId id, Vector2 scale) {
  Vector4 v = ScaleOffset(*this, id);
  // Keeps the other half. With an offset of 0.5, 0 set before, a scale of 2, 2 stores 2, 2, 0.5,
  // 0.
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

// The members "values" and "keywords" are not listed; content knows them only through the maps
// that BeforeSave() fills.
RT_CLASS(Material, RT_BASES(EngineObject, ISaveCallbacks), RT_FIELD(_shaderName).As("shader").Hidden().With(Serialized),
         RT_STORED(renderQueue), RT_STORED(floats), RT_STORED(vectors), RT_STORED(textures), RT_STORED(keywords),
         RT_FIELD(enableInstancing), RT_PROPERTY(Shader), RT_PROPERTY(RenderQueue));

}  // namespace rt
