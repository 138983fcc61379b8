#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"

namespace App::Main {
class EffectHolder;
}

// Visual effects. An instruction fails when its variable holds no effect player or holder.
namespace Quillfox::Lib::Effect {

// Tells authoring tools that a text field holds the key of a group of an effect player.
extern const rt::Tag EffectPlayerKeySelectorAttribute;

struct EffectPlayerProxy {
  // Returns the keys that authoring tools offer. There are none for a player without an asset, and for any other class.
  static std::optional<std::vector<std::string>> GetGroupNames(const rt::Ref<rt::Component>& effectPlayer);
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
