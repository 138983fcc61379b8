#pragma once
#include "engine/animation/Timeline.h"
#include "scripting/quilox/logics/LogicContainers.h"

// Lets the engine's timeline run logic containers. A clip names its container among the director's references.
//
//   - !Quillfox.Lib.LogicUnitTrack
//     clips:
//       - {start: 2 asset: !Quillfox.Lib.LogicUnitClip {container: {name: door} stopOnExit: true}}
namespace Quillfox::Lib {

// Passes a clip's beginning, frames and end on to its container; without a living one it does nothing.
class LogicUnitBehaviour : public rt::PlayableBehaviour {
  RT_OBJECT(LogicUnitBehaviour)
  rt::Ref<BaseLogicContainer> container;
  bool runOnEnter = true;
  bool pauseOnExit = false;
  bool stopOnExit = false;
  bool manualTick = false;

  void OnBehaviourPlay(const rt::Ref<rt::Playable>&, const rt::FrameData&) override;
  void OnBehaviourPause(const rt::Ref<rt::Playable>&, const rt::FrameData&) override;
  void ProcessFrame(const rt::Ref<rt::Playable>&, const rt::FrameData& frame,
                    const rt::Ref<rt::EngineObject>&) override;
};

class LogicUnitClip : public rt::PlayableAsset {
  RT_OBJECT(LogicUnitClip)
  rt::ExposedReference container;
  bool runOnEnter = true;
  // A pause of the timeline counts as leaving the clip.
  bool pauseOnExit = false;
  bool stopOnExit = false;
  // The timeline ticks the unit in place of the central runner. The unit is switched to Manual, and stays so.
  bool manualTick = false;

  rt::Ref<rt::Playable> CreatePlayable(const rt::Ref<rt::PlayableGraph>& graph,
                                       const rt::Ref<rt::SceneObject>& owner) override;
  // Returns one pass of the container last found, if it hosts a time line of instructions; else the engine's default.
  double GetDuration() const override;

 private:
  // The asset may outlive the scene, and must not keep a game's instructions.
  rt::WeakRef<BaseLogicContainer> _baseLogicContainer;
};

class LogicUnitTrack : public rt::TimelineTrack {
  RT_OBJECT(LogicUnitTrack)
  // How authoring tools offer and paint the track.
  static constexpr const char* kMenuName = "指令系统/LogicUnitTrack";
  static constexpr float kColor[] = {0, 0.9301295f, 1};
};

}  // namespace Quillfox::Lib
