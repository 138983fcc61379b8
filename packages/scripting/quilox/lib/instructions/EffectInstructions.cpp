#include "scripting/quilox/lib/instructions/EffectInstructions.h"

#include "scene-tools/effects/EffectHolder.h"
#include "scene-tools/effects/EffectPlayer.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

// Visual effects. An instruction fails when its variable holds no effect player or holder.
namespace Quillfox::Lib {

namespace {

using App::Main::EffectHolder;

EvalResult Operate(rt::Ref<EffectHolder> holder, int operation) {
  // In the order of Effect::IN_EffectHolderOperation::Operation.
  constexpr void (EffectHolder::*kCalls[])() = {&EffectHolder::Play, &EffectHolder::Stop, &EffectHolder::Show,
                                                &EffectHolder::Hide};
  if (!holder || size_t(operation) >= std::size(kCalls)) return EvalResult::Failed;
  (holder.Get()->*kCalls[operation])();
  return EvalResult::Success;
}

}  // namespace

namespace Effect {

const rt::Tag EffectPlayerKeySelectorAttribute{"EffectPlayerKeySelectorAttribute"};

using Player = App::Main::Effects::EffectPlayer;

std::optional<std::vector<std::string>> EffectPlayerProxy::GetGroupNames(const rt::Ref<rt::Component>& effectPlayer) {
  auto player = rt::Cast<Player>(effectPlayer);
  if (!player || &player->GetType() != &Player::StaticType() || !player->GetAsset()) return std::nullopt;
  std::vector<std::string> names;
  for (const auto& group : player->GetAsset()->Groups) {
    if (group && !group->GetName().empty()) names.push_back(group->GetName());
  }
  return names;
}

// The base of the instructions that act on one group of a player. A key that names none is no failure.
class IN_EffectBase : public BasicInstruction {
  RT_OBJECT(IN_EffectBase)
  rt::Ref<ComponentRef> effectPlayer;
  rt::Ref<StringRef> effectKey = VRef::Basic::String("");

  EvalResult OnEvaluate(const TimeSession&) override {
    auto player = rt::Cast<Player>(Fields::ValidOr(effectPlayer));
    return player ? Execute(*player, Fields::TextOf(effectKey)) : EvalResult::Failed;
  }
  virtual EvalResult Execute(Player& player, const std::string& key) = 0;
};
RT_CLASS(IN_EffectBase, RT_BASES(BasicInstruction), RT_FIELD(effectPlayer),
         RT_FIELD(effectKey).With(EffectPlayerKeySelectorAttribute));

#define PLAYER_CALL(Call)                                                 \
  class IN_##Call##Effect : public IN_EffectBase {                        \
    RT_OBJECT(IN_##Call##Effect)                                          \
    EvalResult Execute(Player& player, const std::string& key) override { \
      player.Call(key);                                                   \
      return EvalResult::Success;                                         \
    }                                                                     \
  };                                                                      \
  RT_CLASS(IN_##Call##Effect, RT_BASES(IN_EffectBase));
PLAYER_CALL(Play)
PLAYER_CALL(Hide)
PLAYER_CALL(Destroy)

class IN_StopEffect : public IN_EffectBase {
  RT_OBJECT(IN_StopEffect)
  rt::Ref<BoolRef> withChildren = VRef::Basic::Bool(true);
  // With 1 the particles in flight finish, with 0 they are cleared.
  rt::Ref<IntRef> particleSystemStopBehavior = VRef::Basic::Int(1);

  EvalResult Execute(Player& player, const std::string& key) override {
    if (!Fields::IsBound(withChildren) || !Fields::IsBound(particleSystemStopBehavior)) return EvalResult::Failed;
    player.Stop(key, withChildren->GetValue(), rt::ParticleStopBehavior(particleSystemStopBehavior->GetValue()));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_StopEffect, RT_BASES(IN_EffectBase), RT_FIELD(withChildren), RT_FIELD(particleSystemStopBehavior));

// Operates the holder on a scene object, and stays with the one that it has found for as long as that lives.
class IN_EffectHolderOperation : public BasicInstruction {
  RT_OBJECT(IN_EffectHolderOperation)
  enum class Operation { Play, Stop, Show, Hide };
  RT_NESTED_ENUM(Operation, Play, Stop, Show, Hide)
  rt::Ref<SceneObjectRef> effectHolder;
  Operation operation = Operation::Play;

  void OnBegin() override {
    if (_holder.Lock()) return;
    if (rt::Ref<rt::SceneObject> object = Fields::ValidOr(effectHolder)) _holder = object->GetComponent<EffectHolder>();
  }
  EvalResult OnEvaluate(const TimeSession&) override { return Operate(_holder.Lock(), int(operation)); }

 private:
  rt::WeakRef<EffectHolder> _holder;
};
RT_CLASS(IN_EffectHolderOperation, RT_BASES(BasicInstruction), RT_FIELD(effectHolder), RT_FIELD(operation));

}  // namespace Effect

// Unlike its namesake in Effect, it takes the component itself, and the number of the operation from a variable.
class IN_EffectHolderOperation : public BasicInstruction {
  RT_OBJECT(IN_EffectHolderOperation)
  rt::Ref<ComponentRef> effectHolder;
  rt::Ref<IntRef> operation;

  EvalResult OnEvaluate(const TimeSession&) override {
    if (!Fields::IsBound(effectHolder) || !Fields::IsBound(operation)) return EvalResult::Failed;
    return Operate(rt::Cast<EffectHolder>(effectHolder->GetValue()), operation->GetValue());
  }
};
RT_CLASS(IN_EffectHolderOperation, RT_BASES(BasicInstruction), RT_FIELD(effectHolder), RT_FIELD(operation));

}  // namespace Quillfox::Lib
