#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"

namespace Keelmoor {

// Keeps the contexts and path builders of a serializer for their next use.
template <class T>
class IObjectPool : public rt::Object {
  RT_LOCAL_OBJECT(IObjectPool)
  // Gives its object back once: when it is disposed, or at its end.
  class UsingScope {
   public:
    UsingScope(rt::Ref<IObjectPool> pool, std::unique_ptr<T> value) : _pool(std::move(pool)), _value(std::move(value)) {
      if (!_pool) throw rt::ArgumentNullException("pool");
    }
    UsingScope(UsingScope&&) = default;
    ~UsingScope() { Dispose(); }
    T* GetValue() const { return _value.get(); }
    void Dispose() {
      if (_value) _pool->Return(std::move(_value));
    }

   private:
    rt::Ref<IObjectPool> _pool;
    std::unique_ptr<T> _value;
  };

  virtual std::unique_ptr<T> Get() = 0;
  virtual void Return(std::unique_ptr<T> obj) = 0;
  UsingScope GetScope() { return {this, Get()}; }
};

namespace DefaultImpl {

// Any thread may take and return.
template <class T>
class DefaultObjectPool : public IObjectPool<T> {
  RT_LOCAL_OBJECT(DefaultObjectPool)
  // `returnFunc` may be absent, and must not throw. A maximum below 1 stands for the number of processors.
  DefaultObjectPool(std::function<std::unique_ptr<T>()> createFunc, std::function<void(T&)> returnFunc, int maxRetained)
      : _createFunc(std::move(createFunc)),
        _returnFunc(std::move(returnFunc)),
        _maxCapacity(maxRetained < 1 ? std::thread::hardware_concurrency() : maxRetained) {}

  std::unique_ptr<T> Get() override {
    if (std::lock_guard guard(_lock); !_items.empty()) {
      std::unique_ptr<T> item = std::move(_items.back());
      _items.pop_back();
      return item;
    }
    return _createFunc();
  }
  void Return(std::unique_ptr<T> obj) override {
    if (_returnFunc) _returnFunc(*obj);
    std::lock_guard guard(_lock);
    if (_items.size() < _maxCapacity) _items.push_back(std::move(obj));
  }

 private:
  std::function<std::unique_ptr<T>()> _createFunc;
  std::function<void(T&)> _returnFunc;
  size_t _maxCapacity;
  std::mutex _lock;
  std::vector<std::unique_ptr<T>> _items;
};

}  // namespace DefaultImpl
}  // namespace Keelmoor
