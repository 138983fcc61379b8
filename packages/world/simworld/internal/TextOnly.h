#pragma once
#include "engine/core/Type.h"

namespace Kestrum::Nimbo::SimWorld {

// Tells whether authors have set something in the records of a value that has no binary form. Such records stay as text
// when a game is packed.
bool HasTextOnlyMembers(const rt::Type& type, const void* value);
template <class T>
bool HasTextOnlyMembers(const T& value) {
  return HasTextOnlyMembers(rt::TypeOf<T>(), &value);
}

}  // namespace Kestrum::Nimbo::SimWorld
