#include "scripting/quilox/lib/instructions/audio/AudioOptions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

LIB_CLASS(Audio::SpatialSettingsProxy, FieldInitializer, RT_FIELD(target), RT_FIELD(spatialBlend),
          RT_FIELD(dopplerLevel), RT_FIELD(spread), RT_FIELD(rollOffMode), RT_FIELD(minDistance), RT_FIELD(maxDistance),
          BY_REFERENCE(audioSourceRef));
LIB_CLASS(Audio::FadeOptionsProxy, FieldInitializer, RT_FIELD(fadeInTime), RT_FIELD(fadeInOption),
          RT_FIELD(fadeInVolume), RT_FIELD(fadeOutTime), RT_FIELD(fadeOutOption));
LIB_CLASS(Audio::PlayOptionsProxy, FieldInitializer, RT_FIELD(loop), RT_FIELD(playPolicy),
          BY_REFERENCE(spatialSettings), RT_FIELD(delay), RT_FIELD(maxNumAllowed), RT_FIELD(maxNumPlayStrategy),
          BY_REFERENCE(fadeOptions), RT_FIELD(crossScene), RT_FIELD(releasePolicy));

namespace Quillfox::Lib::Audio {

using Fields::ValidOr;
using ZQV::Aud;

Aud::SpatialSettings SpatialSettingsProxy::GetSpatialSettings() {
  if (auto source = Fields::IsBound(audioSourceRef) ? rt::Cast<rt::AudioSource>(audioSourceRef->GetValue()) : nullptr) {
    return {ValidOr(target),     source->spatialBlend, source->dopplerLevel, source->spread,
            source->rolloffMode, source->minDistance,  source->maxDistance};
  }
  return {ValidOr(target),
          ValidOr(spatialBlend),
          ValidOr(dopplerLevel),
          ValidOr(spread),
          rt::AudioRolloffMode(ValidOr(rollOffMode)),
          ValidOr(minDistance),
          ValidOr(maxDistance)};
}

rt::Ref<Aud::FadeOptions> FadeOptionsProxy::GetFadeOptions() {
  if (!_options) _options = rt::New<Aud::FadeOptions>();
  _options->FadeInTime = ValidOr(fadeInTime);
  _options->FadeInOption = ValidOr(fadeInOption);
  _options->FadeInVolume = ValidOr(fadeInVolume, 1);
  _options->FadeOutTime = ValidOr(fadeOutTime);
  _options->FadeOutOption = ValidOr(fadeOutOption);
  return _options;
}

rt::Ref<Aud::PlayOptions> PlayOptionsProxy::GetPlayOptions() {
  if (!_options) _options = rt::New<Aud::PlayOptions>();
  _options->Loop = ValidOr(loop);
  _options->PlayPolicy = playPolicy;
  if (spatialSettings) _options->SpacialSettings = spatialSettings->GetSpatialSettings();
  _options->Delay = ValidOr(delay);
  _options->MaxNumAllowed = int16_t(ValidOr(maxNumAllowed));
  _options->MaxNumPlayStrategy = Aud::MaxNumPlayStrategy(ValidOr(maxNumPlayStrategy));
  _options->FadeOptions = fadeOptions ? fadeOptions->GetFadeOptions() : nullptr;
  _options->CrossScene = ValidOr(crossScene);
  _options->ReleasePolicy = Aud::ReleasePolicy(ValidOr(releasePolicy));
  return _options;
}

}  // namespace Quillfox::Lib::Audio
