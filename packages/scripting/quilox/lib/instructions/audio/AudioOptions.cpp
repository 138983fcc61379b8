/*
 * Turns the audio settings of a script into the option objects that a channel takes when it plays
 * a sound. The play options are the root: they read their own variables and ask the spatial and
 * fade proxies, where given, for their parts. Nothing is cached, so the variables are read anew on
 * each call.
 */
#include "scripting/quilox/lib/instructions/audio/AudioOptions.h"

#include "foundation/ks-brio/IEaseEvaluator.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib::Audio {

RT_CLASS(SpatialSettingsProxy, RT_BASES(FieldInitializer), RT_FIELD(target), RT_FIELD(spatialBlend),
         RT_FIELD(dopplerLevel), RT_FIELD(spread), RT_FIELD(rollOffMode), RT_FIELD(minDistance), RT_FIELD(maxDistance),
         BY_REFERENCE(audioSourceRef));
RT_CLASS(FadeOptionsProxy, RT_BASES(FieldInitializer), RT_FIELD(fadeInTime), RT_FIELD(fadeInOption),
         RT_FIELD(fadeInVolume), RT_FIELD(fadeOutTime), RT_FIELD(fadeOutOption));
RT_CLASS(PlayOptionsProxy, RT_BASES(FieldInitializer), RT_FIELD(loop), RT_FIELD(playPolicy),
         BY_REFERENCE(spatialSettings), RT_FIELD(delay), RT_FIELD(maxNumAllowed), RT_FIELD(maxNumPlayStrategy),
         BY_REFERENCE(fadeOptions), RT_FIELD(crossScene), RT_FIELD(releasePolicy));

using Fields::ValidOr;
using ZQV::Aud;

namespace {

// A script's ease in the form of the foundation's, which is the only kind that the app teaches the audio service.
class FadeEase : public rt::Object, public Kestrum::Brio::IEaseEvaluator {
  RT_LOCAL_OBJECT(FadeEase, Kestrum::Brio::IEaseEvaluator)
  explicit FadeEase(rt::Ref<Quillfox::IEaseEvaluator> ease) : _ease(std::move(ease)) {}
  float Evaluate(float from, float to, float t) const override { return _ease->Evaluate(from, to, t); }

 private:
  // Held by reference, because the options may still use the ease after the call that built them.
  rt::Ref<Quillfox::IEaseEvaluator> _ease;
};

// Without an ease the box stays empty, since an adapter around null would fail in Evaluate.
rt::Box FadeEaseOf(const rt::Ref<EaseEvalRef>& variable) {
  rt::Ref<IEaseEvaluator> ease = ValidOr(variable);
  return ease ? rt::Box(rt::New<FadeEase>(ease)) : rt::Box();
}

}  // namespace

Aud::SpatialSettings SpatialSettingsProxy::GetSpatialSettings() {
  // A bound audio source replaces every field of the proxy but the target; if the cast gives null,
  // the proxy's own fields apply.
  if (auto source = Fields::IsBound(audioSourceRef) ? rt::Cast<rt::AudioSource>(audioSourceRef->GetValue()) : nullptr) {
    // The values go by position, so both lists must keep the same order.
    return {ValidOr(target),     source->spatialBlend, source->dopplerLevel, source->spread,
            source->rolloffMode, source->minDistance,  source->maxDistance};
  }
  return {ValidOr(target),
          ValidOr(spatialBlend),
          ValidOr(dopplerLevel),
          ValidOr(spread),
          rt::AudioRolloffMode(ValidOr(rollOffMode)),
          ValidOr(minDistance, 1),
          ValidOr(maxDistance, 500)};
}

rt::Ref<Aud::FadeOptions> FadeOptionsProxy::GetFadeOptions() {
  auto options = rt::New<Aud::FadeOptions>();
  options->FadeInTime = ValidOr(fadeInTime);
  options->FadeInOption = FadeEaseOf(fadeInOption);
  options->FadeInVolume = ValidOr(fadeInVolume, 1);
  options->FadeOutTime = ValidOr(fadeOutTime);
  options->FadeOutOption = FadeEaseOf(fadeOutOption);
  return options;
}

// IN_PlayAudio calls this as it starts a sound, so later changes to variables such as the delay do
// not reach that sound.
rt::Ref<Aud::PlayOptions> PlayOptionsProxy::GetPlayOptions() {
  auto options = rt::New<Aud::PlayOptions>();
  options->Loop = ValidOr(loop);
  options->PlayPolicy = playPolicy;
  // Without spatial settings, the member keeps the value it was constructed with.
  if (spatialSettings) options->SpacialSettings = spatialSettings->GetSpatialSettings();
  options->Delay = ValidOr(delay);
  // Narrowed to 16 bits, so the number must not exceed 32767.
  options->MaxNumAllowed = int16_t(ValidOr(maxNumAllowed));
  options->MaxNumPlayStrategy = Aud::MaxNumPlayStrategy(ValidOr(maxNumPlayStrategy));
  options->FadeOptions = fadeOptions ? fadeOptions->GetFadeOptions() : nullptr;
  options->CrossScene = ValidOr(crossScene);
  options->ReleasePolicy = Aud::ReleasePolicy(ValidOr(releasePolicy));
  return options;
}

}  // namespace Quillfox::Lib::Audio
