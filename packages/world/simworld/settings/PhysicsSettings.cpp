/*
 * Puts the section's gravity in force, and turns layer numbers into the masks and priorities for
 * rays. Setup and Teardown form a pair, as Teardown gives back the gravity that Setup found. The
 * lists of layers count only with `useComplexInteractiveLayers`.
 */
#include "world/simworld/settings/PhysicsSettings.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/physics/Physics.h"
#include "saving/stowbin-hybrid/Marks.h"

namespace Kestrum::Nimbo::SimWorld::Settings {

RT_CLASS(PhysicsSettings, RT_BASES(ISettingsSection, IRequireSetup), STOWBIN_RECORD, STOWBIN_TAG(ISettingsSection, 0),
         STOWBIN_FIELD(0, gravity), STOWBIN_FIELD(1, commonDropDistance), STOWBIN_FIELD(2, startLayerInteractable),
         STOWBIN_FIELD(3, layerIgnoreRaycast), STOWBIN_FIELD(4, depthOfSetLayer), STOWBIN_FIELD(5, limitVelocity),
         STOWBIN_FIELD(6, maxVelocity), STOWBIN_FIELD(7, popVelocity), STOWBIN_FIELD(8, fallDetectionDistance),
         STOWBIN_FIELD(9, fallDetectTimeSpan), STOWBIN_FIELD(10, landTolerantAngles),
         STOWBIN_FIELD(11, rigidbodyForceSleepTime), STOWBIN_FIELD(12, maxRaycastDistance),
         STOWBIN_FIELD(13, useComplexInteractiveLayers), STOWBIN_FIELD(14, priorityLowLayers),
         STOWBIN_FIELD(15, priorityNormalLayers), STOWBIN_FIELD(16, priorityHighLayers),
         STOWBIN_FIELD(17, additionalIgnoreLayers));

namespace {

// Any number gives a bit: 33 gives bit 1, and -1 gives bit 31, since it is made unsigned first.
int BitOf(int layer) { return int(1u << (uint32_t(layer) % PhysicsSettings::LAYER_COUNT)); }

bool Has(const PhysicsSettings::Layers& layers, int layer) { return layers && std::ranges::count(*layers, layer) > 0; }

}  // namespace

void PhysicsSettings::Setup() {
  // Has to be read before the next line replaces it.
  _lastGravity = rt::Physics::GetGravity();
  rt::Physics::SetGravity(gravity);
}

void PhysicsSettings::Teardown() { rt::Physics::SetGravity(_lastGravity); }

// A missing or empty list leaves the mask as it is, and a layer named twice counts once.
int PhysicsSettings::BuildMask(const Layers& layers, int mask) {
  if (layers) std::ranges::for_each(*layers, [&](int layer) { mask |= BitOf(layer); });
  return mask;
}

int PhysicsSettings::GetLayerMask() const {
  int hidden = BitOf(layerIgnoreRaycast);
  // With layer 2 hidden, `hidden` is 4, and the result has all bits but that one.
  return ~(useComplexInteractiveLayers ? BuildMask(additionalIgnoreLayers, hidden) : hidden);
}

int PhysicsSettings::GetInteractableLayerMask() const {
  int mask = 0;
  // From 10 on these are the bits 10, 11 and 12, together 7168. They stay in the mask when the
  // lists add theirs.
  for (int i = 0; i < 3; ++i) mask |= BitOf(startLayerInteractable + i);
  if (!useComplexInteractiveLayers) return mask;
  for (const Layers* layers : {&priorityHighLayers, &priorityNormalLayers, &priorityLowLayers})
    mask = BuildMask(*layers, mask);
  return mask;
}

EntityRaycastPriority PhysicsSettings::GetLayerPriority(int layer) const {
  if (useComplexInteractiveLayers) {
    // The highest comes first, so a layer in several lists gets the highest of their priorities.
    if (Has(priorityHighLayers, layer)) return EntityRaycastPriority::High;
    if (Has(priorityNormalLayers, layer)) return EntityRaycastPriority::Normal;
    if (Has(priorityLowLayers, layer)) return EntityRaycastPriority::Low;
  }
  // Taken in 64 bits, so that the difference cannot overflow. With a start of 10, layer 12 gives 2
  // and layer 9 gives -1, which ends as Low.
  int64_t priority = int64_t{layer} - startLayerInteractable;
  return priority >= 0 && priority <= 2 ? EntityRaycastPriority(priority) : EntityRaycastPriority::Low;
}

}  // namespace Kestrum::Nimbo::SimWorld::Settings
