/*
 * Ties a proxy's cancel token to its removal: the token is cancelled before OnRemoved runs and
 * disposed after it.
 */
#include "app-3d/hotfix-core/mvc/BaseProxy.h"

#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(BaseProxy, RT_BASES(Proxy));

rt::CancelToken BaseProxy::GetToken() {
  return _token.Get(IsDisposed(), GetName() + " 已经被销毁，TokenSource为null", true);
}
void BaseProxy::OnRemove() {
  _token.Cancel();
  OnRemoved();
  _isDisposed = true;
  _token.Dispose();
}

}  // namespace Hotfix::Core
