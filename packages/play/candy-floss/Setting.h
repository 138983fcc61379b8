#pragma once
#include <algorithm>

// An authored field m_Name with its getter and a setter that keeps it at or above a least value.
#define FLOSS_SETTING(Type, Name, initial, least) \
  Type m_##Name = initial;                        \
  Type Get##Name() const { return m_##Name; }     \
  void Set##Name(Type value) { m_##Name = std::max<Type>(value, least); }
