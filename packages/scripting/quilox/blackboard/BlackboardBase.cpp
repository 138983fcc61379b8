#include "scripting/quilox/blackboard/BlackboardBase.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/Util.h"

namespace Quillfox {

RT_CLASS(IBlackboard, RT_BASES(Plainkit::IDestroyable, IIdObject, IPossibleErrorSource, IRequireInitialize));
RT_CLASS(BlackboardBase::NamedVariable, RT_FIELD(id), RT_FIELD(name), RT_FIELD(desc),
         RT_FIELD(variable).With(rt::ByReference));
RT_CLASS(BlackboardBase, RT_BASES(PossibleErrorSource<BlackboardError>, IBlackboard, rt::ISaveCallbacks),
         RT_MARK(rt::Serializable), RT_FIELD(_id), RT_FIELD(_name), RT_FIELD(_variables));

namespace {

// True for objects, texts and none. Numbers, vectors and the like are copied into each box, so no two are the same one.
bool HasIdentity(const rt::Type* type) {
  return !type || type->GetKind() == rt::Kind::Object || type->GetKind() == rt::Kind::String;
}

bool IsUnusable(const BlackboardBase::NamedVariable& entry) { return rt::IsBlank(entry.name) || !entry.variable; }

}  // namespace

class BlackboardBase::Follower : public rt::Object {
  RT_LOCAL_OBJECT(Follower, rt::Object)
  Follower(BlackboardBase& board, std::string key) : _board(&board), _key(std::move(key)) {}
  void OnValueChanged() {
    if (rt::Ref<BlackboardBase> board = _board.Lock()) board->NotifyPropertyChange(_key);
  }

 private:
  const rt::WeakRef<BlackboardBase> _board;
  const std::string _key;
};

void BlackboardBase::Follow(NamedVariable& entry) {
  auto follower = rt::New<Follower>(*this, entry.name);
  entry.variable->AddSourceListener({rt::WeakRef(follower), &Follower::OnValueChanged});
  entry.follower = follower;
}

rt::Box IBlackboard::Get(std::string_view key) const {
  auto variable = GetVariable(key);
  return variable ? variable->GetRawValue() : rt::Box();
}

bool IBlackboard::GetIsReadOnly(std::string_view key, bool byId) const {
  auto variable = GetVariable(key, byId);
  if (!variable) throw rt::KeyNotFoundException();
  return variable->GetIsReadOnly();
}

BlackboardBase::BlackboardBase(std::string name) : _id(Util::GenerateId()), _name(std::move(name)) {
  if (_name.empty()) throw rt::ArgumentNullException("name");
  if (!Util::ValidateName(_name)) throw rt::InvalidOperationException("namecontains ivnalid charater! name: " + _name);
}

std::vector<std::string> BlackboardBase::GetAllVariableNames() const {
  std::vector<std::string> names;
  for (VariableInfo& info : GetAllVariableInfos()) names.push_back(std::move(info.name));
  return names;
}

std::vector<BlackboardBase::VariableInfo> BlackboardBase::GetAllVariableInfos() const {
  std::vector<VariableInfo> infos;
  for (const NamedVariable& entry : _variables) infos.push_back({entry.id, entry.name});
  return infos;
}

int BlackboardBase::GetVarIndex(std::string_view key, bool byId) const {
  auto found = std::ranges::find(_variables, key, byId ? &NamedVariable::id : &NamedVariable::name);
  return found == _variables.end() ? -1 : int(found - _variables.begin());
}

Text BlackboardBase::GetNameById(std::string_view id) const {
  int index = GetVarIndex(id, true);
  return index < 0 ? std::string(id) : _variables[index].name;
}

rt::Ref<VariableReferenceBase> BlackboardBase::GetVariable(std::string_view key, bool byId) const {
  int index = GetVarIndex(key, byId);
  return index < 0 ? nullptr : _variables[index].variable;
}

void BlackboardBase::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  if ((_initialized && !onlyEssentials) || _isInitializing) return;
  struct Pass {
    rt::Ref<BlackboardBase> self;
    ~Pass() { self->_isInitializing = false; }
  } pass{this};
  _isInitializing = true;
  _initialized |= !onlyEssentials;
  if (ctx.IsValid()) SetErrorCollector(ctx.ErrorCollector, true);
  ValidateVariablesIdAndNames();
  for (size_t i = 0; i < _variables.size(); ++i) {
    NamedVariable& entry = _variables[i];
    if (IsUnusable(entry)) continue;
    if (entry.id.empty()) entry.id = Util::GenerateId();
    entry.variable->Initialize({ctx.EngineObject, GetErrorCollector(), entry.name}, onlyEssentials);
  }
}

void BlackboardBase::CheckEditable(const char* operation) const {
  if (!_assembling && !rt::Application::Get().isEditor)
    throw rt::NotSupportedException(fmt::format("{} is only available in edit mode!", operation));
}

std::string BlackboardBase::Add(std::string_view key, rt::Ref<VariableReferenceBase> varRef) {
  CheckEditable("Add");
  if (key.empty()) throw rt::ArgumentNullException("key");
  if (!varRef) throw rt::ArgumentNullException("varRef");
  if (Has(key)) throw rt::ArgumentException(fmt::format("Key: {} already exsists.", key));
  _variables.push_back({.id = Util::GenerateId(), .name = std::string(key), .variable = std::move(varRef)});
  Follow(_variables.back());
  return _variables.back().id;
}

void BlackboardBase::Share(std::string_view key, rt::Ref<VariableReferenceBase> varRef) {
  if (key.empty()) throw rt::ArgumentNullException("key");
  if (!varRef) throw rt::ArgumentNullException("varRef");
  if (!Has(key)) _variables.push_back({.id = Util::GenerateId(), .name = std::string(key)});
  NamedVariable& entry = _variables[GetVarIndex(key, false)];
  entry.variable = std::move(varRef);
  Follow(entry);
}

void BlackboardBase::Remove(std::string_view key, bool byId) {
  CheckEditable("Remove");
  if (int index = GetVarIndex(key, byId); index >= 0) _variables.erase(_variables.begin() + index);
}

bool BlackboardBase::TrySetAs(std::string_view key, const rt::Box& value, const rt::Type* valueType) {
  rt::Ref<VariableReferenceBase> variable = GetVariable(key);
  if (!variable) {
    std::string text = fmt::format("Key {} is not exists", key);
    if (!HasIdentity(valueType)) throw rt::KeyNotFoundException(text);
    DLog::LogWarning(text);
    return false;
  }
  if (valueType && valueType != &variable->GetValueType())
    throw rt::InvalidCastException(fmt::format("Variable {} holds no {}", key, valueType->GetFullName()));
  if (variable->GetIsReadOnly()) throw rt::NotSupportedException(fmt::format("Variable {} is readonly.", key));
  if ((valueType || HasIdentity(value.GetType())) && SameValue(variable->GetRawValue(), value)) return false;
  return variable->SetRawValue(value);
}

void BlackboardBase::OnDispose() { std::exchange(_variables, {}); }

void BlackboardBase::AfterLoad() {
  std::erase_if(_variables, IsUnusable);
  for (NamedVariable& entry : _variables) Follow(entry);
}

}  // namespace Quillfox
