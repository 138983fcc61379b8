#pragma once
#include <algorithm>

#include "engine/core/Disposable.h"
#include "engine/graphics/CommandBuffer.h"

namespace Kestrum::Nimbo::DrawMask {

// The names under which a game's material takes the mask.
struct DrawMaskConstants {
  static inline const rt::PropertyId MaskTexture{"_MaskTexture"};
  struct Keywords {
    static constexpr const char* EnableMaskTexture = "_MASK_TEXTURE";
  };
};

// A texture of one channel that is painted with stamps, and tells how much of it is painted. A call that lacks what it
// needs does nothing, or answers 0. Main thread only.
//
//   auto mask = rt::New<DrawMask>(screenWidth, screenHeight, 1);
//   mask->Init(rt::Shader::Find("Kestrum/DrawMask"));  mask->SetReadable(true);
//   material->SetTexture(DrawMaskConstants::MaskTexture, mask->GetInternalTexture());
//   mask->Draw(brush, touch.position, 120);  if (mask->GetPercent(0.5f) > 0.9f) ...
class DrawMask : public rt::Object, public rt::IDisposable {
  RT_OBJECT(DrawMask)
  static constexpr int StandardWidth = 1920, StandardHeight = 1080;
  // What a draw shader is given.
  struct Constants {
    static inline const rt::PropertyId BurshTexture{"_MaskBurshTexture"}, FullScreenProj{"_FullScreenProj"},
        QuadST{"_QuadST"}, MaskTextureParams0{"_MaskTextureParams0"};
    static const rt::Ref<rt::Mesh>& GetQuad();
  };

  // Positions are given in `width` x `height` pixels; the texture is that size halved `downSample` times. Brushes grow
  // and shrink with the adapter size against the standard one; it is the screen's unless it is given. Each side counts
  // by itself, so that a 4:3 screen makes ovals of discs: they stay round with a size in the standard one's shape.
  DrawMask(int width, int height, int downSample);
  DrawMask(int width, int height, int downSample, int adapterWidth, int adapterHeight);
  // The shader's pass 0 draws a stamp, and its pass 1 adds a value. No shader ends all drawing.
  void Init(const rt::Ref<rt::Shader>& drawShader);
  void Dispose() override;

  const rt::Ref<rt::RenderTexture>& GetInternalTexture() const { return m_InternalTexture; }
  int GetWidth() const { return m_Width; }
  int GetHeight() const { return m_Height; }
  int GetAdapterWidth() const { return m_AdapterWidth; }
  void SetAdapterWidth(int width) { m_AdapterWidth = std::clamp(width, 1, kLargest); }
  int GetAdapterHeight() const { return m_AdapterHeight; }
  void SetAdapterHeight(int height) { m_AdapterHeight = std::clamp(height, 1, kLargest); }

  // `size` is the stamp's width at the standard resolution. A position outside the mask counts as on its edge.
  void Draw(const rt::Ref<rt::Texture>& bursh, rt::Vector2 pixelPosition, float size);
  // Adds a value from 0 to 1 to the whole mask.
  void Add(float maskValue);
  void Reset();

  // Only a readable mask can be measured.
  bool GetReadable() const { return m_Readable; }
  void SetReadable(bool readable) { m_Readable = readable && m_InternalTexture; }
  // These return the share of pixels whose value is above the limit, and wait for the device. Of a block only that part
  // counts which lies on the mask.
  float GetPercent(float limit) const { return GetPercent(0, 0, m_Width, m_Height, limit); }
  float GetPercent(int xStart, int yStart, int width, int height, float limit) const;

 private:
  static constexpr int kLargest = 16384;
  // Turns a length at full resolution into pixels of the mask.
  int Scaled(int64_t length) const { return rt::ToInt(double(length) * m_Scale); }
  void DrawQuad(int pass);
  void Execute();

  const float m_Scale;
  const int m_Width, m_Height;
  int m_AdapterWidth, m_AdapterHeight;
  rt::Ref<rt::RenderTexture> m_InternalTexture;
  const rt::Ref<rt::CommandBuffer> m_Command = rt::New<rt::CommandBuffer>();
  rt::Ref<rt::Material> m_DrawMaterial;
  bool m_Readable = false;
};

}  // namespace Kestrum::Nimbo::DrawMask
