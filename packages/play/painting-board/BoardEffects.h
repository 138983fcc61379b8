#pragma once
#include "engine/scene/content/Property.h"
#include "play/painting-board/PaintingBoard.h"

namespace App::Main::TinyModule::Painting {

// Shows the PaintingBoard on its object in the RawImage there: in every frame, after the board has drawn, it lays all
// layers over a background.
//
//   object->AddComponent<CombineBoardEffect>()->SetCopyShader(rt::Shader::Find("TinyModule/Painting/Copy"));
class CombineBoardEffect : public rt::Behaviour {
  RT_OBJECT(CombineBoardEffect)
  // The passes of the copy shader.
  enum class Pass { Blend, Add, BlendAdd, Save, FXAA };

  // Without one the background is white. A change drops what Clean has baked; for the same one afresh, set none first.
  const rt::Ref<rt::Texture>& GetBackground() const { return m_Background; }
  void SetBackground(rt::Ref<rt::Texture> background) {
    m_HasNewBackground |= background != m_Background;
    m_Background = std::move(background);
  }
  AUTHORED_PROPERTY(rt::Ref<rt::Shader>, CopyShader)
  rt::Ref<rt::Material> GetCopyMaterial();

  AUTHORED_PROPERTY(bool, AntiAliasing, false)
  AUTHORED_SETTING(float, FixedThreshold, 0.0833f, 0.0312f, 0.0833f)
  AUTHORED_SETTING(float, RelativeThreshold, 0.166f, 0.063f, 0.333f)
  AUTHORED_SETTING(float, SubpixelBlending, 0.75f, 0, 1)
  AUTHORED_PROPERTY(bool, EdgeBlending, true)

  // These return the composed picture, and the background with what Clean has baked into it. Both are there from the
  // first frame, the picture until the component is disabled, and are made anew when the board's size changes.
  const rt::Ref<rt::RenderTexture>& GetSource() const { return m_Source; }
  const rt::Ref<rt::RenderTexture>& GetBase() const { return m_Base; }

  // Makes the present picture the background and clears the board. Within each rectangle, `colorTexture`, which spans
  // the whole board, is painted over it in the shape of `alphaTexture`. Before the first frame nothing happens.
  void Clean(const rt::Ref<rt::Texture>& colorTexture, const rt::Ref<rt::Texture>& alphaTexture,
             std::span<const rt::Rect> viewports);
  void Clean(const rt::Ref<rt::Texture>& colorTexture, const rt::Ref<rt::Texture>& alphaTexture, rt::Rect viewport) {
    Clean(colorTexture, alphaTexture, std::span(&viewport, 1));
  }

 protected:
  // Records how the source is composed.
  virtual void OnUpdate(rt::CommandBuffer& command, const PaintingBoard& board);
  void OnLateFrame() final;
  void OnDisabled() override;
  void OnDestroyed() override;
  // Draws the source over the viewport.
  void Copy(rt::CommandBuffer& command, const rt::TargetId& source, Pass pass) const;
  // Lays a layer, which was cleared to `baseColor` before it was painted, over the target. No layer draws nothing.
  void BlendLayer(rt::CommandBuffer& command, const rt::Ref<rt::RenderTexture>& layer, rt::Color baseColor) const;
  // What is composed has colours that are multiplied by their alpha, which those of pictures are not. These two fill
  // the one with the other.
  void Begin(rt::CommandBuffer& command, const rt::TargetId& composed, const rt::Ref<rt::RenderTexture>& picture) const;
  void Save(rt::CommandBuffer& command, const rt::TargetId& composed, const rt::Ref<rt::RenderTexture>& picture) const;

 private:
  void PrepareTextures(const PaintingBoard& board);
  void Smooth(rt::CommandBuffer& command);

  rt::Ref<rt::Texture> m_Background;

  rt::Ref<rt::Material> m_CopyMaterial;
  rt::Ref<rt::RenderTexture> m_Source, m_Base, m_Smoothed;
  bool m_HasNewBackground = false;
};

// Makes sub-board 0 glow over sub-board 1, and adds both to the background, which therefore should be dark. Further
// sub-boards are not shown. With fewer, or without its shader "TinyModule/Painting/Bloom", it composes as its base
// does.
class BloomBoard : public CombineBoardEffect {
  RT_OBJECT(BloomBoard)
  enum class BloomPass { Blit, PreFilter, Blur, Combine };
  // The number of blur textures at most; each level has two.
  static constexpr int MaxInterations = 8;

  // The glow is blurred at so many sizes, each half the one before.
  int GetInterations() const { return std::clamp(m_Interations, 1, MaxInterations / 2); }
  void SetInterations(int count) { m_Interations = count; }
  AUTHORED_SETTING(float, BlurSize, 1.25f, 0, 2)
  AUTHORED_SETTING(float, Threshold, 0.5f, 0, 1)
  AUTHORED_SETTING(float, ThresholdKnee, 0.5f, 0, 1)
  AUTHORED_SETTING(float, Intensity, 0.5f, 0, 2)
  AUTHORED_PROPERTY(rt::Ref<rt::Shader>, BloomShader)

 protected:
  void OnUpdate(rt::CommandBuffer& command, const PaintingBoard& board) override;

 private:
  void Bloom(rt::CommandBuffer& command, rt::PropertyId input, rt::PropertyId output, rt::PropertyId base) const;

  int m_Interations = 3;
  rt::Ref<rt::Material> m_BloomMaterial;
};

}  // namespace App::Main::TinyModule::Painting
