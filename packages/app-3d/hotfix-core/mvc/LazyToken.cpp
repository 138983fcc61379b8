#include "app-3d/hotfix-core/mvc/LazyToken.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"

namespace Hotfix::Core {

namespace {
void TellOfCancel() { rt::Log(rt::Format("Token被取消, state: {0}", true) + "\n" + rt::Exception("").GetStackTrace()); }
}  // namespace

rt::CancelToken LazyToken::Get(bool isOwnerDestroyed, const std::string& complaint, bool tellsOfCancel) {
  if (_source.IsNull() && !isOwnerDestroyed && !_isOver) {
    _source = AppCore::CreateTokenSource();
    if (tellsOfCancel) _source->GetToken().Register(&TellOfCancel);
  }
  if (!_source.IsNull()) return _source->GetToken();
  rt::Log(complaint);
  return rt::CancelToken::Cancelled();
}
void LazyToken::Cancel() {
  _isOver = true;
  // A callback that fails does not keep the owner from the rest of its end.
  if (!_source.IsNull() && !_source->IsCancelled()) rt::Guarded([source = _source] { source->Cancel(); });
}
void LazyToken::Dispose() {
  if (auto last = std::exchange(_source, nullptr); !last.IsNull()) last->Dispose();
}

}  // namespace Hotfix::Core
