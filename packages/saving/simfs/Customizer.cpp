/*
 * Supplies an exact and a case-blind way to compare and hash names; the two functions of a pair
 * must agree, because equal names with different hashes would miss each other in a hash table.
 */
#include "saving/simfs/Customizer.h"

#include <unicode/uchar.h>

#include "engine/core/text/Text.h"

namespace SimFS {

static size_t HashIgnoringCase(std::string_view name) {
  size_t hash = 0;
  for (const char *at = name.data(), *end = at + name.size(); at < end;)
    hash = hash * 31 + u_toupper(rt::NextCharacter(at, end));
  return hash;
}

constinit const NameComparer NameComparer::Ordinal{
    [](std::string_view a, std::string_view b) { return a == b; },
    [](std::string_view name) { return std::hash<std::string_view>()(name); }};
constinit const NameComparer NameComparer::IgnoreCase{rt::EqualsIgnoringCase, HashIgnoringCase};

}  // namespace SimFS
