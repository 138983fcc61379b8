/*
 * Keeps property values and keywords in vectors sorted by id, so that lookups are binary searches
 * and two sets with the same content compare equal whatever the order of the calls. The global
 * sets are created on first use and emptied together.
 */
#include "engine/graphics/ShaderValues.h"

#include "engine/core/StateReset.h"

namespace rt {

static bool Before(const ShaderValues::Entry& entry, int id) { return entry.id < id; }

void ShaderValues::Set(PropertyId id, ShaderValue value) {
  auto at = std::lower_bound(_entries.begin(), _entries.end(), id.value, Before);
  // An id occurs once at most: a second Set replaces the value, even by one of another type.
  if (at != _entries.end() && at->id == id.value)
    at->value = std::move(value);
  else
    _entries.insert(at, {id.value, std::move(value)});
}
const ShaderValue* ShaderValues::Find(PropertyId id) const {
  auto at = std::lower_bound(_entries.begin(), _entries.end(), id.value, Before);
  // The pointer goes into the vector, so it holds only until entries are added or removed.
  return at != _entries.end() && at->id == id.value ? &at->value : nullptr;
}
bool ShaderValues::Remove(PropertyId id) {
  return std::erase_if(_entries, [&](const Entry& entry) { return entry.id == id.value; }) > 0;
}

void KeywordSet::Enable(PropertyId keyword) {
  auto at = std::lower_bound(_ids.begin(), _ids.end(), keyword.value);
  // Enabling a keyword twice leaves one entry.
  if (at == _ids.end() || *at != keyword.value) _ids.insert(at, keyword.value);
}
void KeywordSet::Disable(PropertyId keyword) { std::erase(_ids, keyword.value); }
bool KeywordSet::Contains(PropertyId keyword) const {
  return std::binary_search(_ids.begin(), _ids.end(), keyword.value);
}

ShaderValues& ShaderGlobals::GetValues() {
  static ShaderValues values;
  return values;
}
KeywordSet& ShaderGlobals::GetKeywords() {
  static KeywordSet keywords;
  return keywords;
}
void ShaderGlobals::Clear() {
  GetValues().Clear();
  GetKeywords().Clear();
}

// Registers the clearing of the globals when the program starts.
static const StateReset reset(&ShaderGlobals::Clear);

}  // namespace rt
