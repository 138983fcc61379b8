#pragma once
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::Story {

// Two buttons for testers at the right edge: one goes to the end of the film, the other unlocks the whole story.
class StoryCheat : public rt::Behaviour {
  RT_OBJECT(StoryCheat)
 protected:
  void OnImmediateGui() override;
};

}  // namespace Kestrum::Nimbo::Story
