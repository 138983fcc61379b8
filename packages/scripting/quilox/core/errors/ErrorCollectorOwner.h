#pragma once
#include "engine/scene/Behaviour.h"
#include "scripting/quilox/core/Fwd.h"

namespace Quillfox {

// A component that owns a script and the top collector of its errors, from its creation to its destruction.
class ErrorCollectorOwner : public rt::Behaviour, public virtual IErrorCollectorOwner {
  RT_OBJECT(ErrorCollectorOwner)
  rt::Ref<IErrorCollector> GetErrorCollector() const override { return _errorCollector; }

 protected:
  ErrorCollectorOwner() = default;
  void OnCreated() override;
  void OnDestroyed() override;
  // Called once, when the component is created; the context is this component and its collector.
  virtual void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {}
  // Called when the component is destroyed, before its collector is disposed.
  virtual void OnRelease() {}
  virtual rt::Ref<IErrorCollector> CreateErrorCollector();

 private:
  rt::Ref<IErrorCollector> _errorCollector;
  bool _initialized = false;
};

}  // namespace Quillfox
