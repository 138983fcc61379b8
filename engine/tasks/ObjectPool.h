#pragma once
#include <algorithm>
#include <vector>

#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"

namespace rt {

// Objects to use again. It has no lock.
//
//   ObjectPool<Spark> sparks({.create = [] { return New<Spark>(); }, .maxSize = 50});
//   Ref<Spark> spark = sparks.Get();  ...  sparks.Release(spark);
template <class T>
class ObjectPool {
 public:
  struct Settings {
    Delegate<Ref<T>()> create;
    // Makes releasing an object that waits in the pool already an InvalidOperationException.
    bool checkDoubleRelease = true;
    // For how many objects there is room at first; none is made before it is asked for.
    size_t capacity = 10;
    size_t maxSize = 10000;
  };
  explicit ObjectPool(Settings settings) : _settings(std::move(settings)) { _waiting.reserve(_settings.capacity); }

  // Returns the object that was released last, or a new one.
  Ref<T> Get() {
    if (_waiting.empty()) return _settings.create();
    Ref<T> object = std::move(_waiting.back());
    _waiting.pop_back();
    return object;
  }
  void Release(Ref<T> object) {
    if (_settings.checkDoubleRelease && std::find(_waiting.begin(), _waiting.end(), object) != _waiting.end())
      throw InvalidOperationException("the object has been released to its pool already");
    if (_waiting.size() < _settings.maxSize) _waiting.push_back(std::move(object));
  }
  void Clear() { std::exchange(_waiting, {}); }

 private:
  Settings _settings;
  std::vector<Ref<T>> _waiting;
};

}  // namespace rt
