/*
 * Draws the bright parts of the picture into a full-size target, blurs them level by level and
 * lays the merged result over the source. Each BlurLevel call reads the finished blur of the level
 * before, so the levels must run from the largest down; the merge then climbs back up. Draws get
 * their numbers from global shader vectors that later steps overwrite, so values must be set just
 * before the draw that needs them.
 */
#include "rendering/corvane/image-processing/effects/Bloom.h"

#include <bit>

namespace Corvane::Rendering {

CORVANE_EFFECT(Bloom, Interations, Loops, Radius, Threshold, ThresholdKnee, Intensity, Scatter, FadeFireFiles,
               Realistic, DirtTexture, DirtIntensity, Opacity);

namespace {

const rt::PropertyId ParamsId("_BloomParams"), Params2Id("_BloomParams2"), BloomTextureId("_BloomTexture"),
    BrightnessId("_Brightness"), DirtId("_DirtTexture");
const rt::PropertyId Firefiles("_FADE_FIRE_FILES"), KW_SKIP_BASE_COLOR("SKIP_BASE_COLOR"), kGammaSpace("GAMMA_SPACE");
// Two for each level: its blur across, and its finished blur.
const rt::PropertyId Temps[] = {"_BloomTemp0", "_BloomTemp1", "_BloomTemp2", "_BloomTemp3",
                                "_BloomTemp4", "_BloomTemp5", "_BloomTemp6", "_BloomTemp7"};

// The level -1 is the full picture.
rt::RenderTextureDescriptor AtLevel(rt::RenderTextureDescriptor descriptor, int level) {
  descriptor.width >>= level + 1;
  descriptor.height >>= level + 1;
  return descriptor;
}

// Returns the scale and the offset with which the middle of the dirt covers the picture undistorted.
rt::Vector4 FitDirt(const rt::Ref<rt::Texture>& dirt, const rt::RenderTextureDescriptor& picture) {
  if (!dirt) return {1, 1, 0, 0};
  // Square dirt on a 1920x1080 picture gives x = 1 and y = 0.5625, with offsets 0 and 0.21875: the
  // full width and the middle 56% of the height.
  const float own = float(dirt->GetWidth()) / dirt->GetHeight(), screen = float(picture.width) / picture.height;
  const float x = std::min(screen / own, 1.0f), y = std::min(own / screen, 1.0f);
  return {x, y, (1 - x) / 2, (1 - y) / 2};
}

}  // namespace

// The vector is replaced whole, so intensity and the realistic flag are sent again each time. The
// blur takes y and z as its steps across and down, the final draw as dirt intensity and opacity.
void BloomImplement::SetParams(Graphics& graphics, float y, float z) const {
  graphics.SetGlobalVector(ParamsId, {m_Intensity, y, z, m_Realistic ? 1.0f : 0.0f});
}

void BloomImplement::BlurLevel(Graphics& graphics, const EffectRecorder& recorder,
                               const rt::RenderTextureDescriptor& full, int level) const {
  const rt::RenderTextureDescriptor size = AtLevel(full, level);
  // Level 3 takes Temps[6] and Temps[7], the last entries, so a higher MAX_INTERATIONS needs more
  // names.
  const rt::PropertyId across = Temps[2 * level], finished = Temps[2 * level + 1];
  const rt::PropertyId larger = level == 0 ? BrightnessId : Temps[2 * level - 1];
  recorder.Take(across, size);
  recorder.Take(finished, size);
  for (int loop = 0; loop < (level == 0 ? 1 : m_Loops); ++loop) {
    // The step is measured in texels of the texture being read. The first loop reads the larger
    // level, later ones this level's own finished blur.
    SetParams(graphics, m_Radius / (loop == 0 ? AtLevel(full, level - 1) : size).width, 0);
    recorder.Draw(loop == 0 ? larger : finished, across, size, Blur);
    SetParams(graphics, 0, m_Radius / size.height);
    recorder.Draw(across, finished, size, Blur);
  }
}

void BloomImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                             rt::RenderTextureDescriptor descriptor) {
  // The smallest level keeps 8 pixels on its shorter side.
  const unsigned side = std::max(std::min(descriptor.width, descriptor.height), 0);
  // A shorter side of 1080 has 11 bits and allows 7 levels, 16 allows one, and 15 allows none, so
  // the picture is just copied.
  const int levels = std::min(m_Interations, int(std::bit_width(side)) - 4);
  if (levels < 1) return graphics.Blit(source, destination);

  const EffectRecorder recorder(graphics, m_CoreMaterial, "Bloom");
  const bool isGamma = m_ColorSpace == rt::ColorSpace::Gamma;
  graphics.SetShaderKeyword(Firefiles, m_FadeFireFiles);
  graphics.SetShaderKeyword(kGammaSpace, isGamma);
  graphics.SetGlobalVector(Params2Id,
                           {isGamma ? rt::GammaToLinear(m_Threshold) : m_Threshold, m_ThresholdKnee, m_Scatter, 0});
  SetParams(graphics, 0, 0);
  recorder.Take(BrightnessId, descriptor);
  recorder.Draw(source, BrightnessId, descriptor, PreFilter);
  for (int level = 0; level < levels; ++level) BlurLevel(graphics, recorder, descriptor, level);

  rt::PropertyId glow = Temps[2 * levels - 1];
  // With two levels, Temps[3] is merged with Temps[1] into Temps[0]. The across targets are free
  // for reuse by now; with one level the loop is skipped.
  for (int level = levels - 2; level >= 0; --level) {
    graphics.SetGlobalTexture(BloomTextureId, Temps[2 * level + 1]);
    recorder.Draw(glow, Temps[2 * level], AtLevel(descriptor, level), Scatter);
    glow = Temps[2 * level];
  }

  graphics.SetGlobalTexture(BloomTextureId, glow);
  graphics.SetGlobalTexture(DirtId, m_DirtTexture ? m_DirtTexture : rt::Ref<rt::Texture>(rt::Texture2D::Black()));
  SetParams(graphics, m_DirtIntensity, m_Opacity);
  // Replaces the threshold, knee and scatter, so it must stay after the merging draws.
  graphics.SetGlobalVector(Params2Id, FitDirt(m_DirtTexture, descriptor));
  graphics.SetShaderKeyword(KW_SKIP_BASE_COLOR, m_Opacity < 1 / 255.0f);
  recorder.Draw(source, destination, descriptor, Combine);
  for (int i = 0; i < 2 * levels; ++i) graphics.ReleaseTemporaryRT(Temps[i]);
  graphics.ReleaseTemporaryRT(BrightnessId);
}

}  // namespace Corvane::Rendering
