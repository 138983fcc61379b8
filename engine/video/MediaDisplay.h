#pragma once
#include "engine/ui/Graphic.h"
#include "engine/video/MediaPlayer.h"

namespace rt {

enum class MediaScaleMode { StretchToFill, ScaleAndCrop, ScaleToFit };
RT_ENUM(MediaScaleMode, StretchToFill, ScaleAndCrop, ScaleToFit)

// Shows a MediaPlayer's film on a canvas, and nothing while there is no picture. A film with packed alpha needs a
// material of the shader kPackedAlphaShader to be transparent.
class MediaDisplay : public Graphic {
  RT_OBJECT(MediaDisplay)
  static constexpr const char* kPackedAlphaShader = "UI/PackedAlpha";

  Ref<MediaPlayer> player;
  MediaScaleMode scaleMode = MediaScaleMode::ScaleToFit;

 protected:
  void Build(UIGeometry& geometry, const Rect& rect, float pixelsPerUnit) override;
  void LookForChanges() override;

 private:
  struct Shown {
    Ref<Texture> picture;
    MediaScaleMode scaleMode{};
    bool isPacked = false;
    bool operator==(const Shown&) const = default;
  } _shown;
};

}  // namespace rt
