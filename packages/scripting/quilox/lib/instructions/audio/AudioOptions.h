#pragma once
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/variables/VRef.h"
#include "services/zqv/aud/Aud.h"

// The audio service's options, made of variables. One that is not valid counts as zero or false, a volume as 1, and a
// distance as the service's own. Integers hold the numbers of the service's enumerations. Every sound gets options of
// its own, since it goes on reading them while it is loaded and played.
namespace Quillfox::Lib::Audio {

class SpatialSettingsProxy : public FieldInitializer {
  RT_OBJECT(SpatialSettingsProxy)
  rt::Ref<TransformRef> target;
  rt::Ref<FloatRef> spatialBlend, dopplerLevel, spread;
  rt::Ref<IntRef> rollOffMode;
  rt::Ref<FloatRef> minDistance = VRef::Basic::Float(1), maxDistance = VRef::Basic::Float(500);
  rt::Ref<ComponentRef> audioSourceRef;  // An audio source here gives all settings but the target.

  ZQV::Aud::SpatialSettings GetSpatialSettings();
};

class FadeOptionsProxy : public FieldInitializer {
  RT_OBJECT(FadeOptionsProxy)
  rt::Ref<FloatRef> fadeInTime, fadeOutTime;
  rt::Ref<EaseEvalRef> fadeInOption, fadeOutOption;
  rt::Ref<FloatRef> fadeInVolume = VRef::Basic::Float(1);

  rt::Ref<ZQV::Aud::FadeOptions> GetFadeOptions();
};

class PlayOptionsProxy : public FieldInitializer {
  RT_OBJECT(PlayOptionsProxy)
  rt::Ref<BoolRef> loop;
  ZQV::Aud::PlayPolicy playPolicy = ZQV::Aud::PlayPolicy::Default;
  rt::Ref<SpatialSettingsProxy> spatialSettings;
  rt::Ref<FloatRef> delay;
  rt::Ref<IntRef> maxNumAllowed, maxNumPlayStrategy;
  rt::Ref<FadeOptionsProxy> fadeOptions;
  rt::Ref<BoolRef> crossScene;
  rt::Ref<IntRef> releasePolicy;

  rt::Ref<ZQV::Aud::PlayOptions> GetPlayOptions();
};

}  // namespace Quillfox::Lib::Audio
