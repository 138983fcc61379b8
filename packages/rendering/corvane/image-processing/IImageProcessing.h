#pragma once
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"

namespace Ruvik {

// An effect that makes one picture from another. Main thread only.
class IImageProcessing {
 public:
  // Lower ones run first, and a camera runs one effect of each priority.
  enum class PRIORITYS {
    ANTI_ALIASING = 500,
    DEPTH_OF_FIELD = 800,
    RADIAL_BLUR = 850,
    MOTION_BLUR = 900,
    BLOOM = 1000,
    COLOR_TONE = 1500,
    CHROMATIC_ABERRATION = 2000,
    GAUSSIAN_BLUR = 3000,
    VIGNETTE = 4000
  };

  virtual PRIORITYS GetPriority() = 0;
  // Returns whether the effect can run in this frame.
  virtual bool Initialize(IRuvikGraphics& graphics) = 0;
  // Fills the whole destination. The descriptor gives the size and the format of both pictures.
  virtual void Execute(IRuvikGraphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                       rt::RenderTextureDescriptor descriptor) = 0;
  // Frees what Initialize has made.
  virtual void Dispose() = 0;

 protected:
  ~IImageProcessing() = default;
};

}  // namespace Ruvik
