#pragma once
#include "play/paint/PaintBase.h"

namespace Kestrum::Nimbo::Paint {

// The older painter: it stamps a tinted brush into one render texture, and fills no gaps between the stamps.
class PaintManager : public PaintBase {
  RT_OBJECT(PaintManager)
  static rt::Ref<PaintManager> GetInstance();

  // The painting begins in that colour. Stamps are a tenth of the brush's size; with a format, its whole size.
  void Init(std::string modelName, const rt::Ref<rt::Texture>& brushTexutre, rt::Color color, int renderTextureSize,
            const rt::Ref<rt::Camera>& camera = nullptr);
  void Init(std::string modelName, const rt::Ref<rt::Texture>& brushTexutre, rt::Color color, rt::TextureFormat format,
            int renderTextureSize, const rt::Ref<rt::Camera>& camera = nullptr);
  void InitRenderTexture(rt::Color color);
  void SetBrushTexture(const rt::Ref<rt::Texture>& texture);
  void SetBrushColor(rt::Color color) { _material->SetColor(color); }
  const rt::Ref<rt::RenderTexture>& GetRenderTexture() const { return _renderTexture; }
  void SetRenderTexture(rt::Ref<rt::RenderTexture> texture) { _renderTexture = std::move(texture); }

  void OldPainting(rt::Vector2 screenPosition) override;
  // Stamps where a ray of the caller's own has hit a mesh, whatever its name.
  void Painting(rt::Vector2 screenPosition, const rt::RayHit& hit);
  void Destroy();

  // It is called with the UV of each stamp.
  rt::Action<float, float> onDrawEachCoordAction;

 protected:
  Quads OnDrawEachCoord(float x, float y) override;

 private:
  void Prepare(const rt::Ref<rt::Shader>& shader, const rt::Ref<rt::Texture>& brush, rt::Color color,
               rt::TextureFormat format, int size);
  void Stamp();

  rt::Ref<rt::RenderTexture> _renderTexture;
  rt::Ref<rt::Material> _material;
};

}  // namespace Kestrum::Nimbo::Paint
