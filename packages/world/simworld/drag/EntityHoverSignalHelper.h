#pragma once
#include "world/simworld/entity/EntitySignals.h"

namespace Kestrum::Nimbo::SimWorld {

// The topics of the events that tell of a dragged entity over another one. Three concern the dragged entity and have
// the one below it as their argument; three concern that one and have the dragged one. The first id given is that of
// the entity concerned. What is not given matches all:
//
//   SignalBus::Probe(EntityHoverSignalHelper::BuildHoverStayTopic(spoonId), this, ...);
class EntityHoverSignalHelper {
 public:
  using Topic = Quillfox::ZeroAllocTopicString;

  static Topic BuildHoverOverTopic(uint32_t hoverer, uint32_t hoveree) { return Build(kOver, hoverer, hoveree); }
  static Topic BuildHoverOverTopic() { return Build(kOver); }
  static Topic BuildHoverStayTopic(uint32_t hoverer, uint32_t hoveree) { return Build(kStay, hoverer, hoveree); }
  static Topic BuildHoverStayTopic(uint32_t hoverer) { return Build(kStay, hoverer); }
  static Topic BuildHoverStayTopic() { return Build(kStay); }
  static Topic BuildHoverEndTopic(uint32_t hoverer, uint32_t hoveree) { return Build(kEnd, hoverer, hoveree); }
  static Topic BuildHoverEndTopic(uint32_t hoverer) { return Build(kEnd, hoverer); }
  static Topic BuildHoverEndTopic() { return Build(kEnd); }

  static Topic BuildBeingHoverOveredTopic(uint32_t hoveree, uint32_t hoverer) {
    return Build(kOvered, hoveree, hoverer);
  }
  static Topic BuildBeingHoverOveredTopic() { return Build(kOvered); }
  static Topic BuildBeingHoverStayedTopic(uint32_t hoveree, uint32_t hoverer) {
    return Build(kStayed, hoveree, hoverer);
  }
  static Topic BuildBeingHoverStayedTopic() { return Build(kStayed); }
  static Topic BuildBeingHoverEndedTopic(uint32_t hoveree, uint32_t hoverer) { return Build(kEnded, hoveree, hoverer); }
  static Topic BuildBeingHoverEndedTopic() { return Build(kEnded); }

 private:
  static constexpr std::string_view kOver = "OnHoverOver", kStay = "OnHoverStay", kEnd = "OnHoverEnd",
                                    kOvered = "OnBeingHoverOvered", kStayed = "OnBeingHoverStayed",
                                    kEnded = "OnBeingHoverEnded";
  static Topic Build(std::string_view eventName, const EntityIdText& id = "", const EntityIdText& other = "") {
    return EntitySignalHelper::BuildTopicWithArg(id, eventName, other);
  }
};

}  // namespace Kestrum::Nimbo::SimWorld
