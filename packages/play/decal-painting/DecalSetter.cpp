#include "play/decal-painting/DecalSetter.h"

#include <atomic>

#include "engine/core/Describe.h"
#include "engine/device/Device.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/jobs/Jobs.h"

namespace DecalPainting {

RT_CLASS(IDecalSetter, RT_BASES(rt::IDisposable));
RT_CLASS(GraphicsDecalSetter, RT_BASES(IDecalSetter));
RT_CLASS(LegacyDecalSetter, RT_BASES(IDecalSetter));

namespace {

rt::Vector4 TexelSizeOf(const rt::Texture& texture) {
  const float width = texture.GetWidth(), height = texture.GetHeight();
  return {1 / width, 1 / height, width, height};
}

// One item for each texel of a UV map with so many channels. It merges into those texels of the base that lie nearer to
// the place which the map names for it than to the places of its neighbours: into one or none where the stamp is finer
// than the base, into several where it is coarser.
template <int Channels>
struct ApplyJob {
  std::span<uint32_t> baseData;
  std::span<const rt::Color32> previousBaseData, resultData;
  std::span<const rt::Color> uvData;
  int baseWidth, baseHeight, uvWidth;
  IDecalSetter::Decscriptor decscriptor;

  void Execute(int k) const {
    if (!IsCovered(k) || resultData[k].a == 0) return;
    const rt::Vector2 place = PlaceOf(k);
    rt::Vector2 over;
    // The map is exact to 1/4096.
    const rt::Vector2 reach = ReachAlong(1, k, k % uvWidth, uvWidth, over) +
                              ReachAlong(uvWidth, k, k / uvWidth, int(uvData.size()) / uvWidth, over) +
                              rt::Vector2{float(baseWidth), float(baseHeight)} / 4096;
    const int left = Clamp(place.x - reach.x + std::min(over.x, 0.0f) + 0.75f, baseWidth);
    const int right = Clamp(place.x + reach.x + std::max(over.x, 0.0f) - 0.25f, baseWidth);
    const int bottom = Clamp(place.y - reach.y + std::min(over.y, 0.0f) + 0.75f, baseHeight);
    const int top = Clamp(place.y + reach.y + std::max(over.y, 0.0f) - 0.25f, baseHeight);
    for (int y = bottom; y <= top; ++y)
      for (int x = left; x <= right; ++x) Store(x, y, k);
  }

  bool IsCovered(int k) const {
    const float u = uvData[k].r, v = uvData[k].g;
    return Channels == 2 ? u != 0 && v != 0 : u != 0 || v != 0;
  }
  rt::Vector2 PlaceOf(int k) const { return {uvData[k].r * baseWidth, uvData[k].g * baseHeight}; }
  static int Clamp(float place, int size) { return place > 0 ? int(std::min(place, size - 1.0f)) : 0; }

  // Returns half the way to the farther of the items `step` before and after, in texels of the base. Where the mesh
  // ends, or goes on in another piece of the texture, nothing comes to meet this item: then `over` leads a texel over
  // the edge, since the texture is smooth there too.
  rt::Vector2 ReachAlong(int step, int k, int index, int count, rt::Vector2& over) const {
    rt::Vector2 reach, inward;
    bool isLast = false;
    for (int side : {-1, 1}) {
      if (index + 2 * side < 0 || index + 2 * side >= count) continue;
      const int next = k + side * step;
      const rt::Vector2 way = PlaceOf(next) - PlaceOf(k), onward = PlaceOf(next + side * step) - PlaceOf(next);
      // The way into another piece is far longer than the steps there.
      if (!IsCovered(next) || way.Magnitude() > std::min(16.0f, onward.Magnitude() * 3 + 1)) {
        isLast = true;
      } else {
        reach = {std::max(reach.x, std::abs(way.x) / 2), std::max(reach.y, std::abs(way.y) / 2)};
        inward = way;
      }
    }
    if (isLast) over -= inward / 2 + inward / std::max(inward.Magnitude(), 0.01f);
    return reach;
  }

  // Several items may meet in one texel; it is written whole, so that one of them wins.
  void Store(int x, int y, int k) const {
    const int j = y * baseWidth + x;
    std::atomic_ref(baseData[j])
        .store(std::bit_cast<uint32_t>(Merge(previousBaseData[j], resultData[k])), std::memory_order_relaxed);
  }

  rt::Color32 Merge(rt::Color32 previous, rt::Color32 result) const {
    const float share = result.a / 255.0f;
    auto mix = [&](int from, int to) { return uint8_t(from + share * (to - from)); };
    int alpha = previous.a;
    if (decscriptor.AlphaOP == IDecalSetter::OP::ADD) alpha += result.a;
    if (decscriptor.AlphaOP == IDecalSetter::OP::MINUS) alpha -= result.a;
    return {mix(previous.r, result.r), mix(previous.g, result.g), mix(previous.b, result.b),
            uint8_t(std::clamp(alpha, 0, 255))};
  }
};
using ApplyRGHalfJob = ApplyJob<2>;
using ApplyRGBAHalfJob = ApplyJob<4>;

}  // namespace

void GraphicsDecalSetter::Apply(const Texture& baseTexture, const Texture& resultTexture, const Texture& uvTexture,
                                Decscriptor decscriptor) {
  static const struct Constants {
    rt::PropertyId previous = "_PreviousBaseTexture", base = "_BaseTexture", result = "_ResultTexture";
    rt::PropertyId uv = "_UVTexture", baseSize = "_BaseTexture_TexelSize", uvSize = "_UVTexture_TexelSize";
    rt::PropertyId descriptor = "_Descriptor";
  } id;
  const Texture previous = rt::RenderTexture::GetTemporary(baseTexture->GetDescriptor());
  auto commands = rt::New<rt::CommandBuffer>();
  commands->CopyTexture(baseTexture, previous);
  commands->SetComputeParam(m_Core, 0, id.previous, rt::TextureValue{previous});
  commands->SetComputeParam(m_Core, 0, id.base, rt::TextureValue{baseTexture});
  commands->SetComputeParam(m_Core, 0, id.result, rt::TextureValue{resultTexture});
  commands->SetComputeParam(m_Core, 0, id.uv, rt::TextureValue{uvTexture});
  commands->SetComputeParam(m_Core, id.baseSize, TexelSizeOf(*baseTexture));
  commands->SetComputeParam(m_Core, id.uvSize, TexelSizeOf(*uvTexture));
  commands->SetComputeParam(m_Core, id.descriptor, rt::Vector4{float(decscriptor.AlphaOP), 0, 0, 0});
  commands->DispatchCompute(m_Core, 0, (uvTexture->GetWidth() + 7) / 8, (uvTexture->GetHeight() + 7) / 8);
  rt::GraphicsDevice::Get().Execute(*commands);
  m_Core->kernelValues[0].Clear();
  rt::RenderTexture::ReleaseTemporary(previous);
}

int LegacyDecalSetter::ComputeInnerloopBatchCount(int length) {
  const int workers = std::max(1, rt::Device::Get().processorCount);
  return std::max(0, length - workers) / workers + 1;
}

void LegacyDecalSetter::Apply(const Texture& baseTexture, const Texture& resultTexture, const Texture& uvTexture,
                              Decscriptor decscriptor) {
  rt::GraphicsDevice& device = rt::GraphicsDevice::Get();
  const rt::RectInt stamp{0, 0, uvTexture->GetWidth(), uvTexture->GetHeight()};
  const rt::Image previous = device.ReadPixels(baseTexture), result = device.ReadPixels(resultTexture, stamp);
  const std::vector<rt::Color> uvs = device.ReadColors(uvTexture, stamp);
  std::vector<uint32_t> merged(previous.pixels.size());
  std::ranges::transform(previous.pixels, merged.begin(), [](rt::Color32 c) { return std::bit_cast<uint32_t>(c); });

  auto run = [&]<class Job>(std::type_identity<Job>) {
    const Job job{merged,         previous.pixels, result.pixels, uvs,
                  previous.width, previous.height, stamp.width,   decscriptor};
    rt::ScheduleParallel(job, int(uvs.size()), ComputeInnerloopBatchCount(int(uvs.size()))).Complete();
  };
  if (uvTexture->GetFormat() == rt::TextureFormat::RG16F)
    run(std::type_identity<ApplyRGHalfJob>());
  else
    run(std::type_identity<ApplyRGBAHalfJob>());

  if (!m_BaseTexture || m_BaseTexture->GetWidth() != previous.width || m_BaseTexture->GetHeight() != previous.height) {
    Dispose();
    m_BaseTexture = rt::New<rt::Texture2D>(previous.width, previous.height);
  }
  m_BaseTexture->SetRawData({reinterpret_cast<const uint8_t*>(merged.data()), merged.size() * sizeof(uint32_t)});
  auto commands = rt::New<rt::CommandBuffer>();
  commands->Blit(m_BaseTexture, baseTexture);
  device.Execute(*commands);
}

void LegacyDecalSetter::Dispose() { rt::DestroyImmediate(std::exchange(m_BaseTexture, nullptr)); }

}  // namespace DecalPainting
