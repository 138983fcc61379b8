#pragma once
#include "services/zqv/aud/internal/master/AudioChannel.h"

namespace ZQV::Impl::Aud::Master {

// The entries of a multi-track or a sequence player, whichever kind of list they came in, and the channel to play on.
class EntryList {
 public:
  // The player's object survives scene switches if one of the entries is to. A second call throws
  // InvalidOperationException.
  void Set(const rt::Ref<rt::SceneObject>& player, rt::Ref<AudioChannel> channel, const Aud::PlayList& list);
  bool IsSet() const { return bool(_channel); }
  int32_t GetCount() const { return int32_t(_entries.size()); }
  // Changes the caller's options.
  void ClearFadeOptions();

  // Loads the clips of a list of keys; Release gives them up again.
  void Preload();
  void Release();
  // Plays beside whatever else is on the channel, which it writes into the entry's options. None without a clip.
  Aud::Playback Play(int32_t index) const;

 private:
  struct Entry {
    std::string key;
    rt::Ref<rt::AudioClip> clip;
    rt::Ref<Aud::IPreloadAudioInfo> preload;
    rt::Ref<Aud::PlayOptions> options;
  };
  rt::Ref<AudioChannel> _channel;
  std::vector<Entry> _entries;
  bool _isOfKeys = false;
};

}  // namespace ZQV::Impl::Aud::Master
