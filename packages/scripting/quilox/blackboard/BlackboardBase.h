#pragma once
#include "scripting/quilox/variables/VariableRef.h"

namespace Quillfox {

// Variables by name. On a Blackboard a key may be "scope/name".
class IBlackboard : public virtual Plainkit::IDestroyable,
                    public virtual IIdObject,
                    public virtual IPossibleErrorSource,
                    public virtual IRequireInitialize {
  RT_INTERFACE(IBlackboard)
  // Add and Remove work only in the editor and while the object is being assembled. Add returns the variable's id.
  virtual std::string Add(std::string_view key, rt::Ref<VariableReferenceBase> varRef) = 0;
  virtual void Remove(std::string_view key, bool byId = false) = 0;
  // Looks at the object's own variables only, not into scopes.
  virtual bool Has(std::string_view key) const = 0;

  // The getters give none, or the default value, for an unknown key. A variable of another type is an
  // InvalidCastException.
  virtual rt::Ref<VariableReferenceBase> GetVariable(std::string_view key, bool byId = false) const = 0;
  template <class T>
  rt::Ref<T> GetVariable(std::string_view key, bool byId = false) const {
    return rt::Box(GetVariable(key, byId)).Get<rt::Ref<T>>();
  }
  rt::Box Get(std::string_view key) const;
  template <class T>
  T Get(std::string_view key) const {
    auto variable = GetVariable<VariableReferenceBaseOf<T>>(key);
    return variable ? variable->GetValue() : T();
  }
  // Throws for an unknown key.
  bool GetIsReadOnly(std::string_view key, bool byId = false) const;

  // Return whether the value counts as changed. Without a type argument a number, vector or the like always does, with
  // one only when it differs. An unknown key is logged, a box of another type goes to the error records, and a
  // read-only variable is a NotSupportedException.
  bool TrySet(std::string_view key, const rt::Box& value) { return TrySetAs(key, value, nullptr); }
  template <class T>
  bool TrySet(std::string_view key, std::type_identity_t<T> value) {
    return TrySetAs(key, std::move(value), &ValueTypeOf<T>());
  }
  void Set(std::string_view key, const rt::Box& value) { TrySet(key, value); }
  template <class T>
  void Set(std::string_view key, std::type_identity_t<T> value) {
    TrySet(key, std::move(value));
  }
  // Is either form of TrySet: the typed one when a value type is given.
  virtual bool TrySetAs(std::string_view key, const rt::Box& value, const rt::Type* valueType) = 0;
};

// Whether a variable's changes are to be broadcast, and under what name. Kept for authoring tools.
struct BroadcastSettings {
  bool enable = false;
  Text customName;
};
struct VariableExtraSettings {
  BroadcastSettings broadcastSettings;
};

// What a blackboard and its scopes share: a name, an id and a list of variables, each with a name and an id.
class BlackboardBase : public PossibleErrorSource<class BlackboardError>,
                       public virtual IBlackboard,
                       public rt::ISaveCallbacks {
  RT_OBJECT(BlackboardBase)
  struct NamedVariable {
    RT_RECORD(NamedVariable)
    std::string id, name, desc;
    rt::Ref<VariableReferenceBase> variable;
    rt::Ref<rt::Object> follower;  // listens to the variable's source
  };
  struct VariableInfo {
    std::string id, name;
    bool operator==(const VariableInfo&) const = default;
  };

  const std::string& GetId() const final { return _id; }
  const std::string& GetName() const final { return _name; }
  bool GetAssembling() const { return _assembling; }
  // Announces a change of that variable. Its own changes call it, whoever makes them.
  virtual void NotifyPropertyChange(std::string_view key) = 0;
  std::vector<std::string> GetAllVariableNames() const;
  virtual std::vector<VariableInfo> GetAllVariableInfos() const;
  // Returns the id itself when no variable has it.
  virtual Text GetNameById(std::string_view id) const;

  // Only the first full pass runs; passes over the essentials run every time.
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;

  std::string Add(std::string_view key, rt::Ref<VariableReferenceBase> varRef) override;
  void Remove(std::string_view key, bool byId = false) override;
  // Enters a variable that belongs to another blackboard, also at run time. It takes the place and the id of any
  // variable of that name. That is not announced, but the variable's changes are from then on.
  virtual void Share(std::string_view key, rt::Ref<VariableReferenceBase> varRef);
  void RemoveById(std::string_view id) { Remove(id, true); }
  bool Has(std::string_view key) const final { return GetVarIndex(key, false) >= 0; }
  bool HasId(std::string_view id) const { return GetVarIndex(id, true) >= 0; }
  using IBlackboard::GetVariable;
  rt::Ref<VariableReferenceBase> GetVariable(std::string_view key, bool byId = false) const override;
  template <class T = VariableReferenceBase>
  rt::Ref<T> GetVariableById(std::string_view id) const {
    return GetVariable<T>(id, true);
  }
  bool GetIsReadOnlyById(std::string_view id) const { return GetIsReadOnly(id, true); }
  bool TrySetAs(std::string_view key, const rt::Box& value, const rt::Type* valueType) override;

  // These are for authoring tools; the running app makes no use of them.
  virtual void SetVariableVisible(std::string_view key, bool visible) {}
  virtual void ValidateVariablesIdAndNames() {}
  virtual void OnValidate() {}
  const InitializeContext& GetCurrentContext() const { return _currentContext; }
  void SetCurrentContext(InitializeContext ctx) { _currentContext = std::move(ctx); }
  std::map<std::string, VariableExtraSettings>& GetExtraSettings() { return _extraSettings; }

 protected:
  explicit BlackboardBase(std::string name);
  // Runs the action, if there is one, while the structure may be changed.
  template <class Self>
  void Assemble(Self& self, const rt::Action<Self&>& action) {
    struct End {
      bool& assembling;
      ~End() { assembling = false; }
    } end{_assembling = true};
    if (action) action(self);
  }
  void CheckEditable(const char* operation) const;
  void OnDispose() override;
  void BeforeSave() override {}
  void AfterLoad() override;

  std::string _id;
  bool _initialized = false;  // by a full pass

 private:
  class Follower;
  void Follow(NamedVariable& entry);
  int GetVarIndex(std::string_view key, bool byId) const;

  std::string _name;
  std::vector<NamedVariable> _variables;
  bool _assembling = false;
  bool _isInitializing = false;
  std::map<std::string, VariableExtraSettings> _extraSettings;
  InitializeContext _currentContext;
};

// Adds the lines "BB: name (id)" and "ROOT: ..." to an error's text.
class BlackboardError : public Error {
  RT_OBJECT(BlackboardError)
  BlackboardError(Cause cause, const rt::Ref<Blackboard>& blackboard);
  rt::Ref<Blackboard> GetBlackboard() const { return _blackboard.Lock(); }

 private:
  rt::WeakRef<Blackboard> _blackboard;
};

}  // namespace Quillfox
