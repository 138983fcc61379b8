#include "games/toybox/Sounds.h"

#include "services/zqv/aud/Aud.h"

namespace Toybox {

using ZQV::Aud;

void PlaySound(const std::string& key, float pitch) {
  auto options = rt::New<Aud::PlayOptions>();
  options->PlayPolicy = Aud::PlayPolicy::Multiple;
  options->MaxNumAllowed = 3;  // for fingers that drum
  if (auto source = Aud::GetChannel("toybox.sound")->Play(key, options)->GetSource()) source->pitch = pitch;
}

void PlayMusic(const std::string& key, const rt::CancelToken& token) {
  auto options = rt::New<Aud::PlayOptions>();
  options->Loop = true;
  options->FadeOptions = rt::New<Aud::FadeOptions>(1.5f);
  Aud::GetChannel("toybox.bgm")->PlayAsync(key, options, token).Forget();
}

}  // namespace Toybox
