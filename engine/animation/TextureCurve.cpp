/*
 * Samples a keyed curve into a row of half floats, made when first asked for and kept until the
 * keys change. Evaluate and GetTexture both build their curve through GetCurve, so they agree, but
 * each call of Evaluate builds it anew.
 */
#include "engine/animation/TextureCurve.h"

#include "engine/core/Describe.h"
#include "engine/math/Half.h"
#include "engine/scene/content/Authored.h"

namespace rt {

RT_CLASS(TextureCurve, RT_MARK(Serializable), RT_FIELD(_keys).As("keys"), RT_FIELD(_zeroValue).As("zeroValue"),
         RT_FIELD(_loop).As("loop"), RT_FIELD(_bounds).As("bounds"));

TextureCurve::TextureCurve(std::vector<Keyframe> keys, float zeroValue, bool loop, Vector2 bounds)
    : _keys(std::move(keys)), _zeroValue(zeroValue), _loop(loop), _bounds(bounds) {}

void TextureCurve::SetKeys(std::vector<Keyframe> keys) {
  _keys = std::move(keys);
  // The texture holds the old values. It is destroyed, so users have to ask GetTexture again.
  Release();
}

AnimationCurve TextureCurve::GetCurve() const {
  if (_keys.empty()) return AnimationCurve::Constant(0, 1, _zeroValue);
  AnimationCurve curve{_keys};
  if (!_loop) return curve;
  Keyframe before = _keys.back(), after = _keys.front();
  // With bounds 0 to 1 and keys at 0.2 and 0.9, the copies lie at -0.1 and 1.2, so the curve is
  // already on its way to the first key between 0.9 and 1.
  before.time -= _bounds.y - _bounds.x;
  after.time += _bounds.y - _bounds.x;
  curve.AddKey(before);
  curve.AddKey(after);
  return curve;
}

float TextureCurve::Evaluate(float time) const { return GetCurve().Evaluate(time); }

const Ref<Texture2D>& TextureCurve::GetTexture() {
  if (_texture) return _texture;
  const AnimationCurve curve = GetCurve();
  std::array<uint16_t, kResolution> values;
  for (int i = 0; i < kResolution; ++i)
    values[i] = FloatToHalf(curve.Evaluate(std::lerp(_bounds.x, _bounds.y, i / (kResolution - 1.0f))));
  _texture = New<Texture2D>(kResolution, 1, TextureFormat::R16F);
  _texture->SetWrapMode(WrapMode::Clamp);
  _texture->SetRawData({reinterpret_cast<const uint8_t*>(values.data()), sizeof values});
  return _texture;
}

void TextureCurve::Release() { DestroyImmediate(std::exchange(_texture, nullptr)); }

}  // namespace rt
