/*
 * Brings the three kinds of play list into one form, so that a player can start entries by index.
 * Set comes first, as Preload and Play use its channel. Play takes an entry's preload if it has
 * one, and its key and clip otherwise.
 */
#include "services/zqv/aud/internal/master/EntryList.h"

#include "engine/scene/SceneManager.h"

namespace ZQV::Impl::Aud::Master {

void EntryList::Set(const rt::Ref<rt::SceneObject>& player, rt::Ref<AudioChannel> channel, const Aud::PlayList& list) {
  if (IsSet()) throw rt::InvalidOperationException("已经设置过数据");
  _channel = std::move(channel);
  if (auto* keys = std::get_if<Aud::KeyList>(&list)) {
    for (const auto& [key, options] : *keys) _entries.push_back({key, nullptr, nullptr, options});
    _isOfKeys = true;
  } else if (auto* preloads = std::get_if<Aud::PreloadList>(&list)) {
    for (const auto& [preload, options] : *preloads) _entries.push_back({"", nullptr, preload, options});
  } else {
    for (const auto& [key, clip, options] : std::get<Aud::ClipList>(list))
      _entries.push_back({key, clip, nullptr, options});
  }
  // From here on each entry has options, which the other methods use without a check.
  for (Entry& entry : _entries) {
    if (!entry.options) entry.options = rt::New<Aud::PlayOptions>();
  }
  if (std::ranges::any_of(_entries, [](const Entry& entry) { return entry.options->CrossScene; }))
    rt::SceneManager::KeepAcrossLoads(player);
}

void EntryList::ClearFadeOptions() {
  for (Entry& entry : _entries) entry.options->FadeOptions = nullptr;
}

void EntryList::Preload() {
  if (!_isOfKeys) return;
  for (Entry& entry : _entries) entry.preload = Aud::PreloadAudio(entry.key, false, _channel->GetLoader());
}

void EntryList::Release() {
  // Preloads that the caller handed in stay the caller's to dispose.
  if (!_isOfKeys) return;
  for (Entry& entry : _entries) {
    // Without an earlier Preload there is nothing to give up.
    if (entry.preload) entry.preload->Dispose();
  }
}

// The index is not checked; it must lie between 0 and GetCount() - 1.
Aud::Playback EntryList::Play(int32_t index) const {
  const Entry& entry = _entries[index];
  entry.options->PlayPolicy = Aud::PlayPolicy::Multiple;
  return entry.preload ? _channel->Play(entry.preload, entry.options)
                       : _channel->Play(entry.key, entry.clip, entry.options);
}

}  // namespace ZQV::Impl::Aud::Master
