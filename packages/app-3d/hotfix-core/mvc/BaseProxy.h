#pragma once
#include "app-3d/hotfix-core/mvc/LazyToken.h"
#include "app-3d/hotfix-core/mvc/Notifier.h"

namespace Hotfix::Core {

// Keeps data of a game, or of one of its scenes.
class BaseProxy : public Proxy {
  RT_OBJECT(BaseProxy)
 public:
  explicit BaseProxy(std::string proxyName) : Proxy(std::move(proxyName)) {}
  // Returns a token that is cancelled when the proxy is removed.
  rt::CancelToken GetToken();

  void OnRegister() override { OnRegistered(); }
  void OnRemove() override;

 protected:
  virtual void OnRegistered() = 0;
  virtual void OnRemoved() = 0;

 private:
  LazyToken _token;
};

}  // namespace Hotfix::Core
