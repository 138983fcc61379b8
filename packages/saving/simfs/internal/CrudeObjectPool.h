/*
 * Recycles items that are costly to build. Get takes an idle item or calls onCreate, then passes
 * it to onGet; Return passes an item to onReturn and then stores it or lets it go. The pool keeps
 * no record of the items it has handed out.
 */
#pragma once
#include <functional>
#include <vector>

#include "engine/core/Exception.h"

namespace SimFS {

// Keeps a bounded number of idle items and hands out the one that came back last. onDispose hears of those it lets go.
template <class T>
class CrudeObjectPool {
 public:
  using Callback = std::function<void(T&)>;

  explicit CrudeObjectPool(std::function<T()> onCreate, Callback onGet = {}, Callback onReturn = {},
                           Callback onDispose = {}, int maxCapacity = 1000)
      : _maxCapacity(maxCapacity), _onCreate(onCreate), _onGet(onGet), _onReturn(onReturn), _onDispose(onDispose) {
    if (!_onCreate) throw rt::NullReferenceException("onCreate");
  }

  T Get() {
    T item = HasItem() ? TakeLast() : Create();
    if (_onGet) _onGet(item);
    return item;
  }
  void Return(T item) {
    // Runs before the capacity check, so an item that finds the pool full sees onReturn and then
    // onDispose.
    if (_onReturn) _onReturn(item);
    if (std::ssize(_list) < _maxCapacity)
      _list.push_back(std::move(item));
    else if (_onDispose)
      _onDispose(item);
  }
  int GetMaxCapacity() const { return _maxCapacity; }
  void SetMaxCapacity(int value) {
    if (value < 1) throw rt::ArgumentOutOfRangeException("value");
    _maxCapacity = value;
    // Trims from the back: with 5 idle items and a value of 3, the two that came back last go.
    for (; std::ssize(_list) > value; _list.pop_back())
      if (_onDispose) _onDispose(_list.back());
  }
  bool HasItem() const { return !_list.empty(); }
  void Clear() {
    if (_onDispose)
      for (T& item : _list) _onDispose(item);
    _list.clear();
  }

 private:
  T Create() {
    T item = _onCreate();
    // Compiled only for types that have operator!, such as pointers; a std::vector<int> goes
    // unchecked.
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

template <class T>
using IObjectPool = CrudeObjectPool<T>;
using IntListPool = IObjectPool<std::vector<int>>;

}  // namespace SimFS
