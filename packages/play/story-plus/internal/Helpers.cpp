/*
 * Answers small questions about the running story and carries films and sounds through their first
 * steps. A film has to be prepared before PlayToFrame can take it to a frame, and HasReachedFrame
 * decides when that frame has come. PlayBelow asks the channel for a playback first, ties its
 * source to a parent and starts it last. No state is kept here between calls.
 */
#include "play/story-plus/internal/Helpers.h"

#include "engine/core/Log.h"
#include "foundation/core3d/AppCfg3D.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Kestrum::Nimbo::StoryPlus {

using ::ZQV::Aud;

bool IsChinese() { return ::ZQV::Sys::GetInfo()->GetLanguage() == "zh"; }

std::string GetStoryId() { return SubAppSys::SubAppSystem::GetCurrentSubApp()->GetAppId(); }

float GetFilmVolume() { return Zaziv::Core3D::AppCfg3D::IsDozari() ? Aud::GetHostVolume(false) : 1; }

bool HasReachedFrame(const rt::VideoPlayer& player, int64_t frame) {
  // The wanted frame is capped at the last index, so in a film of 100 frames a request for 250
  // counts as reached at 99.
  return player.IsPrepared() && player.GetFrame() >= std::min(frame, player.GetFrameCount() - 1);
}

rt::Routine PlayToFrame(rt::Ref<rt::VideoPlayer> player, int64_t frame) {
  player->Play();
  while (player && player->IsPrepared() && !HasReachedFrame(*player.Get(), frame)) co_yield nullptr;
  // The player is tested anew after the waits, because it may have been destroyed during one of
  // them.
  if (!player) co_return;
  player->Pause();
  // A slow frame has taken it further.
  if (player->GetFrame() > frame) player->SetFrame(frame);
  while (player && player->GetFrame() > frame) co_yield nullptr;
}

bool TryPrepare(rt::VideoPlayer& player, const std::string& name) {
  if (player.GetUrl().empty()) {
    rt::LogError("The story has no film \"" + name + "\".");
    return false;
  }
  player.Prepare();
  return true;
}

Aud::Playback PlayBelow(const rt::Ref<rt::Transform>& parent, const rt::Ref<Aud::IAudioChannel>& channel,
                        const rt::Ref<rt::AudioClip>& clip, const rt::Ref<Aud::PlayOptions>& options,
                        const std::string& warning) {
  options->PlayPolicy = Aud::PlayPolicy::Multiple;
  const Aud::Playback playback = channel ? channel->Play(clip->GetName(), clip, options) : nullptr;
  if (!playback || !playback->GetSource()) {
    rt::LogWarning(warning + clip->GetName());
    return nullptr;
  }
  playback->GetSource()->GetTransform()->SetParent(parent);
  playback->GetSource()->playOnStart = false;  // or it would begin anew whenever the parent is shown
  playback->Play();
  return playback;
}

}  // namespace Kestrum::Nimbo::StoryPlus
