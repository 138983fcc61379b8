#pragma once
#include <functional>
#include <vector>

#include "engine/core/Exception.h"

namespace SimFS {

template <class T>
class IObjectPool {
 public:
  virtual ~IObjectPool() = default;
  virtual T Get() = 0;
  virtual void Return(T item) = 0;
  virtual int GetMaxCapacity() const = 0;
  virtual void SetMaxCapacity(int value) = 0;
  virtual bool HasItem() const = 0;
  virtual void Clear() = 0;
};

// Keeps a bounded number of idle items and hands out the one that came back last. onDispose hears of those it lets go.
template <class T>
class CrudeObjectPool final : public IObjectPool<T> {
 public:
  using Callback = std::function<void(T&)>;

  explicit CrudeObjectPool(std::function<T()> onCreate, Callback onGet = {}, Callback onReturn = {},
                           Callback onDispose = {}, int maxCapacity = 1000)
      : _maxCapacity(maxCapacity), _onCreate(onCreate), _onGet(onGet), _onReturn(onReturn), _onDispose(onDispose) {
    if (!_onCreate) throw rt::NullReferenceException("onCreate");
  }

  T Get() override {
    T item = HasItem() ? TakeLast() : Create();
    if (_onGet) _onGet(item);
    return item;
  }
  void Return(T item) override {
    if (_onReturn) _onReturn(item);
    if (std::ssize(_list) < _maxCapacity)
      _list.push_back(std::move(item));
    else if (_onDispose)
      _onDispose(item);
  }
  int GetMaxCapacity() const override { return _maxCapacity; }
  void SetMaxCapacity(int value) override {
    if (value < 1) throw rt::ArgumentOutOfRangeException("value");
    _maxCapacity = value;
    for (; std::ssize(_list) > value; _list.pop_back())
      if (_onDispose) _onDispose(_list.back());
  }
  bool HasItem() const override { return !_list.empty(); }
  void Clear() override {
    if (_onDispose)
      for (T& item : _list) _onDispose(item);
    _list.clear();
  }

 private:
  T Create() {
    T item = _onCreate();
    if constexpr (requires { !item; })
      if (!item) throw rt::ArgumentNullException("item");
    return item;
  }
  T TakeLast() {
    T item = std::move(_list.back());
    _list.pop_back();
    return item;
  }

  int _maxCapacity;
  std::function<T()> _onCreate;
  Callback _onGet, _onReturn, _onDispose;
  std::vector<T> _list;
};

using IntListPool = IObjectPool<std::vector<int>>;

}  // namespace SimFS
