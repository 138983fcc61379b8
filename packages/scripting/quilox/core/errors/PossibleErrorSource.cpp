#include "scripting/quilox/core/errors/PossibleErrorSource.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"

namespace Quillfox {

RT_CLASS(PossibleErrorSourceBase, RT_BASES(Plainkit::Destroyable, IPossibleErrorSource));

rt::Ref<IErrorCollector> PossibleErrorSourceBase::GetErrorCollector() const {
  if (!_errorCollector && _collectorAbove) {
    auto* self = const_cast<PossibleErrorSourceBase*>(this);
    ErrorBubbler::Expander expander{rt::WeakRef(self), &PossibleErrorSourceBase::ExpandError};
    self->ListenTo(rt::New<ErrorBubbler>(_collectorAbove, std::move(expander)));
  }
  return _errorCollector;
}

void PossibleErrorSourceBase::SetErrorCollector(rt::Ref<IErrorCollector> errorCollector, bool createBubbler) {
  _error = nullptr;
  if (!errorCollector && _errorCollector)
    _errorCollector->GetOnErrorPushed()->RemoveListener({rt::WeakRef(this), &PossibleErrorSourceBase::OnErrorPushed});
  _errorCollector = nullptr;
  _collectorAbove = createBubbler ? errorCollector : nullptr;
  if (errorCollector && !createBubbler) ListenTo(std::move(errorCollector));
}

void PossibleErrorSourceBase::ListenTo(rt::Ref<IErrorCollector> errorCollector) {
  errorCollector->GetOnErrorPushed()->AddListener({rt::WeakRef(this), &PossibleErrorSourceBase::OnErrorPushed});
  _errorCollector = std::move(errorCollector);
}

void PossibleErrorSourceBase::EncounterError(const std::exception_ptr& ex) {
  if (!ex) throw rt::ArgumentNullException("ex");
  EncounterError(DoCreateError(ex));
}

void PossibleErrorSourceBase::EncounterError(rt::Ref<Error> err) {
  if (!err) throw rt::ArgumentNullException("err");
  rt::Ref self(this);
  _error = err;
  if (rt::Ref<IErrorCollector> collector = GetErrorCollector())
    collector->PushError(err);
  else
    DLog::LogException(std::make_exception_ptr(err->ToException()));
}

void PossibleErrorSourceBase::ForgetCollectedErrors() {
  if (_errorCollector && _collectorAbove) static_cast<ErrorBubbler*>(_errorCollector.GetObject())->Clear();
}

rt::Ref<Error> PossibleErrorSourceBase::ExpandError(rt::Ref<Error> err) {
  return IsOwnKind(err) ? err : DoExpandError(err);
}

}  // namespace Quillfox
