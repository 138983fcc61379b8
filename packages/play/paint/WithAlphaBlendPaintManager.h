#pragma once
#include "play/paint/CoverPaintManagers.h"

namespace Kestrum::Nimbo::Paint {

enum class PaintType { Model, UI };
RT_ENUM(PaintType, Model, UI)

// Colours over a picture that may be clear in places. A cover painter only paints a mask, through which the picture is
// laid over what was there before; a change of brush or colour keeps the result and begins a new mask, and with it a
// new progress. It is used like a cover painter, and GetResultRenderTexture is what to show.
class WithAlphaBlendPaintManager : public rt::Object {
  RT_OBJECT(WithAlphaBlendPaintManager)
  using TextureRef = const rt::Ref<rt::Texture>&;
  static rt::Ref<WithAlphaBlendPaintManager> GetInstance();

  // Clear pixels of the result have the red, green and blue of `backgroundColor`, or those of white.
  void Init(std::string modelName, TextureRef brushTexture, TextureRef pictureTexture, TextureRef originTexture,
            rt::Color backgroundColor, float brushScale, const rt::Ref<rt::Camera>& camera, int renderTextureSize);
  void Init(PaintType paintType, std::string modelName, TextureRef brushTexture, TextureRef pictureTexture,
            TextureRef originTexture, rt::Color backgroundColor, float brushScale, const rt::Ref<rt::Camera>& camera,
            int renderTextureSize);
  void Init(PaintType paintType, std::string modelName, TextureRef brushTexture, TextureRef pictureTexture,
            TextureRef originTexture, float brushScale, const rt::Ref<rt::Camera>& camera, int renderTextureSize);
  // Destroys the cover painters of both types as well.
  void Destroy();

  void ChangePaintType(PaintType paintType) { _paintType = paintType; }
  rt::Ref<CoverPaintBase> GetCoverPaintManager() const;
  const rt::Ref<rt::RenderTexture>& GetResultRenderTexture() const { return _resultRenderTexture; }
  // Begins again on that picture.
  void ResetPaint(TextureRef originTexture);

  void Painting(rt::Vector2 screenPosition, bool lerp);
  void PaintingByUV(rt::Vector2 UV, bool lerp);
  void AreaPaint(rt::Vector2 uvStartPos, rt::Vector2 uvEndPos);
  void SetPaintColor(TextureRef brushTexture, rt::Color color, bool changeBrushSize);
  void SetBrushTexture(TextureRef brushTexture, TextureRef pictureTexture, bool changeBrushSize);
  void SetPaintTextureScale(rt::Vector2 scale) { _blendMaterial->SetTextureScale("_MainTex2", scale); }

  // These are the cover painter's.
  void EndPaint() { GetCoverPaintManager()->EndPaint(); }
  float GetPaintMaxDistance() const { return GetCoverPaintManager()->PaintMaxDistance; }
  void SetPaintMaxDistance(float distance) { GetCoverPaintManager()->PaintMaxDistance = distance; }
  void SetUVIndex(int uvIndex) { GetCoverPaintManager()->SetUVIndex(uvIndex); }
  void SetBrushScale(float brushScale) { GetCoverPaintManager()->SetBrushScale(brushScale); }
  rt::Vector2 GetTextureCoord() const { return GetCoverPaintManager()->GetTextureCoord(); }
  template <class... Arguments>
  float GetProgress(const Arguments&... arguments) const {
    return _resultRenderTexture ? GetCoverPaintManager()->GetProgress(arguments...) : 0;
  }

 private:
  void Blend(bool clearColor);
  void SaveToCache();

  PaintType _paintType = PaintType::Model;
  rt::Color _backgroundColor;
  rt::Ref<rt::Material> _blendMaterial;
  rt::Ref<rt::RenderTexture> _resultRenderTexture, _cacheRenderTexture;
  // After Destroy, calls go to this cover painter, which ignores them, and not to that of the next game.
  rt::Ref<CoverPaintBase> _destroyedCover;
};

}  // namespace Kestrum::Nimbo::Paint
