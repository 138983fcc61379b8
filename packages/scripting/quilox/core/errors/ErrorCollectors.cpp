#include "scripting/quilox/core/errors/ErrorCollectors.h"

#include <map>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "scripting/quilox/core/DLog.h"

namespace Quillfox {

RT_CLASS(IErrorCollectorWithRootObject, RT_BASES(IErrorCollector));
RT_CLASS(BasicErrorCollector, RT_BASES(Plainkit::Destroyable, IErrorCollector));
RT_CLASS(ErrorBubbler, RT_BASES(BasicErrorCollector));
RT_CLASS(ErrorCollectorAgent, RT_BASES(BasicErrorCollector, IErrorCollectorWithRootObject));
RT_CLASS(ErrorCollectorLink, RT_BASES(Plainkit::Destroyable, IErrorCollectorWithRootObject));
RT_CLASS(FaultedErrorCollector, RT_BASES(IErrorCollector));

namespace {

// By the instance id of the root object.
std::map<int, CentralErrorProcessor::Collector> _errorCollectors;
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  _errorCollectors.clear();
  CentralErrorProcessor::OnErrorCollected.Clear();
});

}  // namespace

void BasicErrorCollector::PushError(rt::Ref<Error> err) {
  if (!err) throw rt::ArgumentNullException("err");
  auto similar = std::ranges::find_if(_errors, [&](const rt::Ref<Error>& stored) { return stored->IsSimilar(err); });
  if (similar != _errors.end()) {
    *similar = err;
    return;
  }
  if (_errors.size() == MAX_ERROR_COUNT) _errors.erase(_errors.begin());
  _errors.push_back(err);
  _onErrorPushed->Trigger(err);
}

void BasicErrorCollector::Resolve(rt::Object* errorSource) {
  if (!errorSource) return;
  std::erase_if(_errors, [&](const rt::Ref<Error>& stored) {
    rt::Ref<rt::Object> source = stored->GetErrorSource().Lock();
    return source.IsNull() || source.Get() == errorSource;
  });
}

ErrorBubbler::ErrorBubbler(rt::Ref<IErrorCollector> parentCollector, Expander expander)
    : _parentErrorCollector(std::move(parentCollector)), _expander(std::move(expander)) {
  if (!_parentErrorCollector) throw rt::ArgumentNullException("parentCollector");
  if (!_expander) throw rt::ArgumentException("expander");
}

void ErrorBubbler::PushError(rt::Ref<Error> err) {
  rt::Ref self(this);
  BasicErrorCollector::PushError(err);
  // A source that is gone has nothing to add, but the failure is still told.
  DLog::Guarded([&] { _parentErrorCollector->PushError(_expander.IsSilent() ? err : _expander(err)); });
}

ErrorCollectorAgent::ErrorCollectorAgent(const rt::Ref<rt::EngineObject>& rootObject) : _rootObject(rootObject) {
  CentralErrorProcessor::Register(this);
}

void ErrorCollectorAgent::PushError(rt::Ref<Error> err) {
  if (!err) throw rt::ArgumentNullException("err");
  rt::Ref self(this);
  CentralErrorProcessor::ReportError(err, self);
  BasicErrorCollector::PushError(err);
}

void ErrorCollectorAgent::OnDispose() { CentralErrorProcessor::Unregister(this); }

ErrorCollectorLink::ErrorCollectorLink(rt::Ref<IErrorCollector> linkAgent, const rt::Ref<rt::EngineObject>& rootObject)
    : _linkAgent(std::move(linkAgent)), _rootObject(rootObject) {
  CentralErrorProcessor::Register(this);
}

rt::Ref<ErrorEvent> ErrorCollectorLink::GetOnErrorPushed() const {
  return _linkAgent ? _linkAgent->GetOnErrorPushed() : nullptr;
}

const std::vector<rt::Ref<Error>>& ErrorCollectorLink::GetErrors() const {
  static const std::vector<rt::Ref<Error>> none;
  return _linkAgent ? _linkAgent->GetErrors() : none;
}

void ErrorCollectorLink::PushError(rt::Ref<Error> err) {
  if (auto linked = rt::Cast<IErrorCollectorWithRootObject>(_linkAgent))
    CentralErrorProcessor::ReportError(err, linked);
}

void ErrorCollectorLink::Resolve(rt::Object* errorSource) {
  if (_linkAgent) _linkAgent->Resolve(errorSource);
}

void ErrorCollectorLink::OnDispose() { CentralErrorProcessor::Unregister(this); }

void FaultedErrorCollector::Refuse() { throw rt::InvalidOperationException("No error collector may be used here."); }

rt::ThreadSafeEvent<const rt::Ref<Error>&, const CentralErrorProcessor::Collector&>
    CentralErrorProcessor::OnErrorCollected;

CentralErrorProcessor::Collector CentralErrorProcessor::CreateCollector(const rt::Ref<rt::EngineObject>& rootObject) {
  return rt::New<ErrorCollectorAgent>(rootObject);
}

CentralErrorProcessor::Collector CentralErrorProcessor::CreateCollector(rt::Ref<IErrorCollector> collector,
                                                                        const rt::Ref<rt::EngineObject>& rootObject) {
  return rt::New<ErrorCollectorLink>(std::move(collector), rootObject);
}

void CentralErrorProcessor::Register(const Collector& errorCollector) {
  if (!errorCollector) throw rt::ArgumentNullException("errorCollector");
  rt::Ref<rt::EngineObject> root = errorCollector->GetRootObject();
  if (root.IsNull()) throw rt::ArgumentNullException("rootObject");
  _errorCollectors[root->GetInstanceID()] = errorCollector;
}

void CentralErrorProcessor::Unregister(const Collector& errorCollector) {
  if (!errorCollector) return;
  if (rt::Ref<rt::EngineObject> root = errorCollector->GetRootObject(); !root.IsNull())
    _errorCollectors.erase(root->GetInstanceID());
  else
    std::erase_if(_errorCollectors, [&](const auto& entry) { return entry.second == errorCollector; });
}

void CentralErrorProcessor::ReportError(rt::Ref<Error> error, Collector collector) {
  OnErrorCollected.Raise(error, collector);
  DLog::LogException(std::make_exception_ptr(error->ToException()), collector->GetRootObject().Get());
}

std::vector<CentralErrorProcessor::Collector> CentralErrorProcessor::GetAllCollectors() {
  std::vector<Collector> all;
  for (const auto& [id, collector] : _errorCollectors) all.push_back(collector);
  return all;
}

void CentralErrorProcessor::CheckCollectors() {
  std::erase_if(_errorCollectors, [](const auto& entry) { return !entry.second->GetRootObject(); });
}

}  // namespace Quillfox
