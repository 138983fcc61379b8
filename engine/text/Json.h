#pragma once
#include <string>
#include <string_view>

#include "engine/core/Box.h"
#include "engine/text/JsonValue.h"

// JSON for plain records: the public fields that their descriptions name, by exactly these names.
//
//   std::string text = rt::ToJson(settings, true);
//   Settings settings = rt::FromJson<Settings>(text);
//
// Reading keeps the defaults of what the text does not mention, passes over what the record does not know and leaves a
// field whose value is of another kind. Dates, versions and the like have no public fields and are not kept. Text that
// is no JSON throws a FormatException which tells where. Documents of unknown shape are read through JsonDocument.
namespace rt {

std::string ToJson(const Type& type, const void* value, bool indented);
void FillFromJson(std::string_view text, const Type& type, void* value);
void FillFromJson(const JsonValue& json, const Type& type, void* value);

template <class T>
std::string ToJson(const T& value, bool indented = false) {
  return ToJson(TypeOf<T>(), &value, indented);
}
template <class T>
T FromJson(std::string_view text) {
  T value{};
  FillFromJson(text, TypeOf<T>(), &value);
  return value;
}
// Writes over what a record or object already holds.
template <class T>
void FillFromJson(std::string_view text, T& value) {
  FillFromJson(text, TypeOf<T>(), &value);
}

// As plain values: std::vector<Box>, OrderedMap<std::string, Box>, std::string, int64_t, double, bool or none.
Box ToBox(const JsonValue& json);

}  // namespace rt
