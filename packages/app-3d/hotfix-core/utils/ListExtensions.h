/*
 * Searches vectors with a predicate and copies them, optionally converting each element. HasItem
 * and FindItem both go through IndexOf, which stops at the first match, so they agree on which
 * element counts. The list passed in is not changed.
 */
#pragma once
#include <vector>

namespace Hotfix::Core {

// Searches and copies of lists.
class IListExtensions {
 public:
  // -1 when no element is like that.
  template <class T, class Predicate>
  static int IndexOf(const std::vector<T>& list, Predicate predicate) {
    for (size_t i = 0, count = list.size(); i < count; ++i) {
      if (predicate(list[i])) return int(i);
    }
    return -1;
  }
  template <class T, class Predicate>
  static bool HasItem(const std::vector<T>& list, Predicate predicate) {
    return IndexOf(list, predicate) >= 0;
  }
  // The type's default when there is none.
  template <class T, class Predicate>
  static T FindItem(const std::vector<T>& list, Predicate predicate) {
    int index = IndexOf(list, predicate);
    // A found element equal to T() looks like no match: in {0, 5}, searching for 0 gives 0, and so
    // does searching for 7.
    return index < 0 ? T() : list[index];
  }
  template <class T>
  static std::vector<T> ToArray(const std::vector<T>& list) {
    return list;
  }
  template <class T, class Convert>
  static auto ToArray(const std::vector<T>& list, Convert convert) {
    // The call inside decltype is not evaluated, so an empty list is fine. The converter must
    // return by value, as a vector cannot hold references.
    std::vector<decltype(convert(list[0]))> result;
    result.reserve(list.size());
    for (const T& item : list) result.push_back(convert(item));
    return result;
  }
};

// The same by other names.
class IReadOnlyListExtensions {
 public:
  static int IndexOfReadOnly(const auto& list, auto predicate) { return IListExtensions::IndexOf(list, predicate); }
  static bool HasItemReadOnly(const auto& list, auto predicate) { return IListExtensions::HasItem(list, predicate); }
  static auto FindItemReadOnly(const auto& list, auto predicate) { return IListExtensions::FindItem(list, predicate); }
  static auto ToArrayReadOnly(const auto& list, auto... convert) { return IListExtensions::ToArray(list, convert...); }
};

}  // namespace Hotfix::Core
