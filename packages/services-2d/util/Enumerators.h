#pragma once
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"

// Sequences that are walked step by step, and adapters that convert or filter them on the way:
//
//   auto even = rt::New<FilterEnumeratorOf<int>>(rt::New<ListEnumerator<int>>(numbers), IsEven);
//   while (even->MoveNext()) Use(even->GetCurrent());
namespace Kestrum::App::Util {

template <class T>
class EnumeratorOf : public rt::Object {
  RT_LOCAL_OBJECT(EnumeratorOf)
  // Returns false at the end, where the current element stays the last one.
  virtual bool MoveNext() = 0;
  virtual void Reset() = 0;
  const T& GetCurrent() const { return _current; }

  // Walks to the end, and returns the elements on the way.
  std::vector<T> ToList() {
    std::vector<T> rest;
    while (MoveNext()) rest.push_back(_current);
    return rest;
  }

 protected:
  T _current{};
};

template <class T>
class ListEnumerator : public EnumeratorOf<T> {
  RT_LOCAL_OBJECT(ListEnumerator, EnumeratorOf<T>)
  explicit ListEnumerator(std::vector<T> items) : _items(std::move(items)) {}
  bool MoveNext() override {
    if (_next == _items.size()) return false;
    this->_current = _items[_next++];
    return true;
  }
  void Reset() override { _next = 0; }

 private:
  std::vector<T> _items;
  size_t _next = 0;
};

// What the adapters share: a wrapped enumerator and a function of its elements.
template <class TInput, class TOutput, class Result>
class EnumeratorAdapter : public EnumeratorOf<TOutput> {
 public:
  EnumeratorAdapter(rt::Ref<EnumeratorOf<TInput>> enumerator, rt::Delegate<Result(const TInput&)> function)
      : enumerator(std::move(enumerator)), _function(std::move(function)) {}
  void Reset() override { enumerator->Reset(); }
  // Resets the wrapped enumerator and lets go of it and of the function. Only the first call counts.
  void Dispose() {
    if (auto wrapped = std::exchange(enumerator, nullptr)) wrapped->Reset();
    _function = nullptr;
  }

 protected:
  // Untyped adapters leave what they wrapped as it is.
  ~EnumeratorAdapter() override {
    if constexpr (!std::is_same_v<TInput, rt::Box>) rt::Guarded([this] { Dispose(); });
  }

  rt::Ref<EnumeratorOf<TInput>> enumerator;
  rt::Delegate<Result(const TInput&)> _function;
};

template <class TInput, class TOutput>
class TransformEnumeratorOf : public EnumeratorAdapter<TInput, TOutput, TOutput> {
  RT_LOCAL_OBJECT(TransformEnumeratorOf, EnumeratorOf<TOutput>)
  using EnumeratorAdapter<TInput, TOutput, TOutput>::EnumeratorAdapter;
  bool MoveNext() override {
    if (!this->enumerator->MoveNext()) return false;
    this->_current = this->_function(this->enumerator->GetCurrent());
    return true;
  }
};

template <class T>
class FilterEnumeratorOf : public EnumeratorAdapter<T, T, bool> {
  RT_LOCAL_OBJECT(FilterEnumeratorOf, EnumeratorOf<T>)
  using EnumeratorAdapter<T, T, bool>::EnumeratorAdapter;
  bool MoveNext() override {
    while (this->enumerator->MoveNext()) {
      if (!this->_function(this->enumerator->GetCurrent())) continue;
      this->_current = this->enumerator->GetCurrent();
      return true;
    }
    return false;
  }
};

using TransformEnumerator = TransformEnumeratorOf<rt::Box, rt::Box>;
using FilterEnumerator = FilterEnumeratorOf<rt::Box>;

}  // namespace Kestrum::App::Util
