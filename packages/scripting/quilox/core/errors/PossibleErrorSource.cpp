#include "scripting/quilox/core/errors/PossibleErrorSource.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"

namespace Quillfox {

RT_CLASS(PossibleErrorSourceBase, RT_BASES(Plainkit::Destroyable, IPossibleErrorSource));

void PossibleErrorSourceBase::SetErrorCollector(rt::Ref<IErrorCollector> errorCollector, bool createBubbler) {
  rt::WeakRef self(this);
  ErrorEvent::TAct listener{self, &PossibleErrorSourceBase::OnErrorPushed};
  _error = nullptr;
  _hasOwnBubbler = false;
  if (!errorCollector) {
    if (_errorCollector) _errorCollector->GetOnErrorPushed()->RemoveListener(listener);
    _errorCollector = nullptr;
    return;
  }
  if (createBubbler) {
    ErrorBubbler::Expander expander{self, &PossibleErrorSourceBase::ExpandError};
    errorCollector = rt::New<ErrorBubbler>(errorCollector, std::move(expander));
  }
  errorCollector->GetOnErrorPushed()->AddListener(std::move(listener));
  _errorCollector = std::move(errorCollector);
  _hasOwnBubbler = createBubbler;
}

void PossibleErrorSourceBase::EncounterError(const std::exception_ptr& ex) {
  if (!ex) throw rt::ArgumentNullException("ex");
  EncounterError(DoCreateError(ex));
}

void PossibleErrorSourceBase::EncounterError(rt::Ref<Error> err) {
  if (!err) throw rt::ArgumentNullException("err");
  rt::Ref self(this);
  _error = err;
  if (rt::Ref<IErrorCollector> collector = _errorCollector)
    collector->PushError(err);
  else
    DLog::LogException(std::make_exception_ptr(err->ToException()));
}

void PossibleErrorSourceBase::ForgetCollectedErrors() {
  if (_hasOwnBubbler) static_cast<ErrorBubbler*>(_errorCollector.GetObject())->Clear();
}

rt::Ref<Error> PossibleErrorSourceBase::ExpandError(rt::Ref<Error> err) {
  return IsOwnKind(err) ? err : DoExpandError(err);
}

}  // namespace Quillfox
