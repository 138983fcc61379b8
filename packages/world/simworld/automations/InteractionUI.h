#pragma once
#include <map>

#include "engine/scene/Behaviour.h"
#include "scripting/quilox/core/TimeSession.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

class PossibleInteraction;

// Shows a button for each interaction that the bound entity offers the main interactor at the moment. What a button
// looks like is authored: the first of `_configs` that fits the interaction gives the template. The buttons lie below
// this component's object.
class InteractionUI : public rt::Behaviour {
  RT_OBJECT(InteractionUI)
  struct Config {
    RT_RECORD(Config)
    bool matchName = false;  // the interaction has this name
    std::string targetName;
    bool matchMetadata = false;  // one of its metadata has this key
    std::string targetMetadata;
    std::string selfName;  // the name of the button's object
    rt::Ref<rt::SceneObject> button;

    bool Fits(const PossibleInteraction& interaction) const;
  };

  // Takes the buttons of the entity bound before away. None unbinds.
  void SetEntity(rt::Ref<SWEntity> entity);

 protected:
  void OnStarted() override;
  void OnDestroyed() override { SetEntity(nullptr); }

 private:
  void OnTick(::Quillfox::TimeSession time);
  void OnEntityEnded() { SetEntity(nullptr); }
  void AddButton(const PossibleInteraction& interaction);
  void OnClick(const std::string& interaction);

  std::vector<Config> _configs;
  rt::WeakRef<SWEntity> _ent;
  std::map<std::string, rt::Ref<rt::SceneObject>> _buttons;  // by the interaction's name
};

}  // namespace Kestrum::Nimbo::SimWorld
