#include "scripting/quilox/lib/logics/LogicUnitTrack.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "scripting/quilox/core/Attributes.h"
#include "scripting/quilox/lib/logics/StackLogicUnit.h"

namespace Quillfox::Lib {

RT_CLASS(LogicUnitBehaviour, RT_BASES(rt::PlayableBehaviour), RT_FIELD(container), RT_FIELD(runOnEnter),
         RT_FIELD(pauseOnExit), RT_FIELD(stopOnExit), RT_FIELD(manualTick));
RT_CLASS(LogicUnitClip, RT_BASES(rt::PlayableAsset), RT_FIELD(container).With(DescriptionAttribute, "逻辑单元容器"),
         RT_FIELD(runOnEnter).With(DescriptionAttribute, "进入Clip时播放"),
         RT_FIELD(pauseOnExit).With(DescriptionAttribute, "离开Clip时暂停"),
         RT_FIELD(stopOnExit).With(DescriptionAttribute, "离开Clip时停止"),
         RT_FIELD(manualTick).With(DescriptionAttribute, "利用Timeline生命周期来运行该逻辑单元"));
RT_CLASS(LogicUnitTrack, RT_BASES(rt::TimelineTrack));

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

void LogicUnitBehaviour::OnBehaviourPlay(const rt::Ref<rt::Playable>&, const rt::FrameData&) {
  if (container && runOnEnter) container->Run();
}

void LogicUnitBehaviour::OnBehaviourPause(const rt::Ref<rt::Playable>&, const rt::FrameData&) {
  if (container && pauseOnExit) container->Pause();
  if (container && stopOnExit) container->Stop();
}

void LogicUnitBehaviour::ProcessFrame(const rt::Ref<rt::Playable>&, const rt::FrameData& frame,
                                      const rt::Ref<rt::EngineObject>&) {
  if (container && manualTick) container->Tick(frame.deltaTime);
}

rt::Ref<rt::Playable> LogicUnitClip::CreatePlayable(const rt::Ref<rt::PlayableGraph>& graph,
                                                    const rt::Ref<rt::SceneObject>&) {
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

double LogicUnitClip::GetDuration() const {
  rt::Ref<BaseLogicContainer> found = _baseLogicContainer.Lock();
  auto stack = found ? rt::Cast<StackLogicUnit>(found->GetLogicUnit()) : nullptr;
  return stack ? stack->GetPassDuration() : kDefaultDuration;
}

}  // namespace Quillfox::Lib
