#include "games-2d/audio/AudioClipManager.h"

#include "engine/core/Describe.h"
#include "games-2d/framework/localization/LocalizationHelper.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Modules::Audio {

RT_CLASS(AudioClipManager);

using Addressable::AddressablesManager;
using App::Info;
using Localization::LocalizationHelper;

static std::string LabelOf(const std::string& lang) { return LocalizationHelper::k_AssetLabelPrefix + lang; }

AudioClipManager::Clip AudioClipManager::GetAudioClip(const std::string& name, bool, LoadType loadType) {
  return rt::Cast<rt::AudioClip>(AddressablesManager::LoadAsset(name, rt::AudioClip::StaticType(), loadType));
}

AudioClipManager::Clip AudioClipManager::GetAudioClipI18n(const std::string& name, const std::string& lang, bool,
                                                          LoadType loadType, bool isNewI18N) {
  std::string code = lang.empty() ? Info::Lang : lang;
  Clip clip;
  if (isNewI18N || Info::IsSubModule) {
    clip = GetAudioClip(name + LocalizationHelper::k_Separator + code, false, loadType);
  } else {
    code = LocalizationHelper::UnFormatCode(code);
    const auto found = AddressablesManager::LoadAssets({name, LabelOf(code)}, {}, rt::AudioClip::StaticType(),
                                                       rt::MergeMode::Intersection, loadType);
    if (!found.empty()) clip = rt::Cast<rt::AudioClip>(found.front());
  }
  if (clip) return clip;
  Log::LogManager::GetLogger<AudioClipManager>()->Warn("Could not find the audio name " + name +
                                                       LocalizationHelper::k_Separator + code);
  return _defaultClip;
}

void AudioClipManager::ReleaseAudioClip(const std::string& name, bool isI18n, const std::string& lang) {
  if (isI18n) AddressablesManager::UnLoadAsset(LabelOf(lang.empty() ? Info::Lang : lang));
  AddressablesManager::UnLoadAsset(name);
}

float AudioClipManager::GetAudioDuration(const std::string& key, bool isI18n, const std::string& lang, bool isKeyI18n) {
  const Clip clip = isI18n ? GetAudioClipI18n(key, lang, false, LoadType::Follow, isKeyI18n)
                           : GetAudioClip(key, false, LoadType::Follow);
  const bool counts = clip && (!_defaultClip || clip->GetName() != _defaultClip->GetName());
  return counts ? clip->GetLength() : 0;
}

}  // namespace Kestrum::Modules::Audio
