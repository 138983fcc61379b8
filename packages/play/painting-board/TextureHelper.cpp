/*
 * Measures how much of a texture passes a colour test, by letting the graphics device classify it
 * and summing the result on the processor. The first GetCount sets the shader's parameters, Reduce
 * draws, shrinks and reads back the image, and SumRed adds up its red bytes in parallel jobs. The
 * number returned is that sum, so its scale depends on what the material writes into red. The
 * other overloads only fill in or convert arguments.
 */
#include "play/painting-board/TextureHelper.h"

#include <bit>
#include <numeric>

#include "engine/core/Exception.h"
#include "engine/device/Device.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/jobs/Jobs.h"

namespace App::Main::TinyModule::TextureHelper {
namespace {

// Indices into the passes of the caller's material, which must have them in this order.
constexpr int kMaskedPass = 0, kPlainPass = 1, kReducePass = 2;
// Three halvings leave a 64th of the pixels to read back: 1024 by 512 becomes 128 by 64.
constexpr int kMostReductions = 3;

// Adds up the red bytes of one group of colours. The last group takes what is left over.
struct ComputeCountJob {
  // Raw pointers into vectors that SumRed keeps alive until the jobs are complete.
  const rt::Color32* ColorsPointer;
  int* CountsPointer;
  int ColorsGroupCount, GroupCount, ColorsCount;

  void Execute(int group) const {
    // Ten colours in four groups of 2 give the last group four, from 6 to 9. With fewer colours
    // than groups, the surplus groups start at or past the end and count 0.
    const int end = group == GroupCount - 1 ? ColorsCount : std::min((group + 1) * ColorsGroupCount, ColorsCount);
    int count = 0;
    for (int i = group * ColorsGroupCount; i < end; ++i) count += ColorsPointer[i].r;
    // Each group writes only its own slot, so the jobs need no lock.
    CountsPointer[group] = count;
  }
};

int SumRed(const std::vector<rt::Color32>& colors) {
  const int groups = std::max(rt::Device::Get().processorCount, 4), all = int(colors.size());
  std::vector<int> counts(groups);
  // Complete has to come before the sum and before the vectors go away. A group size of at least 1
  // gives every colour to a group even when there are few.
  rt::ScheduleParallel(ComputeCountJob{colors.data(), counts.data(), std::max(all / groups, 1), groups, all}, groups, 1)
      .Complete();
  return std::accumulate(counts.begin(), counts.end(), 0);
}

// Gives a vector that picks one channel: 2 becomes (0, 0, 1, 0).
rt::Vector4 GetChannelMixer(int channel) {
  if (channel < 0 || channel > 3) throw rt::IndexOutOfRangeException(fmt::format("There is no channel {}.", channel));
  return {float(channel == 0), float(channel == 1), float(channel == 2), float(channel == 3)};
}

rt::Color ToWorkingSpace(rt::Color color) {
  if (rt::GraphicsCapabilities::Get().colorSpace != rt::ColorSpace::Linear) return color;
  // Alpha is not gamma encoded and stays as it is.
  return {rt::GammaToLinear(color.r), rt::GammaToLinear(color.g), rt::GammaToLinear(color.b), color.a};
}

// Runs what has been recorded with the classifying pass and the reductions behind it, and reads the last target back.
rt::Image Reduce(rt::CommandBuffer& command, MaterialRef material, TextureRef source, int pass,
                 rt::RenderTextureDescriptor size) {
  rt::PropertyId current("_CPTemp0"), other("_CPTemp1");
  command.GetTemporaryRT(current, size);
  command.SetRenderTarget(current);
  command.ClearRenderTarget(false, true, {});
  command.Blit(source, current, material, pass);
  // Stops as soon as one side is 1, so 16 by 2 is halved once, to 8 by 1.
  for (int i = 0; i < kMostReductions && size.width > 1 && size.height > 1; ++i) {
    size.width /= 2;
    size.height /= 2;
    command.GetTemporaryRT(other, size);
    command.Blit(current, other, material, kReducePass);
    command.ReleaseTemporaryRT(current);
    // The swap makes the id just released the target of the next round, so two ids are enough for
    // any number of rounds.
    std::swap(current, other);
  }
  const rt::Ref<rt::RenderTexture> result = rt::RenderTexture::GetTemporary(size);
  command.Blit(current, result);
  command.ReleaseTemporaryRT(current);
  // Until here the commands are only recorded, so the pixels can't be read any earlier.
  rt::GraphicsDevice::Get().Execute(command);
  rt::Image image = rt::GraphicsDevice::Get().ReadPixels(result);
  rt::RenderTexture::ReleaseTemporary(result);
  return image;
}

}  // namespace

int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, rt::Color colorFilter,
             TextureRef maskTexture, int maskChannel, float invalidMaskValue, rt::Vector2 thresholds) {
  const int width = sourceTexture->GetWidth(), height = sourceTexture->GetHeight();
  if (width == 1 || height == 1) throw rt::InvalidOperationException("宽高必须大于1");
  if (!material) throw rt::ArgumentNullException("material");
  // Half the source size, rounded up to a power of two so that each later halving is exact: 1920
  // by 1080 gives 1024 by 1024.
  const rt::RenderTextureDescriptor size{.width = int(std::bit_ceil(unsigned(width / 2))),
                                         .height = int(std::bit_ceil(unsigned(height / 2)))};
  const auto command = rt::New<rt::CommandBuffer>();
  command->SetGlobalColor("_CPSourceBackgroundColor", ToWorkingSpace(backgroundColor));
  command->SetGlobalColor("_CPColorFilter", colorFilter);
  // The first two are half the source size relative to the target, here 960 / 1024 = 0.9375 for a
  // width of 1920. Halving as a float keeps the half pixel of an odd size.
  command->SetGlobal("_CPParams",
                     rt::Vector4{float(width) * 0.5f / float(size.width), float(height) * 0.5f / float(size.height),
                                 thresholds.x, invalidMaskValue});
  command->SetGlobal("_CPParams1", rt::Vector4{thresholds.y, 0, 0, 0});
  // Without a mask the channel is not even checked, and the plain pass is used.
  if (maskTexture) {
    command->SetGlobalTexture("_CPMaskTexture", maskTexture);
    command->SetGlobal("_CPMaskChannelMixer", GetChannelMixer(maskChannel));
  }
  return SumRed(Reduce(*command, material, sourceTexture, maskTexture ? kMaskedPass : kPlainPass, size).pixels);
}

int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, rt::Color colorFilter,
             TextureRef maskTexture, int maskChannel, float invalidMaskValue, float threshold) {
  return GetCount(material, sourceTexture, backgroundColor, colorFilter, maskTexture, maskChannel, invalidMaskValue,
                  rt::Vector2{threshold, threshold});
}

int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, rt::Color colorFilter,
             TextureRef maskTexture, int maskChannel, bool inverseMask, rt::Vector2 thresholds) {
  // The cast turns false into 0 and true into 1, and also selects the overload that takes a float.
  // Passing the bool itself would call this function again without end.
  return GetCount(material, sourceTexture, backgroundColor, colorFilter, maskTexture, maskChannel, float(inverseMask),
                  thresholds);
}

int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, rt::Color colorFilter,
             TextureRef maskTexture, int maskChannel, bool inverseMask, float threshold) {
  return GetCount(material, sourceTexture, backgroundColor, colorFilter, maskTexture, maskChannel, float(inverseMask),
                  threshold);
}

int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, TextureRef maskTexture,
             int maskChannel, float threshold) {
  // A white filter and a mask that is not inverted are the defaults of this short form.
  return GetCount(material, sourceTexture, backgroundColor, rt::Color::White(), maskTexture, maskChannel, false,
                  threshold);
}

}  // namespace App::Main::TinyModule::TextureHelper
