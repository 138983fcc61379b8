/*
 * Tweens numbers, colors, vectors and texture placement of one material. SetTarget hands the
 * clip's template a material of the bound renderer, and the mixer takes the one of its first input
 * when the graph starts. For a write, SetupFrame clears the mixers, Blend adds each clip to the
 * mixers of its property, and ApplyFrame sets the results on the material. Textures themselves are
 * not blended but put in place during Blend.
 */
#include "scene-tools/timeline-ext/RendererShaderTrack.h"

namespace Kestrum::Nimbo::Timeline {

RT_CLASS(RendererShaderBehaviour::ShaderValue, RT_MARK(rt::Serializable), RT_FIELD(_intValue), RT_FIELD(_floatValue),
         RT_FIELD(_colorValue), RT_FIELD(_vector4Value), RT_FIELD(_tilingValue), RT_FIELD(_offsetValue),
         RT_FIELD(_textureValue));
RT_CLASS(RendererShaderBehaviour, RT_BASES(TweenBehaviour), RT_FIELD(_propertyType), RT_FIELD(_updateTiling),
         RT_FIELD(_updateOffset), RT_FIELD(_updateTexture), RT_FIELD(_propertyName), RT_FIELD(_startValue),
         RT_FIELD(_endValue), RT_FIELD(_useStartLocation), RT_FIELD(_material).Hidden());
RT_CLASS(RendererShaderClip, RT_BASES(Self::TweenClip), RT_FIELD(MaterialsIndex));
RT_CLASS(RendererShaderTrack, RT_BASES(Self::BindingTweenTrack));

int RendererShaderBehaviour::GetPropertyID() {
  // The id is looked up once and kept. While the name is empty nothing is kept, so a name that is
  // set later still gets its id.
  if (!_propertyID && !_propertyName.empty()) _propertyID = rt::PropertyId(_propertyName).value;
  return _propertyID.value_or(-1);
}

void RendererShaderBehaviour::InitValue() {
  // The exchange comes last, so the flag is set only when a start is really read. Without a
  // material it stays false, and a later call tries again.
  if (_useStartLocation || !_material || std::exchange(_isInitStartLocation, true)) return;
  const int id = GetPropertyID();
  // A record of its own: the template's is shared with the timeline's other directors.
  _startValue = rt::New<ShaderValue>();
  switch (_propertyType) {
    case PropertyType::Int:
      return _startValue->SetValue(_material->GetInt(id));
    case PropertyType::Float:
      return _startValue->SetValue(_material->GetFloat(id));
    case PropertyType::Color:
      return _startValue->SetValue(_material->GetColor(id));
    case PropertyType::Vector:
      return _startValue->SetValue(_material->GetVector(id));
    case PropertyType::Texture:
      // Offset and tiling are read along with the texture, since Blend uses these two as the start
      // of a texture clip.
      _startValue->SetOffsetValue(_material->GetTextureOffset(id));
      _startValue->SetTilingValue(_material->GetTextureScale(id));
      return _startValue->SetValue(_material->GetTexture(id));
  }
}

void RendererShaderBehaviour::PutTexture() {
  if (_propertyType == PropertyType::Texture && _updateTexture && _material)
    _material->SetTexture(GetPropertyID(), _endValue->GetTextureValue());
}

void RendererShaderClip::SetTarget(const rt::Ref<rt::Renderer>& renderer) {
  // Clears the template's material, so that it does not hold on to that of an earlier renderer.
  if (!renderer) return template_->SetMaterial(nullptr);
  const std::vector<rt::Ref<rt::Material>>& materials = renderer->GetMaterials();
  // With three materials, index 2 picks the last, while 3 or -1 falls back to GetMaterial.
  const bool isThere = MaterialsIndex >= 0 && MaterialsIndex < std::ssize(materials);
  template_->SetMaterial(isThere ? materials[MaterialsIndex] : renderer->GetMaterial());
}

void RendererShaderMixerBehaviour::OnGraphStart(const rt::Ref<rt::Playable>& playable) {
  // Without inputs there is no clip to ask, and Blend and ApplyFrame do nothing as long as the
  // material is null.
  if (playable->GetInputCount() > 0)
    _material = rt::Cast<RendererShaderBehaviour>(playable->GetInput(0)->GetBehaviour())->GetCurMaterial();
}

void RendererShaderMixerBehaviour::SetupFrame() {
  // The ids stay and only their mixers start afresh. Otherwise the weights of the last write would
  // count again in this one.
  for (auto& [id, mixers] : _conditions) mixers = {};
}

void RendererShaderMixerBehaviour::Blend(RendererShaderBehaviour& behaviour, float progress, float inputWeight) {
  using enum RendererShaderBehaviour::PropertyType;
  if (!_material || behaviour.GetPropertyName().empty()) return;
  // Runs at zero weight too, so a clip that begins later still takes its start in the first pass,
  // before ApplyFrame changes the values it reads.
  behaviour.InitValue();
  if (inputWeight != 0) behaviour.PutTexture();
  const RendererShaderBehaviour::ShaderValue &start = *behaviour.GetStartValue(), &end = *behaviour.GetEndValue();
  // Clips with the same property share these mixers and so fade into each other. A new id gets
  // empty ones.
  Mixers& mixers = _conditions[behaviour.GetPropertyID()];
  switch (behaviour.GetClipPropertyType()) {
    case Int:
      return mixers.whole.Blend(start.GetIntValue(), end.GetIntValue(), progress, inputWeight);
    case Float:
      return mixers.number.Blend(start.GetFloatValue(), end.GetFloatValue(), progress, inputWeight);
    case Color:
      return mixers.color.Blend(start.GetColorValue(), end.GetColorValue(), progress, inputWeight);
    case Vector:
      return mixers.vector.Blend(start.GetVector4Value(), end.GetVector4Value(), progress, inputWeight);
    case Texture:
      if (behaviour.GetUpdateOffset())
        mixers.offset.Blend(start.GetOffsetValue(), end.GetOffsetValue(), progress, inputWeight);
      if (behaviour.GetUpdateTiling())
        mixers.tiling.Blend(start.GetTilingValue(), end.GetTilingValue(), progress, inputWeight);
  }
}

void RendererShaderMixerBehaviour::ApplyFrame() {
  if (!_material) return;
  rt::Material& material = *_material;
  for (auto& [id, mixers] : _conditions) {
    // A property that no clip gave weight to is not written, so it keeps its last value after a
    // clip ends. The others hand their mixer the material's present value.
    if (mixers.whole.HasWeight()) material.SetInt(id, mixers.whole.ApplyFrame(material.GetInt(id)));
    if (mixers.number.HasWeight()) material.SetFloat(id, mixers.number.ApplyFrame(material.GetFloat(id)));
    if (mixers.color.HasWeight()) material.SetColor(id, mixers.color.ApplyFrame(material.GetColor(id)));
    if (mixers.vector.HasWeight()) material.SetVector(id, mixers.vector.ApplyFrame(material.GetVector(id)));
    if (mixers.offset.HasWeight())
      material.SetTextureOffset(id, mixers.offset.ApplyFrame(material.GetTextureOffset(id)));
    if (mixers.tiling.HasWeight()) material.SetTextureScale(id, mixers.tiling.ApplyFrame(material.GetTextureScale(id)));
  }
}

}  // namespace Kestrum::Nimbo::Timeline
