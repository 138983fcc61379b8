#pragma once
#include "engine/core/ThreadSafeEvent.h"
#include "foundation/plainkit/Destroyable.h"
#include "scripting/quilox/core/errors/Error.h"

// The chain that a record climbs: the bubbler of each source on the way, and at the top the agent of the engine object
// that owns the script, which logs it.
namespace Quillfox {

using ErrorEvent = Plainkit::SimpleEventOf<rt::Ref<Error>>;

class IErrorCollectorWithRootObject : public virtual IErrorCollector {
  RT_INTERFACE(IErrorCollectorWithRootObject)
  virtual rt::Ref<rt::EngineObject> GetRootObject() const = 0;
};

// Keeps the last few records. One that is similar to a stored one takes its place and raises no event.
class BasicErrorCollector : public Plainkit::Destroyable, public virtual IErrorCollector {
  RT_OBJECT(BasicErrorCollector)
  static constexpr size_t MAX_ERROR_COUNT = 5;

  rt::Ref<ErrorEvent> GetOnErrorPushed() const final { return _onErrorPushed; }
  const std::vector<rt::Ref<Error>>& GetErrors() const final { return _errors; }
  void PushError(rt::Ref<Error> err) override;
  void Resolve(rt::Object* errorSource) override;
  // Drops the records of this collector alone, so that the same failure raises the event again.
  void Clear() { _errors.clear(); }

 protected:
  void OnDispose() override {}

 private:
  std::vector<rt::Ref<Error>> _errors;
  rt::Ref<ErrorEvent> _onErrorPushed = rt::New<ErrorEvent>();
};

// Passes every record on to the collector above, wrapped by the expander.
class ErrorBubbler : public BasicErrorCollector {
  RT_OBJECT(ErrorBubbler)
  using Expander = rt::Delegate<rt::Ref<Error>(rt::Ref<Error>)>;
  ErrorBubbler(rt::Ref<IErrorCollector> parentCollector, Expander expander);
  void PushError(rt::Ref<Error> err) override;
  // Asks the collector above; this one's own records stay.
  void Resolve(rt::Object* errorSource) override { _parentErrorCollector->Resolve(errorSource); }

 private:
  rt::Ref<IErrorCollector> _parentErrorCollector;
  Expander _expander;
};

// The top collector of an engine object, which reports every record. It is registered until it is disposed.
class ErrorCollectorAgent : public BasicErrorCollector, public virtual IErrorCollectorWithRootObject {
  RT_OBJECT(ErrorCollectorAgent)
  explicit ErrorCollectorAgent(const rt::Ref<rt::EngineObject>& rootObject);
  rt::Ref<rt::EngineObject> GetRootObject() const override { return _rootObject.Lock(); }
  void PushError(rt::Ref<Error> err) override;

 protected:
  void OnDispose() override;

 private:
  rt::WeakRef<rt::EngineObject> _rootObject;
};

// Lets another object's collector serve a second engine object. Records are reported in the name of that collector, if
// it has a root object, and stored nowhere.
class ErrorCollectorLink : public Plainkit::Destroyable, public virtual IErrorCollectorWithRootObject {
  RT_OBJECT(ErrorCollectorLink)
  ErrorCollectorLink(rt::Ref<IErrorCollector> linkAgent, const rt::Ref<rt::EngineObject>& rootObject);
  rt::Ref<rt::EngineObject> GetRootObject() const override { return _rootObject.Lock(); }
  rt::Ref<ErrorEvent> GetOnErrorPushed() const override;
  const std::vector<rt::Ref<Error>>& GetErrors() const override;
  void PushError(rt::Ref<Error> err) override;
  void Resolve(rt::Object* errorSource) override;

 protected:
  void OnDispose() override;

 private:
  rt::Ref<IErrorCollector> _linkAgent;
  rt::WeakRef<rt::EngineObject> _rootObject;
};

// Stands where no collector may be used: every member throws InvalidOperationException.
class FaultedErrorCollector : public rt::Object, public virtual IErrorCollector {
  RT_OBJECT(FaultedErrorCollector)
  rt::Ref<ErrorEvent> GetOnErrorPushed() const override { Refuse(); }
  const std::vector<rt::Ref<Error>>& GetErrors() const override { Refuse(); }
  void PushError(rt::Ref<Error>) override { Refuse(); }
  void Resolve(rt::Object*) override { Refuse(); }
  rt::Ref<Plainkit::SimpleEvent> GetOnDestroy() const override { Refuse(); }
  bool GetDestroyed() const override { Refuse(); }
  void Dispose() override { Refuse(); }

 private:
  [[noreturn]] static void Refuse();
};

// Knows the top collector of each engine object, and logs what reaches them.
class CentralErrorProcessor {
 public:
  using Collector = rt::Ref<IErrorCollectorWithRootObject>;
  static rt::ThreadSafeEvent<const rt::Ref<Error>&, const Collector&> OnErrorCollected;

  static Collector CreateCollector(const rt::Ref<rt::EngineObject>& rootObject);
  static Collector CreateCollector(rt::Ref<IErrorCollector> collector, const rt::Ref<rt::EngineObject>& rootObject);
  // The collector takes the place of any other of its root object.
  static void Register(const Collector& errorCollector);
  // Removes the entry of the collector's root object, whichever collector it holds.
  static void Unregister(const Collector& errorCollector);
  static void ReportError(rt::Ref<Error> error, Collector collector);

  static std::vector<Collector> GetAllCollectors();
  // Removes the entries of engine objects that are no longer alive.
  static void CheckCollectors();
};

}  // namespace Quillfox
