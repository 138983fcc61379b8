#pragma once
#include "engine/audio/AudioClip.h"
#include "services-2d/assets/AddressableAsset.h"

namespace Kestrum::Modules::Audio {

// Finds clips by their addresses, in the selected language where that is asked for. Each call waits for the clip.
class AudioClipManager : public rt::Object {
  RT_OBJECT(AudioClipManager)
  using Clip = rt::Ref<rt::AudioClip>;
  using LoadType = Addressable::LoadType;

  // `isCache` changes nothing, here and below.
  Clip GetAudioClip(const std::string& name, bool isCache, LoadType loadType);
  // An empty language stands for the selected one. Newer games and sub-modules have an address for each language, such
  // as "hello_en"; the others label their clips with it. Returns the default clip where there is none.
  Clip GetAudioClipI18n(const std::string& name, const std::string& lang, bool isCache, LoadType loadType,
                        bool isNewI18N);
  void ReleaseAudioClip(const std::string& name, bool isI18n = false, const std::string& lang = "");
  // Returns the clip's length in seconds, and 0 when there is none.
  float GetAudioDuration(const std::string& key, bool isI18n, const std::string& lang, bool isKeyI18n);
  void SetDefaultClip(Clip clip) { _defaultClip = std::move(clip); }

 private:
  Clip _defaultClip;
};

}  // namespace Kestrum::Modules::Audio
