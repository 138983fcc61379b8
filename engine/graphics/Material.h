#pragma once
#include "engine/graphics/Shader.h"
#include "engine/scene/content/Authored.h"

namespace rt {

// A shader and the values of its properties.
//
//   auto material = New<Material>(Shader::Find("Sprites/Default"));
//   material->SetColor("_Color", Color::White());
class Material : public EngineObject, public ISaveCallbacks {
  RT_OBJECT(Material)
  Material() = default;  // for content, which names the shader
  explicit Material(Ref<Shader> shader);
  Ref<Material> Clone() const;

  const Ref<Shader>& GetShader() const { return _shader; }
  void SetShader(Ref<Shader> shader) { _shader = std::move(shader); }
  // -1, and then the shader's own.
  int GetRenderQueue() const { return _renderQueue < 0 && _shader ? _shader->GetRenderQueue() : _renderQueue; }
  void SetRenderQueue(int queue) { _renderQueue = queue; }

  // Getters give the shader's default for what was not set, and zero for what the shader doesn't have.
  float GetFloat(PropertyId id) const;
  void SetFloat(PropertyId id, float value) { values.Set(id, value); }
  int GetInt(PropertyId id) const;
  void SetInt(PropertyId id, int value) { values.Set(id, value); }
  Vector4 GetVector(PropertyId id) const;
  void SetVector(PropertyId id, Vector4 value) { values.Set(id, value); }
  Color GetColor(PropertyId id) const;
  void SetColor(PropertyId id, Color value) { values.SetColor(id, value); }
  Matrix4x4 GetMatrix(PropertyId id) const;
  void SetMatrix(PropertyId id, const Matrix4x4& value) { values.Set(id, value); }
  // Returns the texture that was set, or none. The shader's stand-in for a missing texture is never returned.
  Ref<Texture> GetTexture(PropertyId id) const;
  void SetTexture(PropertyId id, const Ref<Texture>& value) { values.SetTexture(id, value); }
  // Sampled at coordinate * scale + offset; 1 and 0 until set.
  Vector2 GetTextureScale(PropertyId id) const;
  void SetTextureScale(PropertyId id, Vector2 scale);
  Vector2 GetTextureOffset(PropertyId id) const;
  void SetTextureOffset(PropertyId id, Vector2 offset);
  bool HasProperty(PropertyId id) const;

  // "_Color" and "_MainTex".
  Color GetColor() const { return GetColor("_Color"); }
  void SetColor(Color color) { SetColor("_Color", color); }
  Ref<Texture> GetMainTexture() const { return GetTexture("_MainTex"); }
  void SetMainTexture(const Ref<Texture>& texture) { SetTexture("_MainTex", texture); }

  void BeforeSave() override;
  void AfterLoad() override;

  // What has been set, and the keywords that are on.
  ShaderValues values;
  KeywordSet keywords;
  // Its author allows many copies of a mesh in one draw. Those who make such draws ask; the device does not.
  bool enableInstancing = false;

 private:
  const ShaderValue* Find(PropertyId id) const;

  Ref<Shader> _shader;
  int _renderQueue = -1;

  // The same as content has it, only good while saving and loading.
  std::string _shaderName;
  OrderedMap<std::string, float> _floats;
  OrderedMap<std::string, Vector4> _vectors;  // colours too
  OrderedMap<std::string, Ref<Texture>> _textures;
  std::vector<std::string> _keywords;
};

// The property that holds a texture's scale (x, y) and offset (z, w): its name with "_ST".
PropertyId GetScaleOffsetId(PropertyId texture);

}  // namespace rt
