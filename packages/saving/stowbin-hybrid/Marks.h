#pragma once
#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

// What a description says for a type to have a binary form. Nothing else is written for a record:
//
//   RT_CLASS(ISlotIOConf, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
//   RT_CLASS(SelfSlotIOConf, RT_BASES(ISlotIOConf), STOWBIN_RECORD, STOWBIN_TAG(ISlotIOConf, 4));
//   RT_CLASS(SlotConf, STOWBIN_RECORD, STOWBIN_FIELD(0, ioConf), STOWBIN_FIELD(2, index), RT_FIELD(notSaved));
//   RT_CLASS(SlotGroupConf, STOWBIN_RECORD, STOWBIN_FIELD(0, slots).With(Stowbin::Array));
//
// A member may be
// - a number, a bool, an enumeration, a DateTime, or a struct of only such (vectors are), which needs no mark and
//   is written as its memory image, with zeros for padding, even when it has one;
// - a std::string, std::vector, std::array or rt::OrderedMap. In a std::optional they can be absent; without one,
//   "absent" in the data reads as empty;
// - a marked struct, or a Ref to a marked class or union;
// - a Ref or WeakRef to an engine object (see scene-objects/SerializeContext.h);
// - an rt::Box that is empty or holds a bool, a number, a text, a DateTime, a vector, a quaternion or a colour.
//
// Marks on a class are not inherited; the orders of its fields are.
namespace Stowbin {

// On a class or struct: the count of its slots, the length of each, then the members. Readers that know more or fewer
// members than the writer still read what both know.
extern const rt::Tag VersionTolerant;
// On a class or struct: the count of its members, then the members, whose orders have no gaps. Data may have fewer.
extern const rt::Tag ObjectForm;
// On a class that exists to share one collection, its field of order 0: a Ref to it is written as that collection.
extern const rt::Tag SharedCollection;
// On an interface or base class: a union of just the classes that carry a STOWBIN_TAG for it.
extern const rt::Tag ClosedUnion;
// On a field that is a std::vector or shares one: where it is as long as the data, its items are filled in place
// instead of replaced.
extern const rt::Tag Array;
extern const rt::Tag Order;
extern const rt::Tag UnionTag;

// A mark on a class that names another type.
template <class T>
constexpr rt::Member MarkWithType(const rt::Tag& tag, const char* text = "") {
  rt::Member mark = rt::Member().With(tag, text);
  mark.type = &rt::TypeOf<T>;
  return mark;
}

#define STOWBIN_RECORD RT_MARK(::Stowbin::VersionTolerant)
// A field with the number of its slot, from 0 to 248. Authors can also write it as content text, where a component
// holds the record by reference, and copying that component copies the record.
#define STOWBIN_FIELD(order, field) \
  RT_FIELD(field).With(::Stowbin::Order, #order).With(::rt::Serialized).With(::rt::ByReference)
// Makes the class a built-in member of a union of the same module. Games extend the platform's unions through loaders.
#define STOWBIN_TAG(Union, tag) ::Stowbin::MarkWithType<Union>(::Stowbin::UnionTag, #tag)

namespace Hybrid {
// On an interface or base class: a union to which loaders can add members.
extern const rt::Tag UnloadableUnionAttribute;
// The following only document, for tools. The type and the text of the mark are given in brackets.
extern const rt::Tag UnloadableUnionFormatterAttribute;       // (FormatterType)
extern const rt::Tag UnloadableUnionFormatterAddAttribute;    // (UnionType, UnionTag)
extern const rt::Tag UnloadableUnionLoaderAssemblyAttribute;  // (LoaderType)
extern const rt::Tag UnloadableUnionLoaderMainAttribute;      // (GroupID)
}  // namespace Hybrid

namespace SceneObjectFormatting {
extern const rt::Tag MPSerializableAttribute;       // on an engine object with binary fields (UseDataLibrary)
extern const rt::Tag MPSerializeFieldAttribute;     // on each such field
extern const rt::Tag EditorRegisterStowbinLibaray;  // (Type, Name) of a data library
}  // namespace SceneObjectFormatting

}  // namespace Stowbin
