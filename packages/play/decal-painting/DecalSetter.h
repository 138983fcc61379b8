#pragma once
#include "engine/core/Disposable.h"
#include "engine/graphics/ComputeShader.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/graphics/Texture2D.h"

namespace DecalPainting {

// Merges a stamp into a layer. The UV map names the place on the base for each texel of the result, and each texel of
// the base takes the nearest of them: its colour moves towards the stamp's by the stamp's alpha, and that alpha is
// added to its own or taken off it.
class IDecalSetter : public rt::IDisposable {
 public:
  RT_INTERFACE(IDecalSetter)
  enum class OP { ADD, MINUS };
  struct Decscriptor {
    OP AlphaOP = OP::ADD;
  };
  using Texture = rt::Ref<rt::RenderTexture>;

  virtual void Apply(const Texture& baseTexture, const Texture& resultTexture, const Texture& uvTexture,
                     Decscriptor decscriptor) = 0;
};

// Merges on the graphics device, with the first kernel of the compute shader.
class GraphicsDecalSetter : public rt::Object, public IDecalSetter {
  RT_OBJECT(GraphicsDecalSetter)
  explicit GraphicsDecalSetter(rt::Ref<rt::ComputeShader> core) : m_Core(std::move(core)) {}
  void Apply(const Texture& baseTexture, const Texture& resultTexture, const Texture& uvTexture,
             Decscriptor decscriptor) override;
  void Dispose() override {}

 private:
  const rt::Ref<rt::ComputeShader> m_Core;
};

// Merges on the processor, for devices without compute shaders: all three textures are read back for every stamp.
class LegacyDecalSetter : public rt::Object, public IDecalSetter {
  RT_OBJECT(LegacyDecalSetter)
  void Apply(const Texture& baseTexture, const Texture& resultTexture, const Texture& uvTexture,
             Decscriptor decscriptor) override;
  void Dispose() override;

  // Returns the size of a batch with which each processor gets one.
  static int ComputeInnerloopBatchCount(int length);

 private:
  rt::Ref<rt::Texture2D> m_BaseTexture;  // carries the merged texels back to the device
};

}  // namespace DecalPainting
