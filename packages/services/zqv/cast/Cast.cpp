/*
 * Keeps the process-wide registry of casters by name and the marks of dead modules, and implements
 * the handler and answer types that casters work with. Get makes a missing caster through the
 * factory, so a factory must be set before a new name is asked for. The Try calls for handlers and
 * messages use Get without creation and do nothing when the name is unknown.
 */
#include "services/zqv/cast/Cast.h"

#include <map>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/InitUtil.h"

namespace ZQV {

RT_CLASS(Cast::AnswerResult);
RT_CLASS(Cast::Answer, RT_BASES(IYieldableAndAwaitable));
RT_CLASS(Cast::IQueryProcessor);
RT_CLASS(Cast::ICaster);
RT_CLASS(Cast::ICasterFactory);

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Brio::KSJsonObject;

namespace {
bool _initialized = false;
rt::Ref<Cast::ICasterFactory> _factory;
std::map<std::string, rt::Ref<Cast::ICaster>> _casters;
std::map<int32_t, bool> m_DeadHashs;
}  // namespace

bool Cast::Handler::IsNull() const {
  return std::visit([](auto& call) { return call.IsNull(); }, _call);
}

int32_t Cast::Handler::GetAssemblyHash() const {
  return IsNull() ? 0 : std::visit([](auto& call) { return call.GetModule().GetHash(); }, _call);
}

void Cast::Handler::Invoke(const rt::Box& data) const {
  if (auto plain = std::get_if<Plain>(&_call))
    (*plain)();
  else
    std::get<WithData>(_call)(data);
}

std::string Cast::Handler::GetTypeName() const {
  if (IsNull()) return "";
  return std::holds_alternative<Plain>(_call) ? "Action" : "Action<Object>";
}

// A KSJsonObject is kept as the same reference, so later changes to it show in the result; other
// data goes through JSON text and back.
Cast::AnswerResult::AnswerResult(bool success, const rt::Box& data, std::exception_ptr exception)
    : _success(success),
      _data(data.Is<KSJsonObject>() ? data.Get<rt::Ref<KSJsonObject>>() : KSJson::Deserialize(KSJson::Serialize(data))),
      _exception(std::move(exception)) {}

rt::Ref<Cast::ICaster> Cast::Get(const std::string& name, bool autoCreate) {
  if (!CheckInit()) return nullptr;
  auto found = _casters.find(name);
  if (found != _casters.end()) return found->second;
  if (!autoCreate || !_factory) return nullptr;
  // The right side is evaluated first, so a factory that throws leaves no empty entry under the
  // name.
  return _casters[name] = _factory->CreateInstance(name);
}

void Cast::Kill(const std::string& name) {
  auto found = _casters.find(name);
  if (found == _casters.end()) return;
  // The local reference keeps the caster alive past the erase, and ClearAll runs when the name is
  // already free.
  rt::Ref<ICaster> caster = std::move(found->second);
  _casters.erase(found);
  caster->ClearAll();
}

void Cast::Kill(const rt::Ref<ICaster>& caster) {
  // Names are copied first because Kill(name) erases from the map that the loop walks.
  std::vector<std::string> names;
  for (auto& [name, registered] : _casters) {
    if (registered == caster) names.push_back(name);
  }
  for (const std::string& name : names) Kill(name);
}

void Cast::TryAdd(const std::string& casterName, const Key& key, const Handler& handler) {
  if (auto caster = Get(casterName, false)) caster->Add(key, handler);
}
void Cast::TryRemove(const std::string& casterName, const Key& key, const Handler& handler) {
  if (auto caster = Get(casterName, false)) caster->Remove(key, handler);
}
void Cast::TryRemove(const std::string& casterName, const Key& key) {
  if (auto caster = Get(casterName, false)) caster->Remove(key);
}
bool Cast::TrySend(const std::string& casterName, const Key& key, const rt::Box& data) {
  auto caster = Get(casterName, false);
  return caster && caster->Send(key, data);
}

void Cast::SetDead(int32_t assemblyHash, bool dead) {
  m_DeadHashs[assemblyHash] = dead;
  if (!dead) return;
  // Walks a copy, so the registry may change while a caster clears; the module already counts as
  // dead by then.
  for (auto& [name, caster] : std::map(_casters)) caster->Clear(assemblyHash);
}

bool Cast::IsAlive(int32_t assemblyHash) {
  auto found = m_DeadHashs.find(assemblyHash);
  // A hash that was never marked is alive: 7 is alive at first, dead after SetDead(7, true) and
  // alive again after SetDead(7, false).
  return found == m_DeadHashs.end() || !found->second;
}

void Cast::SetCasterFactory(rt::Ref<ICasterFactory> factory) { _factory = std::move(factory); }
void Cast::TrySetCasterFactory(rt::Ref<ICasterFactory> factory) { InitUtil::SetIfAbsent(_factory, std::move(factory)); }

bool Cast::CheckInit() {
  if (InitUtil::CheckInit(_initialized, "Cast")) InitUtil::CheckNull(_factory, "Cast", "_factory");
  return _initialized;
}

void Cast::ClearEverything() {
  _initialized = false;
  _factory = nullptr;
  // The registry is emptied before the first ClearAll, so the loop walks a map that nothing else
  // can reach.
  for (auto& [name, caster] : std::exchange(_casters, {})) caster->ClearAll();
  m_DeadHashs.clear();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &Cast::ClearEverything);

}  // namespace ZQV
