#pragma once
#include "foundation/plainkit/Logger.h"
#include "scripting/quilox/signal-system/SignalTopic.h"
#include "world/simworld/Processors.h"

namespace Kestrum::Nimbo::SimWorld {

// Hears every event of every entity, and runs the entity's reactions whose triggers match it, before the emission ends.
class EntityEventProcessor : public Plainkit::Destroyable, public virtual IProcessor {
  RT_OBJECT(EntityEventProcessor)
  EntityEventProcessor();

 protected:
  void OnDispose() override;

 private:
  void OnEntityEvent(const Quillfox::SignalTopicInfo& topic, const rt::Box& payload);

  // Tells of each event at debug level; it has a level of its own, since there are many.
  rt::Ref<Plainkit::Logger> _logger;
};

// Brings messages to one entity's reactions, at once and not over the bus.
class EntityMessageProcessor : public SingletonProcessor<EntityMessageProcessor> {
  RT_OBJECT(EntityMessageProcessor)
  // ArgumentNullException for a missing or empty name.
  void SendMessage(rt::Ref<SWEntity> entity, RecordText name, RecordText arg);
};

}  // namespace Kestrum::Nimbo::SimWorld
