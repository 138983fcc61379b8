#pragma once
#include "engine/device/KeyCode.h"
#include "scripting/quilox/radio/LowLevelRadio.h"
#include "world/simworld/entity/ControllerConf.h"
#include "world/simworld/entity/EntitySignals.h"

// The listeners of an entity whose reactions wait for what the world's own dispatch does not bring. One of a class
// serves all triggers of the entity.
namespace Kestrum::Nimbo::SimWorld::EntityReactions {

class RadioTrigger;

class EntityRadioReceiverController : public EntityControllerBase {
  RT_OBJECT(EntityRadioReceiverController)
  explicit EntityRadioReceiverController(rt::Ref<SWEntity> entity) : EntityControllerBase(std::move(entity)) {}
  // ArgumentNullException for a trigger without a channel; those behind it hear nothing then.
  void OnSelfInitialized() override;

 protected:
  void OnDispose() override;

 private:
  // The receiver of one trigger.
  class RadioInfo : public rt::Object {
   public:
    RT_LOCAL_OBJECT(RadioInfo)
    RadioInfo(rt::Ref<RadioTrigger> trigger, rt::Ref<EntityReactionConf> reaction, rt::WeakRef<SWEntity> ent)
        : _trigger(std::move(trigger)), _reaction(std::move(reaction)), _ent(std::move(ent)) {}
    void Setup();
    void TearDown() { _receiver->TearDown(); }

   private:
    void OnDataReceived(std::string data);

    const rt::Ref<RadioTrigger> _trigger;
    const rt::Ref<EntityReactionConf> _reaction;
    const rt::WeakRef<SWEntity> _ent;
    const rt::Ref<Quillfox::LowLevelRadioReceiverOf<std::string>> _receiver =
        rt::New<Quillfox::LowLevelRadioReceiverOf<std::string>>();
  };
  std::vector<rt::Ref<RadioInfo>> _infoList;
};

class EntityDragHoverTriggerController : public EntityControllerBase {
  RT_OBJECT(EntityDragHoverTriggerController)
  explicit EntityDragHoverTriggerController(rt::Ref<SWEntity> entity) : EntityControllerBase(std::move(entity)) {}
  void OnSelfInitialized() override;

 protected:
  void OnDispose() override;

 private:
  void OnHoverStay();
};

// Only collects the reactions that wait for a key.
class DebugKeyDownTriggerController : public EntityControllerBase {
  RT_OBJECT(DebugKeyDownTriggerController)
  explicit DebugKeyDownTriggerController(rt::Ref<SWEntity> entity);
  const std::vector<rt::Ref<EntityReactionConf>>& GetReactions() const { return _reactions; }

 private:
  std::vector<rt::Ref<EntityReactionConf>> _reactions;
};

}  // namespace Kestrum::Nimbo::SimWorld::EntityReactions
