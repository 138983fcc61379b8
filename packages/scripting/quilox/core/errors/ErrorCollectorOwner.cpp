#include "scripting/quilox/core/errors/ErrorCollectorOwner.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"

namespace Quillfox {

RT_CLASS(ErrorCollectorOwner, RT_BASES(rt::Behaviour, IErrorCollectorOwner));

void ErrorCollectorOwner::OnCreated() {
  if (!_errorCollector) _errorCollector = CreateErrorCollector();
  if (!std::exchange(_initialized, true)) OnInitialize({this, GetErrorCollector()}, false);
}

void ErrorCollectorOwner::OnDestroyed() {
  rt::Guarded([this] { OnRelease(); }, this);
  if (_errorCollector) _errorCollector->Dispose();
}

rt::Ref<IErrorCollector> ErrorCollectorOwner::CreateErrorCollector() {
  return CentralErrorProcessor::CreateCollector(this);
}

}  // namespace Quillfox
