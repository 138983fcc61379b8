#pragma once
#include "engine/scene/Component.h"

namespace Quillfox::Lib::Effect {

// Tells authoring tools that a text field holds the key of a group of an effect player.
extern const rt::Tag EffectPlayerKeySelectorAttribute;

struct EffectPlayerProxy {
  // Returns the keys that authoring tools offer. There are none for a player without an asset, and for any other class.
  static std::optional<std::vector<std::string>> GetGroupNames(const rt::Ref<rt::Component>& effectPlayer);
};

}  // namespace Quillfox::Lib::Effect
