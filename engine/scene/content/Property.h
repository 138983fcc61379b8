#pragma once
#include <algorithm>
#include <limits>

// An authored field m_Name with its getter and setter. What follows the name is its first value.
#define AUTHORED_PROPERTY(Type, Name, ...)           \
 private:                                            \
  Type m_##Name{__VA_ARGS__};                        \
                                                     \
 public:                                             \
  const Type& Get##Name() const { return m_##Name; } \
  void Set##Name(Type value) { m_##Name = std::move(value); }

// The same for a number, whose setter keeps it within its limits: the least value, and the greatest if there is one.
#define AUTHORED_SETTING(Type, Name, initial, ...) \
 private:                                          \
  Type m_##Name = initial;                         \
                                                   \
 public:                                           \
  Type Get##Name() const { return m_##Name; }      \
  void Set##Name(Type value) { m_##Name = ::rt::KeepWithin<Type>(value, __VA_ARGS__); }

namespace rt {

template <class T>
T KeepWithin(T value, T least,
             T most = std::numeric_limits<T>::has_infinity ? std::numeric_limits<T>::infinity()
                                                           : std::numeric_limits<T>::max()) {
  return std::clamp(value, least, most);
}

}  // namespace rt
