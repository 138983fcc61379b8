#include "scripting/quilox/lib/instructions/EffectInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(Effect::IN_EffectBase, RT_BASES(BasicInstruction), RT_FIELD(effectPlayer),
         RT_FIELD(effectKey).With(Effect::EffectPlayerKeySelectorAttribute));
RT_CLASS(Effect::IN_PlayEffect, RT_BASES(IN_EffectBase));
RT_CLASS(Effect::IN_HideEffect, RT_BASES(IN_EffectBase));
RT_CLASS(Effect::IN_DestroyEffect, RT_BASES(IN_EffectBase));
RT_CLASS(Effect::IN_StopEffect, RT_BASES(IN_EffectBase), RT_FIELD(withChildren), RT_FIELD(particleSystemStopBehavior));
RT_CLASS(Effect::IN_EffectHolderOperation, RT_BASES(BasicInstruction), RT_FIELD(effectHolder), RT_FIELD(operation));

RT_CLASS(IN_EffectHolderOperation, RT_BASES(BasicInstruction), RT_FIELD(effectHolder), RT_FIELD(operation));

namespace {

using App::Main::EffectHolder;
using App::Main::Effects::EffectPlayer;
using Fields::IsBound;
using Operation = IN_EffectHolderOperation::Operation;

EvalResult Operate(rt::Ref<EffectHolder> holder, Operation operation) {
  if (!holder) return EvalResult::Failed;
  switch (operation) {
    case Operation::Play:
      holder->Play();
      break;
    case Operation::Stop:
      holder->Stop();
      break;
    case Operation::Show:
      holder->Show();
      break;
    case Operation::Hide:
      holder->Hide();
      break;
    default:
      return EvalResult::Failed;
  }
  return EvalResult::Success;
}

}  // namespace

EvalResult IN_EffectHolderOperation::OnEvaluate(const TimeSession&) {
  if (!IsBound(effectHolder) || !IsBound(operation)) return EvalResult::Failed;
  return Operate(rt::Cast<EffectHolder>(effectHolder->GetValue()), Operation(operation->GetValue()));
}

namespace Effect {

const rt::Tag EffectPlayerKeySelectorAttribute{"EffectPlayerKeySelectorAttribute"};

std::optional<std::vector<std::string>> EffectPlayerProxy::GetGroupNames(const rt::Ref<rt::Component>& effectPlayer) {
  auto player = rt::Cast<EffectPlayer>(effectPlayer);
  if (!player || &player->GetType() != &EffectPlayer::StaticType() || !player->GetAsset()) return std::nullopt;
  std::vector<std::string> names;
  for (const auto& group : player->GetAsset()->Groups) {
    if (group && !group->GetName().empty()) names.push_back(group->GetName());
  }
  return names;
}

EvalResult IN_EffectBase::OnEvaluate(const TimeSession&) {
  auto player = rt::Cast<Player>(Fields::ValidOr(effectPlayer));
  return player ? Execute(*player, Fields::TextOf(effectKey)) : EvalResult::Failed;
}

EvalResult IN_PlayEffect::Execute(Player& player, const std::string& key) {
  player.Play(key);
  return EvalResult::Success;
}

EvalResult IN_HideEffect::Execute(Player& player, const std::string& key) {
  player.Hide(key);
  return EvalResult::Success;
}

EvalResult IN_DestroyEffect::Execute(Player& player, const std::string& key) {
  player.Destroy(key);
  return EvalResult::Success;
}

EvalResult IN_StopEffect::Execute(Player& player, const std::string& key) {
  if (!IsBound(withChildren) || !IsBound(particleSystemStopBehavior)) return EvalResult::Failed;
  player.Stop(key, withChildren->GetValue(), rt::ParticleStopBehavior(particleSystemStopBehavior->GetValue()));
  return EvalResult::Success;
}

void IN_EffectHolderOperation::OnBegin() {
  if (_holder.Lock()) return;
  if (rt::Ref<rt::SceneObject> object = Fields::ValidOr(effectHolder)) _holder = object->GetComponent<EffectHolder>();
}

EvalResult IN_EffectHolderOperation::OnEvaluate(const TimeSession&) { return Operate(_holder.Lock(), operation); }

}  // namespace Effect
}  // namespace Quillfox::Lib
