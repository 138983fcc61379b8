#pragma once
#include "engine/core/Box.h"

namespace Kestrum::App::Util {

// Tells whether it is a truth value, a character, a number, a decimal, a date-time or a text.
bool IsConvertible(const rt::Type& type);

// Turns one such value into another, the same in every language of the device. Throws FormatException for a text that
// does not fit, OverflowException for a number that does not, and InvalidCastException where there is no way.
rt::Box ChangeType(const rt::Box& value, const rt::Type& type);

// Returns the type that a box reports for a T: for a Ref or an optional that of what it holds.
const rt::Type& BoxedType(const rt::Type& type);

// Returns the box's value as a T, or the fallback for none. Throws InvalidCastException for another type.
template <class T>
T UnboxOr(const rt::Box& box, T fallback) {
  if (!box.IsEmpty()) rt::TypeOf<T>().Assign(&fallback, box);
  return fallback;
}
template <class T>
std::vector<T> UnboxAll(const std::vector<rt::Box>& boxes) {
  std::vector<T> values;
  for (const rt::Box& box : boxes) values.push_back(UnboxOr(box, T()));
  return values;
}

// Returns the text of the errors of preferences and configurations.
std::string CannotConvert(const rt::Box& value, const rt::Type& type);

}  // namespace Kestrum::App::Util
