#pragma once
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Routine.h"
#include "engine/video/VideoPlayer.h"
#include "services/zqv/aud/Aud.h"

namespace Kestrum::Nimbo::StoryPlus {

// Wraps a call that others keep, as tweens do, so that it does nothing once its owner is destroyed.
template <class T, class F>
rt::Action<> WhileAlive(T* owner, F call) {
  return [weak = rt::WeakRef<T>(owner), call] {
    if (const auto kept = weak.Lock()) call();
  };
}

// Calls the listeners of a one-shot event, which has forgotten them by then: what they add is for the next time.
template <class Event, class... A>
void RaiseOnce(Event& event, const A&... arguments) {
  std::exchange(event, {}).Raise(arguments...);
}

inline void SetActiveIfAny(const rt::Ref<rt::SceneObject>& object, bool active) {
  if (object) object->SetActive(active);
}

bool IsChinese();
// Returns the running story's id, with which the keys of its records begin.
std::string GetStoryId();
float GetFilmVolume();
// Tells whether the player shows that frame or a later one; of a shorter film, the last one.
bool HasReachedFrame(const rt::VideoPlayer& player, int64_t frame);
// Plays a prepared film up to that frame, and lets it stand there.
rt::Routine PlayToFrame(rt::Ref<rt::VideoPlayer> player, int64_t frame);
// Prepares the player. When it has no film it logs that the named one is missing, and returns false.
bool TryPrepare(rt::VideoPlayer& player, const std::string& name);
// Plays the clip beside all else on the channel, from an object below `parent`. Where that cannot be it warns, with the
// clip's name after `warning`, and returns none.
::ZQV::Aud::Playback PlayBelow(const rt::Ref<rt::Transform>& parent, const rt::Ref<::ZQV::Aud::IAudioChannel>& channel,
                               const rt::Ref<rt::AudioClip>& clip, const rt::Ref<::ZQV::Aud::PlayOptions>& options,
                               const std::string& warning);

}  // namespace Kestrum::Nimbo::StoryPlus
