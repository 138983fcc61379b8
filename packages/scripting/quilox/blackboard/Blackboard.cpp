/*
 * Stores variables directly and in named scopes one level down, and routes each key by its slash:
 * "coins" stays here, "shelf/open" goes to the scope "shelf". A change in a scope climbs to the
 * parent with the scope's name in front, so listeners hear of both kinds in one place. Each change
 * goes to the board's own event, which holds back changes made by its listeners until the current
 * one is told, and then to the signal bus. A full initialisation settles the id before the board
 * is registered under it, and disposal or a reset takes it out again.
 */
#include "scripting/quilox/blackboard/Blackboard.h"

#include "engine/core/Describe.h"
#include "engine/device/Application.h"
#include "scripting/quilox/blackboard/BlackboardDomain.h"
#include "scripting/quilox/blackboard/BlackboardMaster.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/Util.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"
#include "scripting/quilox/signal-system/AnnounceChange.h"

namespace Quillfox {

RT_CLASS(BlackboardVariableChangedSignal, RT_FIELD(VariableName));
RT_CLASS(BlackboardError, RT_BASES(Error));
RT_CLASS(BlackboardScope, RT_BASES(BlackboardBase));
RT_CLASS(Blackboard, RT_BASES(BlackboardBase), RT_FIELD(_useRandomId), RT_FIELD(_allowDuplicateId),
         RT_FIELD(_scopes).With(rt::ByReference), RT_FIELD(forceSerializeDomainName));
RT_CLASS(IBlackboardContainer, RT_BASES(IErrorCollectorOwner));
RT_CLASS(TempBlackboard, RT_BASES(IBlackboardContainer));

namespace {

bool HasScope(std::string_view key) { return key.find('/') != key.npos; }

std::string NameAndId(const Blackboard& blackboard) {
  return fmt::format("{} ({})", blackboard.GetName(), blackboard.GetId());
}

std::string ErrorLines(const rt::Ref<Blackboard>& blackboard) {
  if (!blackboard) return "BB: Null\nROOT: Null\n";
  return fmt::format("BB: {}\nROOT: {}\n", NameAndId(*blackboard), DescribeRoot(blackboard->GetRootObject()));
}

}  // namespace

// Splits "shelf/open" into "shelf" and "open", and throws for "a/b/c", whose rest "b/c" holds
// another slash. The key must contain a slash, since without one the second substr starts past the
// end and throws; callers test HasScope first. Both parts are views into the caller's text, which
// has to outlive them.
struct Blackboard::ScopeKey {
  explicit ScopeKey(std::string_view key) : scope(key.substr(0, key.find('/'))), name(key.substr(scope.size() + 1)) {
    if (HasScope(name)) throw rt::ArgumentException("key只支持一个scope，即一个斜杠");
  }
  std::string_view scope, name;
};

ZeroAllocTopicString BlackboardVariableChangedSignal::BuildTopic(std::string_view blackboardId) {
  std::string room;
  return SignalHelper::BuildTopic0Alloc("Quilox", "Blackboard", SignalHelper::AsSegment(blackboardId, room),
                                        "VariableChanged");
}

BlackboardError::BlackboardError(Cause cause, const rt::Ref<Blackboard>& blackboard)
    : Error(std::move(cause), blackboard.Get(), ErrorLines(blackboard)), _blackboard(blackboard) {}

BlackboardScope::BlackboardScope() : BlackboardBase(Util::GenerateId()) {}

BlackboardScope::BlackboardScope(std::string name, Blackboard* parent, const rt::Action<BlackboardScope&>& assemble)
    : BlackboardBase(std::move(name)), _parent(parent) {
  // The action runs before AddScope puts the scope on its parent's list, so the parent can't find
  // it by name yet.
  Assemble(*this, assemble);
}

void BlackboardScope::SetParent(Blackboard* parent) { _parent = parent; }

void BlackboardScope::NotifyPropertyChange(std::string_view key) {
  // The link to the parent is weak, and once the blackboard is gone the change is told to no one.
  if (rt::Ref<Blackboard> parent = GetParent()) parent->NotifyPropertyChange(fmt::format("{}/{}", GetName(), key));
}

rt::Ref<Error> BlackboardScope::DoCreateError(Error::Cause cause) {
  return rt::New<BlackboardError>(std::move(cause), GetParent());
}

Blackboard::Blackboard() : Blackboard(Util::GenerateId()) {}

Blackboard::Blackboard(std::string name, const AssembleAction& assemble) : BlackboardBase(std::move(name)) {
  Assemble(*this, assemble);
}

Blackboard::Blackboard(std::string name, const rt::Ref<BlackboardDomain>& domain, const AssembleAction& assemble)
    : Blackboard(std::move(name), assemble) {
  // The domain is set after the delegated constructor has run the action, so GetDomain gives null
  // during assembly.
  _domain = domain;
}

void Blackboard::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  // A pass for the essentials may run again at any time, whereas a full one is skipped once the
  // board counts as initialised.
  if (_initialized && !onlyEssentials) return;
  rt::Ref self(this);
  if (ctx.IsValid()) _engineObject = ctx.EngineObject;
  // The id has to be final before registration and before a topic is built from it.
  if (!onlyEssentials && _useRandomId && rt::Application::Get().isPlaying) _id = Util::GenerateRandomId();
  InitializeContext inner = ctx;
  // Errors from the variables and scopes pass through a bubbler that lets this board add to them.
  // It holds the board weakly, so a collector that lives longer doesn't keep the board alive.
  if (ctx.ErrorCollector) {
    ErrorBubbler::Expander expander{rt::WeakRef(this), &Blackboard::DoExpandError};
    inner = {GetRootObject(), rt::New<ErrorBubbler>(ctx.ErrorCollector, std::move(expander))};
  }
  BlackboardBase::Initialize(inner, onlyEssentials);
  // The loop runs over a copy, so a scope list that changes during initialisation doesn't upset
  // it.
  for (const auto& scope : std::vector(_scopes)) scope->Initialize(inner, onlyEssentials);
  // Initialising may have destroyed the board, and a destroyed one must not enter the registry.
  if (!onlyEssentials && !GetDestroyed()) BlackboardMaster::Register(self, _allowDuplicateId);
}

void Blackboard::ResetInitialized() {
  BlackboardMaster::Unregister(this);
  _initialized = false;
}

// The bus is given each change, including those that Announce leaves out. A change made by a
// listener of the event reaches the bus before the one that caused it, as the outer call is still
// inside Announce.
void Blackboard::NotifyPropertyChange(std::string_view key) {
  rt::Ref self(this);
  BlackboardVariableChangedSignal signal{std::string(key)};
  Announce(signal.VariableName);
  AnnounceChange(BlackboardVariableChangedSignal::BuildTopic(_id), std::move(signal));
}

// The event ignores a trigger inside its own, so that what its listeners change is told after that. One that sets the
// very variable of which it hears, for instance to keep it within limits, is not told of that. Nor is a value told
// again that has come back by then, so that variables which are kept in step come to rest.
void Blackboard::Announce(const std::string& key) {
  constexpr int kMostInARow = 255;
  // A queue that isn't empty means that the loop below is running further up the stack, with the
  // key being told at the front. If a listener of "a" sets "b", "b" is queued and told next. If a
  // listener of "b" then sets "a" to the value already told, that is dropped and the exchange
  // ends; another value would queue "a" again.
  if (!_changedKeys.empty()) {
    auto told = _toldValues.find(key);
    const bool isKnown =
        key == _changedKeys.front() || (told != _toldValues.end() && SameValue(told->second, Get(key)));
    if (!isKnown) _changedKeys.push_back(key);
    return;
  }
  _changedKeys.push_back(key);
  for (int i = 0; i < kMostInARow && !_changedKeys.empty(); ++i) {
    // The value is noted before the listeners run, because their own changes are compared with it.
    // The key leaves the queue after the trigger, since its presence is what marks the event as
    // busy.
    _toldValues[_changedKeys.front()] = Get(_changedKeys.front());
    _variableChanged->Trigger(_changedKeys.front());
    _changedKeys.pop_front();
  }
  _toldValues.clear();
  // Keys are left over here when 255 tellings in a row didn't settle the values. The rest is
  // dropped, so that the next change starts with an empty queue instead of being taken for a
  // nested one.
  if (_changedKeys.empty()) return;
  _changedKeys.clear();
  DLog::LogError("the listeners of a blackboard change its variables without end: " + NameAndId(*this));
}

// The word affects nothing but the text of the exception.
rt::Ref<BlackboardScope> Blackboard::RequireScope(const ScopeKey& key, bool byId, const char* word) const {
  if (auto scope = GetScope(key.scope, byId)) return scope;
  throw rt::NullReferenceException(fmt::format("找不到名为{}的{}", key.scope, word));
}

// A key with a scope needs that scope to exist already; it is not created on the way.
std::string Blackboard::Add(std::string_view key, rt::Ref<VariableReferenceBase> varRef) {
  if (!HasScope(key)) return BlackboardBase::Add(key, std::move(varRef));
  ScopeKey parts(key);
  return RequireScope(parts, false, "层级")->Add(parts.name, std::move(varRef));
}

void Blackboard::Share(std::string_view key, rt::Ref<VariableReferenceBase> varRef) {
  if (!HasScope(key)) return BlackboardBase::Share(key, std::move(varRef));
  ScopeKey parts(key);
  RequireScope(parts, false, "层级")->Share(parts.name, std::move(varRef));
}

// With byId both halves of the key are ids, as in "scope id/variable id".
void Blackboard::Remove(std::string_view key, bool byId) {
  if (!HasScope(key)) return BlackboardBase::Remove(key, byId);
  ScopeKey parts(key);
  RequireScope(parts, byId)->Remove(parts.name, byId);
}

// An unknown scope gives null here, while adding, removing and setting throw for it.
rt::Ref<VariableReferenceBase> Blackboard::GetVariable(std::string_view key, bool byId) const {
  if (!HasScope(key)) return BlackboardBase::GetVariable(key, byId);
  ScopeKey parts(key);
  auto scope = GetScope(parts.scope, byId);
  return scope ? scope->GetVariable(parts.name, byId) : nullptr;
}

bool Blackboard::TrySetAs(std::string_view key, const rt::Box& value, const rt::Type* valueType) {
  // Listeners of the variable may drop this blackboard, or the text of the key.
  rt::Ref self(this);
  std::string kept(key);
  // The comparison has to come before the value is set, as afterwards the two would agree. With an
  // explicit type it is skipped, and so is the extra notice at the end.
  const bool isSame = !valueType && SameValue(Get(kept), value);
  if (HasScope(kept)) {
    ScopeKey parts(kept);
    if (!RequireScope(parts, false)->TrySetAs(parts.name, value, valueType)) return false;
  } else if (!BlackboardBase::TrySetAs(kept, value, valueType)) {
    return false;
  }
  // A number that is set again counts as changed, of which its source says nothing.
  if (isSame) NotifyPropertyChange(kept);
  return true;
}

// A key without a scope is ignored.
void Blackboard::SetVariableVisible(std::string_view key, bool visible) {
  if (!HasScope(key)) return;
  ScopeKey parts(key);
  RequireScope(parts, false)->SetVariableVisible(parts.name, visible);
}

void Blackboard::ValidateVariablesIdAndNames() {
  for (const auto& scope : _scopes) scope->ValidateVariablesIdAndNames();
}

std::vector<BlackboardBase::VariableInfo> Blackboard::GetAllVariableInfos() const {
  std::vector<VariableInfo> infos = BlackboardBase::GetAllVariableInfos();
  for (const auto& scope : _scopes) {
    // Ids and names are joined in the form that GetVariable takes back, the id pair with byId and
    // the name pair without.
    for (const VariableInfo& info : scope->GetAllVariableInfos())
      infos.push_back({scope->GetId() + "/" + info.id, scope->GetName() + "/" + info.name});
  }
  return infos;
}

Text Blackboard::GetNameById(std::string_view id) const {
  if (!HasScope(id)) return BlackboardBase::GetNameById(id);
  // Anything from a second slash on is cut off, so "s/v/x" is looked up as "s/v" and ScopeKey
  // doesn't throw. With a single slash the search finds nothing and the whole id is kept.
  ScopeKey parts(id.substr(0, id.find('/', id.find('/') + 1)));
  auto scope = GetScopeById(parts.scope);
  return scope ? Text(scope->GetName() + "/" + *scope->GetNameById(parts.name)) : std::nullopt;
}

void Blackboard::CheckAddScope(std::string_view scopeName) const {
  CheckEditable("AddScope");
  if (scopeName.empty()) throw rt::ArgumentNullException("scopeName");
  if (GetScope(scopeName)) throw rt::ArgumentException(fmt::format("Scope name: {} already exists", scopeName));
}

std::string Blackboard::AddScope(std::string_view scopeName, const rt::Action<BlackboardScope&>& assemble) {
  // All checks come before the scope is made, so a refused name leaves the list as it was.
  CheckAddScope(scopeName);
  auto scope = rt::New<BlackboardScope>(std::string(scopeName), this, assemble);
  _scopes.push_back(scope);
  return scope->GetId();
}

void Blackboard::RemoveScope(std::string_view scopeName) {
  CheckEditable("RemoveScope");
  // An unknown name gives null, which matches no entry, so nothing is removed.
  std::erase(_scopes, GetScope(scopeName));
}

rt::Ref<BlackboardScope> Blackboard::GetOrAddScope(std::string_view scopeName) {
  // The check for editing lies in AddScope, so fetching an existing scope works after the
  // structure is fixed.
  if (!GetScope(scopeName)) AddScope(scopeName);
  return GetScope(scopeName);
}

rt::Ref<BlackboardScope> Blackboard::GetScope(std::string_view key, bool byId) const {
  // The first match wins, and the search is linear and case-sensitive.
  for (const auto& scope : _scopes) {
    if ((byId ? scope->GetId() : scope->GetName()) == key) return scope;
  }
  return nullptr;
}

Text Blackboard::GetScopeNameById(std::string_view id) const {
  auto scope = GetScopeById(id);
  return scope ? Text(scope->GetName()) : std::nullopt;
}

rt::Ref<Error> Blackboard::DoCreateError(Error::Cause cause) {
  return rt::New<BlackboardError>(std::move(cause), this);
}

void Blackboard::OnDispose() {
  BlackboardBase::OnDispose();
  _variableChanged->RemoveAllListeners();
  BlackboardMaster::Unregister(this);
}

// Empty entries must go before the loop, which uses each scope without a test. The scopes' links
// to their parent are set again here, and without them their changes would reach no one.
void Blackboard::AfterLoad() {
  BlackboardBase::AfterLoad();
  std::erase_if(_scopes, [](const auto& scope) { return !scope; });
  for (const auto& scope : _scopes) scope->SetParent(this);
}

std::string IBlackboardContainerExtensions::GetIdString(const rt::Ref<IBlackboardContainer>& container) {
  if (container.IsNull()) return "NULL";
  rt::Ref<Blackboard> blackboard = container->GetBlackboard();
  return blackboard ? NameAndId(*blackboard) : std::string(container.GetObject()->GetType().GetName());
}

TempBlackboard::TempBlackboard() : _val(rt::New<Blackboard>(Util::GenerateId("temp"))) {}

// Each call makes a new collector, so nothing is shared between callers.
rt::Ref<IErrorCollector> TempBlackboard::GetErrorCollector() const { return rt::New<FaultedErrorCollector>(); }

}  // namespace Quillfox
