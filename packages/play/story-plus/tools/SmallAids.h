#pragma once
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::StoryPlus {

// Stands beside the listener of an interaction's scene, and deactivates its object when another one listens already.
class MaskAudioListence : public rt::Behaviour {
  RT_OBJECT(MaskAudioListence)
 protected:
  void OnStarted() override;
};

// In a debug build, a button that lights all markers of the story. Nothing is saved.
class MaskStoryCheat : public rt::Behaviour {
  RT_OBJECT(MaskStoryCheat)
 protected:
  void OnImmediateGui() override;
};

}  // namespace Kestrum::Nimbo::StoryPlus
