#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/render/Renderer.h"
#include "scene-tools/timeline-ext/TweenTrack.h"

// The track that tweens properties of a renderer's own material; other renderers that share the material keep theirs.
namespace Kestrum::Nimbo::Timeline {

class RendererShaderBehaviour : public TweenBehaviour {
  RT_OBJECT(RendererShaderBehaviour)
  enum class PropertyType { Int, Float, Texture, Color, Vector };
  RT_NESTED_ENUM(PropertyType, Int, Float, Texture, Color, Vector)

  // A start or an end. Only what belongs to the clip's type of property counts.
  class ShaderValue : public rt::Object {
    RT_OBJECT(ShaderValue)
    int GetIntValue() const { return _intValue; }
    float GetFloatValue() const { return _floatValue; }
    rt::Color GetColorValue() const { return _colorValue; }
    rt::Vector4 GetVector4Value() const { return _vector4Value; }
    rt::Vector2 GetTilingValue() const { return _tilingValue; }
    rt::Vector2 GetOffsetValue() const { return _offsetValue; }
    const rt::Ref<rt::Texture>& GetTextureValue() const { return _textureValue; }
    void SetValue(int value) { _intValue = value; }
    void SetValue(float value) { _floatValue = value; }
    void SetValue(rt::Color value) { _colorValue = value; }
    void SetValue(rt::Vector4 value) { _vector4Value = value; }
    void SetValue(rt::Ref<rt::Texture> value) { _textureValue = std::move(value); }
    void SetTilingValue(rt::Vector2 value) { _tilingValue = value; }
    void SetOffsetValue(rt::Vector2 value) { _offsetValue = value; }

   private:
    int _intValue = 0;
    float _floatValue = 0;
    rt::Color _colorValue;
    rt::Vector4 _vector4Value;
    rt::Vector2 _tilingValue, _offsetValue;
    rt::Ref<rt::Texture> _textureValue;
  };

  PropertyType GetClipPropertyType() const { return _propertyType; }
  const std::string& GetPropertyName() const { return _propertyName; }
  // Returns -1 without a name.
  int GetPropertyID();
  bool GetUpdateTiling() const { return _updateTiling; }
  bool GetUpdateOffset() const { return _updateOffset; }
  // With it the end value's texture is put in place while the clip plays, and stays afterwards.
  bool GetUpdateTexture() const { return _updateTexture; }
  const rt::Ref<ShaderValue>& GetStartValue() const { return _startValue; }
  const rt::Ref<ShaderValue>& GetEndValue() const { return _endValue; }
  // Returns whether the clip has its own start value. If not, it starts from the value that the material has in the
  // graph's first frame.
  bool GetUseStartLocation() const { return _useStartLocation; }
  bool GetIsInitStartLocation() const { return _isInitStartLocation; }
  const rt::Ref<rt::Material>& GetCurMaterial() const { return _material; }
  void SetMaterial(rt::Ref<rt::Material> material) { _material = std::move(material); }

  // Takes the start from the material, where that is asked for and has not been done.
  void InitValue();
  // Puts the end value's texture in place, where the clip does that.
  void PutTexture();

 private:
  PropertyType _propertyType = PropertyType::Int;
  bool _updateTiling = false, _updateOffset = false, _updateTexture = false;
  std::string _propertyName;
  std::optional<int> _propertyID;
  rt::Ref<ShaderValue> _startValue = rt::New<ShaderValue>(), _endValue = rt::New<ShaderValue>();
  bool _useStartLocation = true;
  bool _isInitStartLocation = false;
  rt::Ref<rt::Material> _material;
};

class RendererShaderClip : public TweenClip<RendererShaderBehaviour> {
  RT_OBJECT(RendererShaderClip)
  // Which of the renderer's materials. -1, and any other that it does not have, is the first.
  int MaterialsIndex = -1;
  // Gives the template that material, or none where there is no renderer or it has none.
  void SetTarget(const rt::Ref<rt::Renderer>& renderer);
};

// Writes all clips of the track into the material of the first.
class RendererShaderMixerBehaviour : public TweenMixerBehaviour<rt::Renderer, RendererShaderBehaviour> {
  RT_LOCAL_OBJECT(RendererShaderMixerBehaviour, TweenMixerBehaviour)
  void OnGraphStart(const rt::Ref<rt::Playable>& playable) override;

 protected:
  void SetupFrame() override;
  void Blend(RendererShaderBehaviour& behaviour, float progress, float inputWeight) override;
  void ApplyFrame() override;

 private:
  struct Mixers {
    IntMixer whole;
    FloatMixer number;
    ColorMixer color;
    Vector2Mixer tiling, offset;
    Vector4Mixer vector;
  };
  rt::OrderedMap<int, Mixers> _conditions;  // by the property's id, so that two properties do not mix
  rt::Ref<rt::Material> _material;
};

class RendererShaderTrack
    : public BindingTweenTrack<rt::Renderer, RendererShaderMixerBehaviour, RendererShaderBehaviour, RendererShaderClip,
                               &RendererShaderClip::SetTarget> {
  RT_OBJECT(RendererShaderTrack)
};

}  // namespace Kestrum::Nimbo::Timeline
