#pragma once
#include "engine/core/Object.h"
#include "engine/core/OrderedMap.h"

namespace Kestrum::Modules::SubAppSys {

// What the child is told about downloads: texts for the host's messages, and spoken tips, of which each is played once
// at a time. An empty language stands for the selected one; languages without a text of their own get the English one.
class SubAppDownloadTips : public rt::Object {
  RT_OBJECT(SubAppDownloadTips)
  using Texts = rt::OrderedMap<std::string, std::string>;
  using Players = rt::OrderedMap<std::string, rt::Ref<rt::Object>>;
  static constexpr const char* AudioPrefix = "Assets/GameEngine/Framework/Audio/Voice/";
  static const Texts downloadFailTips, noNetTips, unEnoughTips;

  SubAppDownloadTips();

  static std::string GetAudioPath(const std::string& audioFlag, const std::string& lang);
  static std::string GetLocalizedMessage(const Texts& tipsTable, const std::string& lang);
  // These return the addresses of the sounds, which are also their keys.
  std::string DownloadingSndPath(const std::string& lang) const { return GetAudioPath("downloading-", lang); }
  std::string DownloadFailSndPath(const std::string& lang) const { return GetAudioPath("downfail-", lang); }
  std::string NoNetWorkSndPath(const std::string& lang) const { return GetAudioPath("nowifi-", lang); }
  std::string UnEnoughSndPath(const std::string& lang) const { return GetAudioPath("unenough-", lang); }
  std::string DownloadingWord(const std::string& lang) const { return GetLocalizedMessage(downloadingTips, lang); }
  std::string DownloadFailWord(const std::string& lang) const { return GetLocalizedMessage(downloadFailTips, lang); }
  std::string NoNetWorkWord(const std::string& lang) const { return GetLocalizedMessage(noNetTips, lang); }
  std::string UnEnoughWord(const std::string& lang) const { return GetLocalizedMessage(unEnoughTips, lang); }

  bool IsSoundPlaying(const std::string& key) const { return SoundHandles.contains(key); }
  bool IsSoundLock(const std::string& key) const { return SoundLocks.contains(key); }
  // Plays the sound, unless it plays already, is locked or does not exist.
  void PlayTipSound(const std::string& key);
  // Forgets that the sound plays, and stops it if asked to.
  void StopTipSound(const std::string& key, bool isStop);
  void StopTipAllSound();
  void Dispose();

  Players SoundHandles;  // of the sounds that play
  Players SoundLocks;    // scripts keep sounds from being played by these
  rt::Ref<rt::Object> SoundHandle;
  Texts downloadingTips;
};

}  // namespace Kestrum::Modules::SubAppSys
