#pragma once
#include <optional>
#include <span>

#include "engine/core/Exception.h"

namespace Plainkit {

// Shows an array of somebody else, who must keep it as long. A view made by default has no array: it can be walked, but
// its count and items cannot be read.
template <class T>
class ReadOnlyArray {
 public:
  ReadOnlyArray() = default;
  explicit ReadOnlyArray(std::span<const T> arr) : _arr(arr) {}

  bool IsValid() const { return _arr.has_value(); }
  size_t GetCount() const { return GetArray().size(); }
  const T& operator[](size_t index) const {
    if (index >= GetCount()) throw rt::IndexOutOfRangeException("index " + std::to_string(index));
    return (*_arr)[index];
  }
  auto begin() const { return _arr.value_or(std::span<const T>()).begin(); }
  auto end() const { return _arr.value_or(std::span<const T>()).end(); }

 private:
  const std::span<const T>& GetArray() const {
    if (!_arr) throw rt::NullReferenceException();
    return *_arr;
  }
  std::optional<std::span<const T>> _arr;
};

}  // namespace Plainkit
