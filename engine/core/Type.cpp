/*
 * Builds the run-time description of a type and answers from it: which bases it has, which member
 * bears a name, how a value is read, written, compared or turned into text. The constructor
 * flattens the tree of bases into one list, depth first, and look-ups walk that list, so a class
 * comes before its bases. Calls and casts start from an object's own type and follow the recorded
 * steps to the class that declares the member. Writes to fields end in Type::Assign, which checks
 * the type of the box.
 */
#include "engine/core/Type.h"

#include <charconv>
#include <cstring>

#include "engine/core/Box.h"
#include "engine/core/Exception.h"
#include "engine/core/Module.h"
#include "engine/core/TypeRegistry.h"
#include "engine/core/WithNumber.h"
#include "engine/core/text/Text.h"

namespace rt {

// Classes do not list Object among their ancestors, so GetBase, IsSubclassOf and Cast each handle
// it apart.
const Type& Object::StaticType() {
  static const Type type([] {
    Type::Init init;
    init.kind = Kind::Object;
    init.name = "Object";
    init.isAbstract = true;
    init.fromObject = [](Object* object) -> void* { return object; };
    return init;
  }());
  return type;
}

// Names and ancestors lie in a heap block behind a plain pointer, which keeps Type trivially
// destructible as the assertion demands.
Type::Type(const Init& init) : _init(init), _memory(new Memory), _module(Module::FindUnloadable(this)) {
  static_assert(std::is_trivially_destructible_v<Type>);
  std::string& fullName = _memory->fullName;
  fullName.reserve(init.name.size());
  for (std::string_view rest = init.name; !rest.empty();) {
    size_t end = rest.find("::");
    std::string_view part = rest.substr(0, end);
    if (!fullName.empty()) fullName += '.';
    fullName += part;
    rest = end == std::string_view::npos ? std::string_view() : rest.substr(end + 2);
  }
  // The views are taken only once the string is complete, since appending could move it. "A::B::C"
  // gives "A.B.C" and the name "C"; without a dot, rfind gives npos, and adding 1 wraps to 0, the
  // whole name.
  _fullName = fullName;
  _name = _fullName.substr(_fullName.rfind('.') + 1);
  // A code module may be the first to ask for a type of the platform; the text that it passed would go with it.
  _init.name = {};
  // The gaps between the members were copied from the stack, and could pass for pointers into a code module.
  const auto clear = [this](size_t from, size_t to) {
    std::memset(reinterpret_cast<char*>(&_init) + from, 0, to - from);
  };
  // This relies on the order of Init: a member put between `kind` and `name`, or after
  // `isInterface`, would be zeroed as if it were a gap.
  clear(offsetof(Init, kind) + sizeof(Kind), offsetof(Init, name));
  clear(offsetof(Init, isInterface) + sizeof(bool), sizeof(Init));
  if (_module) _module->Add(*this);
  if (init.kind != Kind::Object && init.kind != Kind::Record) return;

  // Room for all, because thousands of types are described when the first one is looked up by name.
  size_t most = 1;
  // An upper bound, as a base reached twice is counted twice but added once. If D has bases B and
  // C, which both have A, this gives 1 + 2 + 2 = 5 for four entries.
  for (const Member& line : init.members) {
    for (const Member* base = &line; base && base->kind == MemberKind::Base; base = base->more)
      most += base->type()._ancestors.size();
  }
  _memory->ancestors.reserve(most);
  AddAncestor({this, 0, nullptr});
}

// Adds an entry and then, recursively, its bases, which record its index as their heir. For that D
// the list is D, B (heir 0), A (heir 1), C (heir 0); A is skipped when C names it again.
void Type::AddAncestor(const Ancestor& ancestor) {
  size_t heir = _ancestors.size();
  _memory->ancestors.push_back(ancestor);
  // Renewed after each addition, because IsSubclassOf below reads this span to find what is
  // already listed.
  _ancestors = _memory->ancestors;
  for (const Member& line : ancestor.type->_init.members) {
    if (line.kind == MemberKind::None) _isMarked = true;
    for (const Member* base = &line; base && base->kind == MemberKind::Base; base = base->more) {
      if (!IsSubclassOf(base->type())) AddAncestor({&base->type(), heir, base->up});
    }
  }
}

Module& Type::GetModule() const { return _module ? *_module : Module::Platform(); }

const Type* Type::GetBase() const {
  for (const Ancestor& ancestor : _ancestors) {
    if (ancestor.type != this && !ancestor.type->IsInterface()) return ancestor.type;
  }
  // Reached when no ancestor but the type itself is a class: a type with `fromObject` then has
  // Object as its base, and Object has none.
  return _init.fromObject && this != &Object::StaticType() ? &Object::StaticType() : nullptr;
}

bool Type::IsSubclassOf(const Type& base) const {
  for (const Ancestor& ancestor : _ancestors) {
    if (ancestor.type == &base) return true;
  }
  return &base == &Object::StaticType() && _init.kind == Kind::Object;
}

const char* Type::Find(const Tag& tag) const {
  // Spares unmarked types the walk over all members of all bases.
  if (!_isMarked) return nullptr;
  for (const Ancestor& ancestor : _ancestors) {
    for (const Member& line : ancestor.type->_init.members) {
      if (line.kind != MemberKind::None) continue;
      if (const char* text = line.Find(tag)) return text;
    }
  }
  return nullptr;
}

Type::Found Type::FindMember(std::string_view name, MemberKind kind) const {
  for (const Ancestor& ancestor : _ancestors) {
    for (const Member& line : ancestor.type->_init.members) {
      if (line.kind == kind && line.name == name) return {&line, ancestor.type};
    }
  }
  return {};
}

// Methods of objects are sought through all bases before static ones, so an inherited object
// method wins over a static one of the class itself.
Type::Found Type::FindMethod(std::string_view name) const {
  Found found = FindMember(name, MemberKind::Method);
  return found ? found : FindMember(name, MemberKind::StaticMethod);
}

// Recurses down the heirs to the class itself, then applies the steps on the way back. For A above
// it is up of A on (up of B on self).
void* Type::Climb(void* self, size_t ancestor) const {
  return ancestor == 0 ? self : _ancestors[ancestor].up(Climb(self, _ancestors[ancestor].heir));
}

void* Type::Adjust(void* self, const Type& to) const {
  for (size_t i = 0; i < _ancestors.size(); ++i) {
    if (_ancestors[i].type == &to) return Climb(self, i);
  }
  return nullptr;
}

// The object must not be null. `fromObject` first turns it into a pointer to its own class, where
// the steps of Adjust begin.
void* Type::Cast(Object* object, const Type& to) {
  if (&to == &Object::StaticType()) return object;
  const Type& own = object->GetType();
  return own.Adjust(own._init.fromObject(object), to);
}

Box Type::Invoke(Object& object, std::string_view method, std::span<Box> arguments) {
  const Type& type = object.GetType();
  Found found = type.FindMethod(method);
  if (!found) throw MissingMemberException(std::string(type.GetFullName()) + " has no method " + std::string(method));
  // The pointer must be that of the declaring class, not of the object's own, because `invoke`
  // takes `self` as such.
  return found->invoke(Cast(&object, *found.owner), arguments);
}

Ref<Object> Type::Make() const {
  if (!_init.make) throw NotSupportedException("cannot make a " + _memory->fullName + " without arguments");
  return _init.make();
}

const Type* Type::Find(std::string_view fullName) { return TypeRegistry::Find(fullName); }

std::vector<const Type*> Type::FindSubclasses(const Type& base) {
  std::vector<const Type*> result;
  for (const Type* type : TypeRegistry::All()) {
    if (type != &base && type->IsSubclassOf(base)) result.push_back(type);
  }
  return result;
}

// Tags are compared by the text of their names, so two Tag objects of the same name are one mark.
// With() fills the places from the front, so the first null ends the search.
const char* Member::Find(const Tag& tag) const {
  for (size_t i = 0; i < std::size(tags) && tags[i]; ++i) {
    if (std::string_view(tags[i]->name) == tag.name) return tagTexts[i];
  }
  return nullptr;
}

void* Member::AddressIn(void* self) const {
  if (kind == MemberKind::Field) return static_cast<char*>(self) + offset;
  return kind == MemberKind::StaticField ? address : nullptr;
}

Box Member::Get(const void* self) const {
  if (void* place = AddressIn(const_cast<void*>(self))) return Box(type(), place);
  if (!get) throw NotSupportedException(std::string(name) + " has no value");
  return get(self);
}

void Member::Set(void* self, const Box& value) const {
  void* place = AddressIn(self);
  // Checked before anything is written. Methods and bases have neither a place nor a `set`, so
  // they are refused here too.
  if (readOnly || (!place && !set)) throw NotSupportedException(std::string(name) + " cannot be written");
  if (!place) return set(self, value);
  try {
    type().Assign(place, value);
  } catch (const InvalidCastException& error) {
    throw InvalidCastException(std::string(name) + ": " + error.GetMessage());
  }
}

void Type::Assign(void* place, const Box& value) const {
  const ContainerOps& container = _init.container;
  switch (GetKind()) {
    case Kind::Ref:
    case Kind::WeakRef:
      // A box that holds something other than an object is refused, as is an object that `set`
      // turns down; both end in the exception below.
      if ((value.IsEmpty() || value.GetObject()) && container.set(place, value.GetObject())) return;
      break;
    case Kind::Optional:
      if (value.IsEmpty()) return container.resize(place, 0);
      // Tested before the resize, so that a refused value leaves the optional as it was.
      if (value.GetType() != &container.element()) break;
      container.resize(place, 1);
      return container.element().GetOps().assign(container.at(place, 0), value.GetData());
    case Kind::Box: *static_cast<Box*>(place) = value; return;
    default:
      // Types must be identical, with no conversion between numbers: a boxed Int32 is not written
      // to an Int64.
      if (value.GetType() == this && _init.ops.assign) return _init.ops.assign(place, value.GetData());
  }
  throw InvalidCastException("cannot write " + std::string(value.GetType() ? value.GetType()->GetFullName() : "none") +
                             " to a " + std::string(_fullName));
}

// The element type of an enumeration is the integer under it. An unsigned 64-bit value above the
// range of int64_t comes out negative.
int64_t EnumNumber(const Type& type, const void* value) {
  int64_t number = 0;
  WithNumber(type.GetContainer().element().GetKind(), value, [&](const auto& own) { number = int64_t(own); });
  return number;
}

std::string EnumText(const Type& type, const void* value) {
  const int64_t number = EnumNumber(type, value);
  // The first entry wins where several share a value. Combined flags without an entry of their own
  // come out as a number: 3 gives "3" when only 1 and 2 are named.
  for (const EnumValue& entry : type.GetValues()) {
    if (entry.value == number) return entry.name;
  }
  return std::to_string(number);
}

// Names go first, then lists, then numbers, and a number need not belong to an entry. With A = 1,
// "A, 4" gives 1 | 4 = 5.
std::optional<int64_t> EnumNumber(const Type& type, std::string_view text, bool ignoreCase) {
  text = Trim(text);
  for (const EnumValue& entry : type.GetValues()) {
    if (ignoreCase ? EqualsIgnoringCase(entry.name, text) : entry.name == text) return entry.value;
  }
  if (text.find(',') != std::string_view::npos) {
    int64_t flags = 0;
    // `<=` lets a trailing comma yield a last empty piece; unless an entry has an empty name, that
    // piece fails and the whole text with it.
    for (size_t start = 0; start <= text.size();) {
      size_t end = std::min(text.find(',', start), text.size());
      std::optional<int64_t> flag = EnumNumber(type, text.substr(start, end - start), ignoreCase);
      if (!flag) return std::nullopt;
      flags |= *flag;
      start = end + 1;
    }
    return flags;
  }
  int64_t number = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The number must fill the whole text: "12x" gives nothing, nor does one that overflows int64_t.
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

namespace detail {

// Compares by position, so maps with the same entries in another order differ. Items whose type
// has no `equals` count as unequal, even to themselves.
bool EqualContainers(const Type& type, const void* a, const void* b) {
  const ContainerOps& ops = type.GetContainer();
  auto equal = [](const Type& item, const void* x, const void* y) {
    return item.GetOps().equals && item.GetOps().equals(x, y);
  };
  size_t size = ops.size(a);
  if (size != ops.size(b)) return false;
  for (size_t i = 0; i < size; ++i) {
    if (ops.keyAt && !equal(ops.key(), ops.keyAt(a, i), ops.keyAt(b, i))) return false;
    if (!equal(ops.element(), ops.at(const_cast<void*>(a), i), ops.at(const_cast<void*>(b), i))) return false;
  }
  return true;
}

}  // namespace detail

// Each description is a static local, built at the first call and the same object from then on,
// which lets types be compared by address.
#define RT_BUILT_IN(T, KIND, NAME)                                                     \
  const Type& TypeResolver<T>::Get() {                                                 \
    static const Type type([] {                                                        \
      auto init = detail::MakeInit<T>(Kind::KIND, NAME);                               \
      init.ops = detail::MakeComparableOps<T>();                                       \
      return init;                                                                     \
    }());                                                                              \
    return type;                                                                       \
  }
// Box bears the same name as the class Object but is another description, so the name alone does
// not tell them apart.
RT_BUILT_IN(bool, Bool, "Boolean")
RT_BUILT_IN(char16_t, Char, "Char")
RT_BUILT_IN(int8_t, Int8, "SByte")
RT_BUILT_IN(uint8_t, UInt8, "Byte")
RT_BUILT_IN(int16_t, Int16, "Int16")
RT_BUILT_IN(uint16_t, UInt16, "UInt16")
RT_BUILT_IN(int32_t, Int32, "Int32")
RT_BUILT_IN(uint32_t, UInt32, "UInt32")
RT_BUILT_IN(int64_t, Int64, "Int64")
RT_BUILT_IN(uint64_t, UInt64, "UInt64")
RT_BUILT_IN(float, Float, "Single")
RT_BUILT_IN(double, Double, "Double")
RT_BUILT_IN(std::string, String, "String")
RT_BUILT_IN(Box, Box, "Object")

}  // namespace rt
