#include "play/painting-board/BoardEffects.h"

#include "engine/core/Describe.h"
#include "engine/graphics/Texture2D.h"
#include "engine/ui/RawImage.h"
#include "play/painting-board/internal/Layers.h"
#include "rendering/corvane/core/Core.h"

namespace App::Main::TinyModule::Painting {

RT_CLASS(CombineBoardEffect, RT_BASES(rt::Behaviour), RT_FIELD(m_Background).Hidden().With(rt::Serialized),
         RT_FIELD(m_CopyShader).Hidden().With(rt::Serialized), RT_FIELD(m_AntiAliasing).Hidden().With(rt::Serialized),
         RT_FIELD(m_EdgeBlending).Hidden().With(rt::Serialized),
         RT_FIELD(m_FixedThreshold).Hidden().With(rt::Serialized),
         RT_FIELD(m_RelativeThreshold).Hidden().With(rt::Serialized),
         RT_FIELD(m_SubpixelBlending).Hidden().With(rt::Serialized));
RT_CLASS(BloomBoard, RT_BASES(CombineBoardEffect), RT_FIELD(m_Interations).Hidden().With(rt::Serialized),
         RT_FIELD(m_BlurSize).Hidden().With(rt::Serialized), RT_FIELD(m_Threshold).Hidden().With(rt::Serialized),
         RT_FIELD(m_ThresholdKnee).Hidden().With(rt::Serialized), RT_FIELD(m_Intensity).Hidden().With(rt::Serialized),
         RT_FIELD(m_BloomShader).Hidden().With(rt::Serialized));

using rt::CommandBuffer, rt::PropertyId, rt::Ref, rt::Vector4;

namespace {

const PropertyId kComposed("_CombineBoardEffectTemp"), kEdgeKeyword("FXAA_DISABLE_EDGE_BLENDING"),
    kGlowing("_BloomBoardTemp0"), kPlain("_BloomBoardTemp1"), kBloomed("_BloomBoardTemp2"), kBloomInput("_BloomInput"),
    kBloomBase("_BloomBaseTexture"), kBloomAdd("_BloomAddTexture"), kBloomParams("_BloomParams0"),
    kConvertAlpha("_ConvertAlpha");

PropertyId BlurTexture(int index) { return fmt::format("_BloomTemp{}", index); }

Ref<rt::Material> EnsureHidden(Ref<rt::Material>& slot, const Ref<rt::Shader>& shader) {
  return ::Corvane::Core::Ensure(slot, shader, rt::HideFlags::Hidden | rt::HideFlags::NotSaved);
}

}  // namespace

Ref<rt::Material> CombineBoardEffect::GetCopyMaterial() { return EnsureHidden(m_CopyMaterial, m_CopyShader); }

void CombineBoardEffect::Copy(CommandBuffer& command, const rt::TargetId& source, Pass pass) const {
  DrawSource(command, source, m_CopyMaterial, int(pass));
}

void CombineBoardEffect::BlendLayer(CommandBuffer& command, const Ref<rt::RenderTexture>& layer,
                                    rt::Color baseColor) const {
  if (!layer) return;
  command.SetGlobalColor("_LayerBaseColor", baseColor);
  Copy(command, layer, Pass::Blend);
}

void CombineBoardEffect::Begin(CommandBuffer& command, const rt::TargetId& composed,
                               const Ref<rt::RenderTexture>& picture) const {
  BindCleared(command, composed);
  command.SetGlobal(kConvertAlpha, Vector4{1, 0, 0, 0});
  Copy(command, picture, Pass::Add);
  command.SetGlobal(kConvertAlpha, Vector4{});
}

void CombineBoardEffect::Save(CommandBuffer& command, const rt::TargetId& composed,
                              const Ref<rt::RenderTexture>& picture) const {
  command.SetGlobal(kConvertAlpha, Vector4{1, 0, 0, 0});
  BindDiscarding(command, picture);
  Copy(command, composed, Pass::Save);
  command.SetGlobal(kConvertAlpha, Vector4{});
}

void CombineBoardEffect::OnLateFrame() {
  if (!GetCopyMaterial()) return;
  const Ref<PaintingBoard> board = GetComponent<PaintingBoard>();
  PrepareTextures(*board);
  ExecuteAtOnce([&](CommandBuffer& command) {
    OnUpdate(command, *board);
    m_AntiAliasing ? Smooth(command) : GiveBack(m_Smoothed);
  });
  GetComponent<rt::RawImage>()->SetTexture(m_AntiAliasing ? m_Smoothed : m_Source);
}

void CombineBoardEffect::PrepareTextures(const PaintingBoard& board) {
  const rt::RenderTextureDescriptor descriptor{.width = board.GetWidth(), .height = board.GetHeight()};
  const auto renew = [&](Ref<rt::RenderTexture>& texture) {
    if (texture && texture->GetDescriptor() == descriptor) return false;
    GiveBack(texture);
    texture = rt::RenderTexture::GetTemporary(descriptor);
    return true;
  };
  if (renew(m_Source)) GiveBack(m_Smoothed);
  if (!renew(m_Base) && !m_HasNewBackground) return;
  m_HasNewBackground = false;
  ExecuteAtOnce([&](CommandBuffer& command) {
    command.Blit(m_Background ? m_Background : Ref<rt::Texture>(rt::Texture2D::White()), m_Base);
  });
}

void CombineBoardEffect::OnUpdate(CommandBuffer& command, const PaintingBoard& board) {
  command.BeginSample("CombineBoardEffect");
  command.GetTemporaryRT(kComposed, m_Source->GetDescriptor());
  Begin(command, kComposed, m_Base);
  for (const SubBoard& each : board.GetSubBoards()) BlendLayer(command, each.Stable, each.BaseColor);
  for (const SubBoard& each : board.GetSubBoards()) BlendLayer(command, each.Dynamic, each.BaseColor);
  Save(command, kComposed, m_Source);
  command.ReleaseTemporaryRT(kComposed);
  command.EndSample();
}

void CombineBoardEffect::Smooth(CommandBuffer& command) {
  if (!m_Smoothed) m_Smoothed = rt::RenderTexture::GetTemporary(m_Source->GetDescriptor());
  command.BeginSample("Anti Aliasing");
  BindDiscarding(command, m_Smoothed);
  command.SetGlobalTexture("_AliasingTexture", m_Source);
  command.SetGlobal("_FXAAParams", Vector4{m_FixedThreshold, m_RelativeThreshold, m_SubpixelBlending, 0});
  // Despite its name, the keyword turns the blending on.
  m_EdgeBlending ? command.EnableShaderKeyword(kEdgeKeyword) : command.DisableShaderKeyword(kEdgeKeyword);
  FullScreenUtils::Draw(command, m_CopyMaterial, int(Pass::FXAA));
  command.EndSample();
}

void CombineBoardEffect::Clean(const Ref<rt::Texture>& colorTexture, const Ref<rt::Texture>& alphaTexture,
                               std::span<const rt::Rect> viewports) {
  if (!m_Source) return;
  const Ref<PaintingBoard> board = GetComponent<PaintingBoard>();
  board->DrawStamps();
  ExecuteAtOnce([&](CommandBuffer& command) {
    OnUpdate(command, *board);
    command.BeginSample("CombineBoardEffect.Clean");
    command.GetTemporaryRT(kComposed, m_Base->GetDescriptor());
    Begin(command, kComposed, m_Source);
    command.SetGlobalTexture("_ColorTexture", colorTexture);
    command.SetGlobalTexture("_AlphaTexture", alphaTexture);
    for (const rt::Rect& viewport : viewports) {
      SetViewport(command, viewport);
      command.SetGlobal("_ColorST", GetScaleOffset(viewport, *m_Base));
      FullScreenUtils::Draw(command, m_CopyMaterial, int(Pass::BlendAdd));
    }
    Save(command, kComposed, m_Base);
    command.ReleaseTemporaryRT(kComposed);
    command.EndSample();
  });
  board->ClearBoard();
}

void CombineBoardEffect::OnDisabled() {
  GiveBack(m_Source);
  GiveBack(m_Smoothed);
}

void CombineBoardEffect::OnDestroyed() { GiveBack(m_Base); }

void BloomBoard::OnUpdate(CommandBuffer& command, const PaintingBoard& board) {
  if (board.GetNumSubBoards() < 2 || !EnsureHidden(m_BloomMaterial, m_BloomShader))
    return CombineBoardEffect::OnUpdate(command, board);
  for (PropertyId id : {kGlowing, kPlain, kBloomed}) command.GetTemporaryRT(id, GetSource()->GetDescriptor());
  for (int i : {0, 1}) {
    BindCleared(command, i == 0 ? kGlowing : kPlain);
    const SubBoard& each = board.GetSubBoards()[i];
    BlendLayer(command, each.Stable, each.BaseColor);
    BlendLayer(command, each.Dynamic, each.BaseColor);
  }
  Bloom(command, kGlowing, kBloomed, kPlain);
  Begin(command, kGlowing, GetBase());
  Copy(command, kBloomed, Pass::Add);
  Save(command, kGlowing, GetSource());
  for (PropertyId id : {kGlowing, kPlain, kBloomed}) command.ReleaseTemporaryRT(id);
}

void BloomBoard::Bloom(CommandBuffer& command, PropertyId input, PropertyId output, PropertyId base) const {
  const auto take = [&](PropertyId id, int level) {
    command.GetTemporaryRT(id, {.width = std::max(GetSource()->GetWidth() >> (level + 1), 1),
                                .height = std::max(GetSource()->GetHeight() >> (level + 1), 1)});
  };
  PropertyId result = input;
  // Each step reads what the one before it has made.
  const auto step = [&](BloomPass pass, PropertyId target) {
    BindDiscarding(command, target);
    command.SetGlobalTexture(kBloomBase, std::exchange(result, target));
    FullScreenUtils::Draw(command, m_BloomMaterial, int(pass));
  };
  const int levels = GetInterations();

  command.BeginSample("Bloom");
  command.SetGlobal("_BloomThreshold", Vector4{rt::GammaToLinear(m_Threshold), m_ThresholdKnee, 0, 0});
  take(kBloomInput, 0);
  step(BloomPass::PreFilter, kBloomInput);
  for (int i = 0; i < 2 * levels; ++i) {
    const bool isAcross = i % 2 == 0;
    take(BlurTexture(i), i / 2);
    command.SetGlobal(kBloomParams, Vector4{m_Intensity, isAcross ? m_BlurSize : 0, isAcross ? 0 : m_BlurSize, 0});
    step(BloomPass::Blur, BlurTexture(i));
  }
  for (int level = levels - 2; level >= 0; --level) {
    command.SetGlobalTexture(kBloomAdd, BlurTexture(2 * level + 1));
    step(BloomPass::Combine, BlurTexture(2 * level));
  }
  command.SetGlobalTexture(kBloomAdd, base);
  step(BloomPass::Combine, output);
  for (int i = 0; i < 2 * levels; ++i) command.ReleaseTemporaryRT(BlurTexture(i));
  command.ReleaseTemporaryRT(kBloomInput);
  command.EndSample();
}

}  // namespace App::Main::TinyModule::Painting
