#pragma once
#include "scene-tools/effects/EffectHolder.h"
#include "scene-tools/effects/EffectPlayer.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"

// Visual effects. An instruction fails when its variable holds no effect player or holder.
namespace Quillfox::Lib::Effect {

// Tells authoring tools that a text field holds the key of a group of an effect player.
extern const rt::Tag EffectPlayerKeySelectorAttribute;

struct EffectPlayerProxy {
  // Returns the keys that authoring tools offer. There are none for a player without an asset, and for any other class.
  static std::optional<std::vector<std::string>> GetGroupNames(const rt::Ref<rt::Component>& effectPlayer);
};

// The base of the instructions that act on one group of a player. A key that names none is no failure.
class IN_EffectBase : public BasicInstruction {
  RT_OBJECT(IN_EffectBase)
  rt::Ref<ComponentRef> effectPlayer;
  rt::Ref<StringRef> effectKey = VRef::Basic::String("");

 protected:
  using Player = App::Main::Effects::EffectPlayer;
  EvalResult OnEvaluate(const TimeSession&) override;
  virtual EvalResult Execute(Player& player, const std::string& key) = 0;
};

class IN_PlayEffect : public IN_EffectBase {
  RT_OBJECT(IN_PlayEffect)
 protected:
  EvalResult Execute(Player& player, const std::string& key) override;
};

class IN_HideEffect : public IN_EffectBase {
  RT_OBJECT(IN_HideEffect)
 protected:
  EvalResult Execute(Player& player, const std::string& key) override;
};

class IN_DestroyEffect : public IN_EffectBase {
  RT_OBJECT(IN_DestroyEffect)
 protected:
  EvalResult Execute(Player& player, const std::string& key) override;
};

class IN_StopEffect : public IN_EffectBase {
  RT_OBJECT(IN_StopEffect)
  rt::Ref<BoolRef> withChildren = VRef::Basic::Bool(true);
  // With 1 the particles in flight finish, with 0 they are cleared.
  rt::Ref<IntRef> particleSystemStopBehavior = VRef::Basic::Int(1);

 protected:
  EvalResult Execute(Player& player, const std::string& key) override;
};

// Operates the holder on a scene object, and stays with the one that it has found for as long as that lives.
class IN_EffectHolderOperation : public BasicInstruction {
  RT_OBJECT(IN_EffectHolderOperation)
  enum class Operation { Play, Stop, Show, Hide };
  RT_NESTED_ENUM(Operation, Play, Stop, Show, Hide)
  rt::Ref<SceneObjectRef> effectHolder;
  Operation operation = Operation::Play;

 protected:
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  rt::WeakRef<App::Main::EffectHolder> _holder;
};

}  // namespace Quillfox::Lib::Effect

namespace Quillfox::Lib {

// Unlike its namesake in Effect, it takes the component itself, and the number of the operation from a variable.
class IN_EffectHolderOperation : public BasicInstruction {
  RT_OBJECT(IN_EffectHolderOperation)
  using Operation = Effect::IN_EffectHolderOperation::Operation;
  rt::Ref<ComponentRef> effectHolder;
  rt::Ref<IntRef> operation;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
