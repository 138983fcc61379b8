#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/graphics/Texture2D.h"

namespace rt {

// A curve that shaders can read: its values between its bounds, as the red of a texture one pixel high. Texel i holds
// the value at the share i / (kResolution - 1) of the way, so a shader reads at (x * 127 + 0.5) / 128.
class TextureCurve : public Object {
  RT_OBJECT(TextureCurve)
  static constexpr int kResolution = 128;

  TextureCurve() = default;  // for content
  // A curve without keys has the zero value everywhere. One that loops runs on from its last key to its first.
  TextureCurve(std::vector<Keyframe> keys, float zeroValue, bool loop, Vector2 bounds);

  const std::vector<Keyframe>& GetKeys() const { return _keys; }
  void SetKeys(std::vector<Keyframe> keys);
  float Evaluate(float time) const;
  // Makes the texture on the first call after a change or a release.
  const Ref<Texture2D>& GetTexture();
  // Destroys the texture.
  void Release();

 private:
  AnimationCurve GetCurve() const;

  std::vector<Keyframe> _keys;  // by rising time
  float _zeroValue = 0;
  bool _loop = false;
  Vector2 _bounds{0, 1};
  Ref<Texture2D> _texture;
};

}  // namespace rt
