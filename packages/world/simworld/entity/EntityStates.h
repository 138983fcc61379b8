#pragma once
#include "world/simworld/KnownNames.h"
#include "world/simworld/entity/EntityControllerBase.h"

namespace Kestrum::Nimbo::SimWorld {

// The names of the states that entities can be in.
class EntityStates : public KnownNames<EntityStates> {
 public:
  static constexpr const char* Settle = "Settle";
  static constexpr const char* Parented = "Parented";
  static constexpr const char* Drag = "Drag";
  static constexpr const char* Drop = "Drop";
  static constexpr const char* Fall = "Fall";
  static constexpr const char* Disabled = "Disabled";

  static std::vector<std::string> GetDefaults() { return {Settle, Parented, Drag, Drop, Fall, Disabled}; }

  static const std::vector<std::string>& GetAvailableStates() { return GetAvailableNames(); }
  static void AddCustomState(const std::string& name) { AddCustomName(name); }
  static void AddCustomStates(std::span<const std::string> names) { AddCustomNames(names); }
  // Returns the value if it is a state, or the state at the position that it names, else the default.
  static std::string FixErrorState(const std::string& stateValue, const std::string& defaultValue);
};

// Keeps the entity's state in its data, and announces each change as the event "StateTransition".
class EntityStateController : public EntityControllerBase {
  RT_OBJECT(EntityStateController)
  explicit EntityStateController(const rt::Ref<SWEntity>& entity);

  // Does nothing for the state that it is in. NotSupportedException for a name that is no state.
  void GotoState(const std::string& state);
  // Goes to the stored state. Who was dragged when the world ended settles; who has none goes to the configured one.
  void InitializeByData(const rt::Ref<EntityData>& data);

 protected:
  void OnDispose() override;

 private:
  rt::Ref<EntityData> _entData;
  RecordText _lastState;
};

namespace EntityStateExtensions {
// Leaves an entity without a state controller alone. ArgumentNullException for a missing or destroyed one.
void GotoState(const rt::Ref<SWEntity>& ent, const std::string& state);
}  // namespace EntityStateExtensions

// On a type or field, for authoring tools: the states that a class adds, and a field that names a state.
extern const rt::Tag DefineCustomEntityStatesAttribute;
extern const rt::Tag EntityStateAttribute;

}  // namespace Kestrum::Nimbo::SimWorld
