#include "engine/animation/Timeline.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "scripting/quilox/core/Attributes.h"
#include "scripting/quilox/lib/logics/StackLogicUnit.h"
#include "scripting/quilox/logics/LogicContainers.h"

// Lets the engine's timeline run logic containers. A clip names its container among the director's references.
//
//   - !Quillfox.Lib.LogicUnitTrack
//     clips:
//       - {start: 2 asset: !Quillfox.Lib.LogicUnitClip {container: {name: door} stopOnExit: true}}
namespace Quillfox::Lib {

namespace {

void TakeOverTicking(const BaseLogicContainer& container) {
  auto unit = rt::Cast<LogicUnitBase>(container.GetLogicUnit());
  if (!unit) return rt::LogError("LogicUnitClip：该逻辑单元不支持每帧更新。");
  if (unit->GetTickMode() == LogicUnitTickMode::Manual) return;
  rt::LogError(
      fmt::format("LogicUnitClip：原逻辑单元的Tick模式为{0}，强制设置其为Manual！", rt::EnumName(unit->GetTickMode())));
  unit->SetTickMode(LogicUnitTickMode::Manual);
}

}  // namespace

// Passes a clip's beginning, frames and end on to its container; without a living one it does nothing.
class LogicUnitBehaviour : public rt::PlayableBehaviour {
  RT_OBJECT(LogicUnitBehaviour)
  rt::Ref<BaseLogicContainer> container;
  bool runOnEnter = true;
  bool pauseOnExit = false;
  bool stopOnExit = false;
  bool manualTick = false;

  void OnBehaviourPlay(const rt::Ref<rt::Playable>&, const rt::FrameData&) override {
    if (container && runOnEnter) container->Run();
  }
  void OnBehaviourPause(const rt::Ref<rt::Playable>&, const rt::FrameData&) override {
    if (container && pauseOnExit) container->Pause();
    if (container && stopOnExit) container->Stop();
  }
  void ProcessFrame(const rt::Ref<rt::Playable>&, const rt::FrameData& frame,
                    const rt::Ref<rt::EngineObject>&) override {
    if (container && manualTick) container->Tick(frame.deltaTime);
  }
};
RT_CLASS(LogicUnitBehaviour, RT_BASES(rt::PlayableBehaviour), RT_FIELD(container), RT_FIELD(runOnEnter),
         RT_FIELD(pauseOnExit), RT_FIELD(stopOnExit), RT_FIELD(manualTick));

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
                                       const rt::Ref<rt::SceneObject>&) override {
    auto found = container.Resolve<BaseLogicContainer>(graph->GetResolver());
    _baseLogicContainer = found;
    if (found && manualTick) TakeOverTicking(*found);
    // A new one each time: directors share the clip, and one must not drive the container of another.
    auto behaviour = rt::New<LogicUnitBehaviour>();
    behaviour->container = found;
    behaviour->runOnEnter = runOnEnter;
    behaviour->pauseOnExit = pauseOnExit;
    behaviour->stopOnExit = stopOnExit;
    behaviour->manualTick = manualTick;
    return graph->CreateScript(behaviour);
  }
  // Returns one pass of the container last found, if it hosts a time line of instructions; else the engine's default.
  double GetDuration() const override {
    rt::Ref<BaseLogicContainer> found = _baseLogicContainer.Lock();
    auto stack = found ? rt::Cast<StackLogicUnit>(found->GetLogicUnit()) : nullptr;
    return stack ? stack->GetPassDuration() : kDefaultDuration;
  }

 private:
  // The asset may outlive the scene, and must not keep a game's instructions.
  rt::WeakRef<BaseLogicContainer> _baseLogicContainer;
};
RT_CLASS(LogicUnitClip, RT_BASES(rt::PlayableAsset), RT_FIELD(container).With(DescriptionAttribute, "逻辑单元容器"),
         RT_FIELD(runOnEnter).With(DescriptionAttribute, "进入Clip时播放"),
         RT_FIELD(pauseOnExit).With(DescriptionAttribute, "离开Clip时暂停"),
         RT_FIELD(stopOnExit).With(DescriptionAttribute, "离开Clip时停止"),
         RT_FIELD(manualTick).With(DescriptionAttribute, "利用Timeline生命周期来运行该逻辑单元"));

class LogicUnitTrack : public rt::TimelineTrack {
  RT_OBJECT(LogicUnitTrack)
  // How authoring tools offer and paint the track.
  static constexpr const char* kMenuName = "指令系统/LogicUnitTrack";
  static constexpr float kColor[] = {0, 0.9301295f, 1};
};
RT_CLASS(LogicUnitTrack, RT_BASES(rt::TimelineTrack));

}  // namespace Quillfox::Lib
