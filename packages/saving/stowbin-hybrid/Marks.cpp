/*
 * Defines the tags with which type descriptions ask for a binary form, and two helpers that read
 * such marks. One tells whether a class itself carries a tag; the other turns the text of a mark,
 * such as the number that STOWBIN_FIELD makes of its order, into a checked integer.
 */
#include "saving/stowbin-hybrid/Marks.h"

#include <algorithm>
#include <charconv>

#include "saving/stowbin-hybrid/internal/Formatter.h"

namespace Stowbin {

const rt::Tag VersionTolerant{"Stowbin.VersionTolerant"};
const rt::Tag ObjectForm{"Stowbin.ObjectForm"};
const rt::Tag SharedCollection{"Stowbin.SharedCollection"};
const rt::Tag ClosedUnion{"Stowbin.ClosedUnion"};
const rt::Tag Array{"Stowbin.Array"};
const rt::Tag Order{"Stowbin.Order"};
const rt::Tag UnionTag{"Stowbin.UnionTag"};
const rt::Tag Hybrid::UnloadableUnionAttribute{"UnloadableUnion"};
const rt::Tag Hybrid::UnloadableUnionFormatterAttribute{"UnloadableUnionFormatter"};
const rt::Tag Hybrid::UnloadableUnionFormatterAddAttribute{"UnloadableUnionFormatterAdd"};
const rt::Tag Hybrid::UnloadableUnionLoaderAssemblyAttribute{"UnloadableUnionLoaderAssembly"};
const rt::Tag Hybrid::UnloadableUnionLoaderMainAttribute{"UnloadableUnionLoaderMain"};
const rt::Tag SceneObjectFormatting::MPSerializableAttribute{"MPSerializable"};
const rt::Tag SceneObjectFormatting::MPSerializeFieldAttribute{"MPSerializeField"};
const rt::Tag SceneObjectFormatting::EditorRegisterStowbinLibaray{"EditorRegisterStowbinLibaray"};

// Looks at the type's own members alone, so a mark on a base class does not count. The kind is
// compared because fields carry tags too, and a tagged field must not pass for a mark on the
// class.
bool Internal::HasOwnMark(const rt::Type& type, const rt::Tag& tag) {
  return std::ranges::any_of(type.GetOwnMembers(), [&](const rt::Member& line) {
    return line.kind == rt::MemberKind::None && line.Find(tag);
  });
}

int Internal::NumberOfMark(const rt::Type& type, std::string_view text, int max) {
  // Stays -1 where from_chars finds no digits or a number too big for an int, so the range check
  // below catches both. Text after the digits, as in "4x", shows in `end` instead.
  int number = -1;
  const char* end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
  if (end != text.data() + text.size() || number < 0 || number > max)
    Fail(fmt::format("{} is marked with {}, which is no number from 0 to {}", type.GetFullName(), text, max));
  return number;
}

}  // namespace Stowbin
