#pragma once
#include <deque>

#include "scripting/quilox/blackboard/BlackboardBase.h"
#include "scripting/quilox/signal-system/SignalTopic.h"

namespace Quillfox {

class BlackboardDomain;

// Emitted on "Quilox/Blackboard/<id>/VariableChanged".
struct BlackboardVariableChangedSignal {
  RT_RECORD(BlackboardVariableChangedSignal)
  static ZeroAllocTopicString BuildTopic(std::string_view blackboardId);
  std::string VariableName;  // the key as it was given: "name" or "scope/name"
};

// The variables one level below a blackboard, which announces their changes as "scope/name".
class BlackboardScope : public BlackboardBase {
  RT_OBJECT(BlackboardScope)
  BlackboardScope();
  BlackboardScope(std::string name, Blackboard* parent, const rt::Action<BlackboardScope&>& assemble = nullptr);
  rt::Ref<Blackboard> GetParent() const { return _parent.Lock(); }
  void SetParent(Blackboard* parent);
  void NotifyPropertyChange(std::string_view key) override;
  bool GetIsIdRandomized() const override { return false; }
  bool GetAllowDuplicateId() const override { return true; }

 private:
  rt::Ref<Error> DoCreateError(Error::Cause cause) override;
  rt::WeakRef<Blackboard> _parent;
};

// A named set of variables with one level of scopes. Its structure is authored or assembled, and fixed from then on;
// values may change at any time, and each change is announced by its event and on the signal bus, whoever makes it.
//
//   auto board = rt::New<Blackboard>("shop", [](Blackboard& made) {
//     made.Add("coins", VRef::Basic::Int(3));
//     made.AddScope("shelf", [](BlackboardScope& shelf) { shelf.Add("open", VRef::Basic::Bool(false)); });
//   });
//   board->Set("shelf/open", true);
class Blackboard : public BlackboardBase {
  RT_OBJECT(Blackboard)
  using AssembleAction = rt::Action<Blackboard&>;
  using ChangeEvent = Plainkit::SimpleEventOf<std::string>;

  Blackboard();
  explicit Blackboard(std::string name, const AssembleAction& assemble = nullptr);
  Blackboard(std::string name, const rt::Ref<BlackboardDomain>& domain, const AssembleAction& assemble = nullptr);

  // The first full pass draws the random id, unless a fixed one is authored, and enters BlackboardMaster.
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  // Leaves the registry and lets the next full pass run as the first did.
  void ResetInitialized();
  bool GetIsIdRandomized() const override { return _useRandomId; }
  bool GetAllowDuplicateId() const override { return _allowDuplicateId; }
  void DisallowDuplicateId() { _allowDuplicateId = false; }
  rt::Ref<rt::EngineObject> GetRootObject() const { return _engineObject.Lock(); }
  rt::Ref<BlackboardDomain> GetDomain() const { return _domain.Lock(); }
  void SetDomain(const rt::Ref<BlackboardDomain>& domain) { _domain = domain; }

  const rt::Ref<ChangeEvent>& GetVariableChanged() const { return _variableChanged; }
  void NotifyPropertyChange(std::string_view key) override;

  std::string Add(std::string_view key, rt::Ref<VariableReferenceBase> varRef) override;
  void Remove(std::string_view key, bool byId = false) override;
  void Share(std::string_view key, rt::Ref<VariableReferenceBase> varRef) override;
  using IBlackboard::GetVariable;
  rt::Ref<VariableReferenceBase> GetVariable(std::string_view key, bool byId = false) const override;
  bool TrySetAs(std::string_view key, const rt::Box& value, const rt::Type* valueType) override;
  std::vector<VariableInfo> GetAllVariableInfos() const override;
  // Returns none for "scope id/variable id" with an unknown scope.
  Text GetNameById(std::string_view id) const override;

  // Returns the new scope's id. At run time its variables can only be added by the action.
  std::string AddScope(std::string_view scopeName, const rt::Action<BlackboardScope&>& assemble = nullptr);
  void CheckAddScope(std::string_view scopeName) const;
  void RemoveScope(std::string_view scopeName);
  rt::Ref<BlackboardScope> GetOrAddScope(std::string_view scopeName);
  rt::Ref<BlackboardScope> GetScope(std::string_view key, bool byId = false) const;
  rt::Ref<BlackboardScope> GetScopeById(std::string_view id) const { return GetScope(id, true); }
  Text GetScopeNameById(std::string_view id) const;

  // These are for authoring tools.
  void SetVariableVisible(std::string_view key, bool visible) override;
  void ValidateVariablesIdAndNames() override;
  bool GetIsPrivate() const { return _isPrivate; }
  void SetIsPrivate(bool isPrivate) { _isPrivate = isPrivate; }
  bool forceSerializeDomainName = false;

 private:
  struct ScopeKey;
  void Announce(const std::string& key);
  rt::Ref<BlackboardScope> RequireScope(const ScopeKey& key, bool byId, const char* word = "scope") const;
  rt::Ref<Error> DoCreateError(Error::Cause cause) override;
  void OnDispose() override;
  void AfterLoad() override;

  rt::Ref<ChangeEvent> _variableChanged = rt::New<ChangeEvent>();
  std::deque<std::string> _changedKeys;  // the one that the event is telling, and those that it will
  std::map<std::string, rt::Box, std::less<>> _toldValues;  // of each key since the first of them
  bool _isPrivate = false;
  bool _useRandomId = true;
  bool _allowDuplicateId = true;
  std::vector<rt::Ref<BlackboardScope>> _scopes;
  rt::WeakRef<rt::EngineObject> _engineObject;
  rt::WeakRef<BlackboardDomain> _domain;
};

// Something that carries a blackboard.
class IBlackboardContainer : public virtual IErrorCollectorOwner {
  RT_INTERFACE(IBlackboardContainer)
  virtual rt::Ref<Blackboard> GetBlackboard() const = 0;
};

namespace IBlackboardContainerExtensions {
// Returns "name (id)" of its blackboard, its class name when it has none, and "NULL" for no container.
std::string GetIdString(const rt::Ref<IBlackboardContainer>& container);
}  // namespace IBlackboardContainerExtensions

// An empty blackboard that is never initialised: what a domain has where nothing was loaded.
class TempBlackboard : public rt::Object, public virtual IBlackboardContainer {
  RT_OBJECT(TempBlackboard)
  TempBlackboard();
  rt::Ref<Blackboard> GetBlackboard() const override { return _val; }
  rt::Ref<IErrorCollector> GetErrorCollector() const override;

 private:
  const rt::Ref<Blackboard> _val;
};

}  // namespace Quillfox
