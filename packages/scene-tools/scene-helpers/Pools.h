#pragma once
#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"

#include "foundation/union/MonoSingleton.h"
#include "rendering/corvane/core/CollectionExtensions.h"

namespace App::Main {

// Objects to use again. Main thread only.
template <class T>
class Pool {
 public:
  using Element = rt::Ref<T>;
  explicit Pool(rt::Action<const Element&> actionOnGet = {}, rt::Action<const Element&> actionOnRecycle = {})
      : _actionOnGet(std::move(actionOnGet)), _actionOnRecycle(std::move(actionOnRecycle)) {}

  // These count the elements that were made, those that are out, and those that wait.
  int32_t GetCount() const { return _count; }
  int32_t GetActiveCount() const { return _count - GetInactiveCount(); }
  int32_t GetInactiveCount() const { return int32_t(_stack.size()); }

  // Returns the element that was recycled last, or a new one.
  Element Get() {
    if (_stack.empty()) {
      _stack.push_back(rt::New<T>());
      ++_count;
    }
    const Element element = std::move(_stack.back());
    _stack.pop_back();
    if (_actionOnGet) _actionOnGet(element);
    return element;
  }
  // Throws for the element that was recycled last; one that lies deeper is not noticed.
  void Recycle(Element element) {
    if (!_stack.empty() && _stack.back() == element)
      throw rt::Exception("Internal error. Trying to destroy object that is already released to pool.");
    if (_actionOnRecycle) _actionOnRecycle(element);
    _stack.push_back(std::move(element));
  }
  void Clear() {
    _stack.clear();
    _count = 0;
  }

 private:
  std::vector<Element> _stack;
  const rt::Action<const Element&> _actionOnGet, _actionOnRecycle;
  int32_t _count = 0;
};

// Empty lists that keep the room they had. Main thread only.
template <class T>
class ListPool {
 public:
  static std::vector<T> Get() {
    if (_lists.empty()) return {};
    std::vector<T> list = std::move(_lists.back());
    _lists.pop_back();
    return list;
  }
  static void Recycle(std::vector<T>&& list) {
    list.clear();
    _lists.push_back(std::move(list));
  }

 private:
  static inline std::vector<std::vector<T>> _lists;
};

// The base of components of which there is one, on an object that is named by the class's full name.
template <class T>
class MonoSingleton : public ::Kestrum::Zaziv::MonoSingleton<T, &rt::Type::GetFullName> {};

namespace ArrayUtils {
using ::Corvane::GenericArrayExtension::Random;
}

}  // namespace App::Main
