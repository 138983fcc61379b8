/*
 * Binds a value source to a blackboard variable that is looked up anew at every use. Solve turns
 * refInfo into a blackboard and key, VariableOf fetches the variable there if its type fits, and
 * Require throws where there is none. Read and GetIsReadOnly count their nesting in the binding's
 * shared depth, so that circular bindings end. Changes travel the other way, from the signal bus
 * through Follow to the source.
 */
#include "scripting/quilox/value-sources/BlackboardSources.h"

#include "scripting/quilox/blackboard/VariablesConfig.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "scripting/quilox/variables/Definitions.h"
#include "scripting/quilox/variables/LogicUnitRef.h"

namespace Quillfox {
namespace {

// A key may hold one slash at most: "a/b" is looked up, "a/b/c" gives null. Types are compared by
// address, so a variable of another type is not converted but counts as absent.
rt::Ref<VariableReferenceBase> VariableOf(const BlackboardRefResult& place, const rt::Type& valueType) {
  if (!place.blackboard || std::ranges::count(place.key, '/') > 1) return nullptr;
  auto variable = place.blackboard->GetVariable(place.key);
  return variable && &variable->GetValueType() == &valueType ? variable : nullptr;
}

}  // namespace

// Counts the uses inside each other: variables that are bound to each other in a circle would never end.
class BlackboardBinding::Use {
 public:
  explicit Use(const BlackboardBinding& binding) : _depth(++binding._depth) {}
  ~Use() { --_depth; }
  // Sixteen nested uses of one binding pass and the seventeenth is endless. The destructor lowers
  // the count even when an exception leaves the scope.
  bool IsEndless() const { return _depth > 16; }

 private:
  int& _depth;
};

BlackboardRefResult BlackboardBinding::Solve() const {
  // The list is asked for at each step, because a solver may change it.
  for (size_t i = 0; i < VariablesConfig::GetBBRefSolvers().size(); ++i) {
    VariablesConfig::Solver solver = VariablesConfig::GetBBRefSolvers()[i];
    // The first solver that accepts refInfo decides, even if its result has no blackboard; later
    // ones are not asked.
    if (solver->CanSolve(refInfo)) return solver->Solve(refInfo);
  }
  return {};
}

BlackboardRefResult BlackboardBinding::Require(const rt::Type& valueType) const {
  BlackboardRefResult place = Solve();
  if (VariableOf(place, valueType)) return place;
  // This test must come first, because the message below calls GetName on the blackboard.
  if (!place.blackboard) throw VariableInvalidException(fmt::format("there is no blackboard for \"{}\"", refInfo.key));
  throw VariableInvalidException(fmt::format("the blackboard {} has no variable \"{}\" of the type {}",
                                             place.blackboard->GetName(), refInfo.key, valueType.GetName()));
}

rt::Ref<VariableReferenceBase> BlackboardBinding::FindVariable(const rt::Type& valueType) const {
  return VariableOf(Solve(), valueType);
}

// A circle counts as read-only, which also ends a write into it.
bool BlackboardBinding::GetIsReadOnly(const rt::Type& valueType) const {
  Use use(*this);
  auto variable = FindVariable(valueType);
  // IsEndless is asked before the variable, which cuts the recursion off. A missing variable
  // counts as writable here.
  return use.IsEndless() || (variable && variable->GetIsReadOnly());
}

rt::Box BlackboardBinding::Read(const rt::Type& valueType) const {
  Use use(*this);
  if (use.IsEndless()) throw VariableInvalidException(fmt::format("\"{}\" is bound to itself", refInfo.key));
  return VariableOf(Require(valueType), valueType)->GetRawValue();
}

bool BlackboardBinding::Write(const rt::Type& valueType, const rt::Box& value) const {
  BlackboardRefResult place = Require(valueType);
  return place.blackboard->TrySetAs(place.key, value, &valueType);
}

// It listens to all blackboards, because the one that is meant may come later or be replaced.
void BlackboardBinding::Follow(IReferenceType& source) {
  // Only the first call subscribes; otherwise one change would notify the source once per added
  // listener.
  if (std::exchange(_isFollowing, true)) return;
  auto onChange = [this, &source](const SignalTopicInfo& topic, const BlackboardVariableChangedSignal& signal) {
    // Spares a Solve for signals about other names. With byId or a Custom place the key in refInfo
    // is not compared, and the solved key decides below.
    if (!refInfo.byId && refInfo.place != BlackboardRefInfo::Place::Custom && refInfo.key != signal.VariableName)
      return;
    BlackboardRefResult place = Solve();
    if (!place.blackboard || place.key != signal.VariableName) return;
    std::string room;
    // Blackboards can have variables of the same name, so the id, in its topic form, must also
    // match the part that "+" stood for.
    if (SignalHelper::AsSegment(place.blackboard->GetId(), room) == topic.GetSegment(2)) source.NotifyValueChanged();
  };
  SignalBus::ProbeWeak<BlackboardVariableChangedSignal>("Quilox/Blackboard/+/VariableChanged", &source, onChange);
}

template <class T>
const rt::Type& BlackboardVariableRefType<T>::StaticType() {
  using Self = BlackboardVariableRefType;
  // Described as "refInfo", so content sets it directly on the source and never sees the private
  // binding.
  static constexpr rt::Member members[] = {RT_BASES(IReferenceTypeOf<T>), RT_FIELD(_binding.refInfo).As("refInfo")};
  return DescribeKind<Self>("Blackboard{}RefType", kKindName<T>, members);
}

#define DEFINE_FORM(Name, T)                   \
  template class BlackboardVariableRefType<T>; \
  QUILLFOX_REGISTER(BlackboardVariableRefType<T>)
#define DEFINE_KIND(Kind, T) QUILLFOX_FORMS(DEFINE_FORM, Kind, T)
QUILLFOX_KINDS(DEFINE_KIND)
DEFINE_FORM(LogicUnit, rt::Ref<IBasicLogicUnit>)
DEFINE_FORM(Blackboard, rt::Ref<Blackboard>)

}  // namespace Quillfox
