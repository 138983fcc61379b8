#pragma once
#include <vector>

#include "foundation/plainkit/LiveRange.h"

namespace Plainkit {

// Shows a growable list of somebody else, who must keep it as long. A view made by default has no list and cannot be
// read.
template <class T>
class ReadOnlyList {
 public:
  ReadOnlyList() = default;
  explicit ReadOnlyList(const std::vector<T>& list) : _list(&list) {}

  bool IsValid() const { return _list; }
  size_t GetCount() const { return GetList().size(); }
  decltype(auto) operator[](size_t index) const {
    if (index >= GetCount()) throw rt::ArgumentOutOfRangeException("index");
    return (*_list)[index];
  }
  auto begin() const { return LiveRange(GetList()).begin(); }
  auto end() const { return LiveRange(GetList()).end(); }

 private:
  const std::vector<T>& GetList() const {
    if (!_list) throw rt::NullReferenceException();
    return *_list;
  }
  const std::vector<T>* _list = nullptr;
};

}  // namespace Plainkit
