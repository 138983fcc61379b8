#pragma once
#include "foundation/plainkit/Destroyable.h"
#include "scripting/quilox/core/errors/Error.h"

namespace Quillfox {

// What the sources of all kinds of record share. Classes derive from PossibleErrorSource<T> below.
class PossibleErrorSourceBase : public Plainkit::Destroyable, public virtual IPossibleErrorSource {
  RT_OBJECT(PossibleErrorSourceBase)
  rt::Ref<IErrorCollector> GetErrorCollector() const final;
  rt::Ref<Error> GetError() const final { return _error; }

 protected:
  void SetError(rt::Ref<Error> value) { _error = std::move(value); }
  // Clears the last error and listens to the collector, or to a new bubbler of its own under it. Most variables never
  // need theirs, so it is made when somebody asks for it.
  virtual void SetErrorCollector(rt::Ref<IErrorCollector> errorCollector, bool createBubbler);
  // Makes a record of the exception and encounters that.
  virtual void EncounterError(const std::exception_ptr& ex);
  // Keeps the record as the last error and pushes it into the collector; without a collector it is logged.
  virtual void EncounterError(rt::Ref<Error> err);
  // Makes this source's record of an exception, or the one around a record from below.
  virtual rt::Ref<Error> DoCreateError(Error::Cause cause) = 0;
  rt::Ref<Error> DoExpandError(rt::Ref<Error> err) { return DoCreateError(std::move(err)); }
  // Called for each new record in the collector: this source's own, and those from below.
  virtual void OnErrorPushed(rt::Ref<Error> err) {}

  // Empties the source's own bubbler before a new run, in which an old failure must count as new.
  void ForgetCollectedErrors();
  // Makes a call and encounters what it throws.
  template <class F>
  void Guarded(F&& call) {
    try {
      call();
    } catch (...) {
      EncounterError(std::current_exception());
    }
  }

 private:
  virtual bool IsOwnKind(const rt::Ref<Error>& err) const = 0;
  rt::Ref<Error> ExpandError(rt::Ref<Error> err);
  void ListenTo(rt::Ref<IErrorCollector> errorCollector);

  rt::Ref<IErrorCollector> _errorCollector;
  rt::Ref<IErrorCollector> _collectorAbove;  // that of its own bubbler
  rt::Ref<Error> _error;
};

// An object of an authored script that turns exceptions into records of class T, and wraps those from below in one.
template <class T>
class PossibleErrorSource : public PossibleErrorSourceBase {
  RT_LOCAL_OBJECT(PossibleErrorSource, PossibleErrorSourceBase)
 private:
  bool IsOwnKind(const rt::Ref<Error>& err) const final { return rt::Is<T>(err); }
};

}  // namespace Quillfox
