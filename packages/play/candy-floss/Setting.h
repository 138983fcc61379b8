#pragma once
#include <algorithm>

// An authored field m_Name with its getter and setter. What follows the name is its first value.
#define FLOSS_PROPERTY(Type, Name, ...)              \
 private:                                            \
  Type m_##Name{__VA_ARGS__};                        \
                                                     \
 public:                                             \
  const Type& Get##Name() const { return m_##Name; } \
  void Set##Name(Type value) { m_##Name = std::move(value); }

// The same for a number, whose setter keeps it at or above a least value.
#define FLOSS_SETTING(Type, Name, initial, least) \
 private:                                         \
  Type m_##Name = initial;                        \
                                                  \
 public:                                          \
  Type Get##Name() const { return m_##Name; }     \
  void Set##Name(Type value) { m_##Name = std::max<Type>(value, least); }
