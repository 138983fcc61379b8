#pragma once
#include "engine/core/Describe.h"
#include "engine/core/EngineObject.h"

// T is what is handed out: a value, or a Ref to an object.
namespace Kestrum::Factory {

template <class T>
class FactoryObject : public rt::EngineObject {
  RT_TEMPLATE_OBJECT(FactoryObject, RT_BASES(rt::EngineObject))
  virtual T Create() = 0;
};
template <class T>
using IFactory = FactoryObject<T>;

}  // namespace Kestrum::Factory

namespace Kestrum::Pool {

// Keeps members for reuse, the last returned first, and has its factory make one when it holds none. It has no limits
// and checks nothing that comes back. Main thread only.
template <class T>
class PoolObject : public rt::Object {
  RT_TEMPLATE_OBJECT(PoolObject)
  using FactoryRef = rt::Ref<::Kestrum::Factory::IFactory<T>>;
  virtual FactoryRef GetFactory() const = 0;
  virtual void SetFactory(const FactoryRef& factory) = 0;

  // Parks so many new members. Only the first call since the pool's creation or its last OnDisable counts.
  void Prewarm(int count) {
    if (HasBeenPrewarmed) return;
    for (int i = 0; i < count; ++i) Available.push_back(Create());
    HasBeenPrewarmed = true;
  }

  virtual T Request() {
    if (Available.empty()) return Create();
    T member = std::move(Available.back());
    Available.pop_back();
    return member;
  }
  virtual std::vector<T> Request(int count) {
    std::vector<T> members;
    for (int i = 0; i < count; ++i) members.push_back(Request());
    return members;
  }

  virtual void Return(T member) { Available.push_back(std::move(member)); }
  virtual void Return(std::vector<T> members) {
    for (T& member : members) Return(std::move(member));
  }

  // Drops the parked members without destroying them. The pool's owner calls it.
  virtual void OnDisable() {
    Available.clear();
    HasBeenPrewarmed = false;
  }

 protected:
  virtual T Create() { return GetFactory()->Create(); }
  // Forgets parked members that have ended, as with their scene, so that the next request gives a living one.
  void DropDestroyed() {
    while (!Available.empty() && !Available.back()) Available.pop_back();
  }

  std::vector<T> Available;
  bool HasBeenPrewarmed = false;
};
template <class T>
using IPool = PoolObject<T>;

}  // namespace Kestrum::Pool
