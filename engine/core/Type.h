#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "engine/core/Object.h"

// What the program knows of a type at run time: its names, bases, members and how to make, copy and compare values.
// JSON, binary records, authored scenes, field injection, Lua and look-ups by name are all served from it. Classes are
// described once, in their .cpp file, with RT_CLASS of engine/core/Describe.h.
namespace rt {

class Box;
class Module;
class Type;
template <class K, class V>
class OrderedMap;

using TypeFn = const Type& (*)();

enum class Kind : uint8_t {
  Bool, Char, Int8, UInt8, Int16, UInt16, Int32, UInt32, Int64, UInt64, Float, Double, String, Enum,
  Record,    // a plain struct, held by value
  Object,    // a class made by New, or an interface
  Ref, WeakRef, Optional, List, Map, Box,
  Opaque,    // can be stored and passed on, not looked into
};

// A mark on a type or member, as `.With(KSJsonIgnore)`; it may carry a text.
struct Tag {
  const char* name;
};

// How values of a type are handled. Absent functions are things that the type cannot do.
struct ValueOps {
  void (*construct)(void* to) = nullptr;
  void (*copy)(void* to, const void* from) = nullptr;  // constructs
  void (*move)(void* to, void* from) = nullptr;        // constructs
  void (*assign)(void* to, const void* from) = nullptr;
  void (*destroy)(void* value) = nullptr;
  bool (*equals)(const void* a, const void* b) = nullptr;
  // For records with a ToText(format): what logs and composite formats show.
  std::string (*text)(const void* value, std::string_view format) = nullptr;
};

// What containers, references and optionals add. `element` is the item's, the target's or the value's type.
struct ContainerOps {
  TypeFn element = nullptr;
  TypeFn key = nullptr;
  size_t (*size)(const void* container) = nullptr;
  void (*resize)(void* container, size_t size) = nullptr;
  void* (*at)(void* container, size_t index) = nullptr;         // item, or value of a map's entry; null: absent optional
  const void* (*keyAt)(const void* map, size_t index) = nullptr;
  void* (*insert)(void* map, const void* key) = nullptr;        // the value of that key, made where it is missing
  Object* (*get)(const void* ref) = nullptr;                    // a reference's object
  bool (*set)(void* ref, Object* object) = nullptr;             // false: the object is of another class
  size_t fixedSize = 0;                                         // of an array that cannot grow
};

enum class MemberKind : uint8_t { None, Base, Field, StaticField, Property, Method, StaticMethod, Constructor };

// One line of a description. Made by the RT_ macros as a constant.
struct Member {
  MemberKind kind = MemberKind::None;
  bool hidden = false;     // private or protected in the system's own terms
  bool readOnly = false;
  const char* name = "";
  const char* formerName = nullptr;
  size_t offset = 0;                        // of a field
  void* address = nullptr;                  // of a static field
  TypeFn type = nullptr;                    // of a field or property, a method's result (null: none), a base
  const TypeFn* parameters = nullptr;
  size_t parameterCount = 0;
  void* (*up)(void* self) = nullptr;        // from the class to this base
  Box (*get)(const void* self) = nullptr;   // of a property
  void (*set)(void* self, const Box& value) = nullptr;
  Box (*invoke)(void* self, std::span<Box> arguments) = nullptr;
  const Tag* tags[5] = {};
  const char* tagTexts[5] = {};
  const Member* more = nullptr;             // further bases of one RT_BASES

  constexpr Member With(const Tag& tag, const char* text = "") const {
    Member copy = *this;
    int count = 0;
    while (copy.tags[count]) ++count;  // a sixth mark does not compile
    copy.tags[count] = &tag;
    copy.tagTexts[count] = text;
    return copy;
  }
  constexpr Member As(const char* givenName) const {
    Member copy = *this;
    copy.name = givenName;
    return copy;
  }
  constexpr Member Formerly(const char* oldName) const {
    Member copy = *this;
    copy.formerName = oldName;
    return copy;
  }
  constexpr Member Hidden() const {
    Member copy = *this;
    copy.hidden = true;
    return copy;
  }
  constexpr Member ReadOnly() const {
    Member copy = *this;
    copy.readOnly = true;
    return copy;
  }

  // The text that the tag carries here ("" without one), or null where the member does not have it.
  const char* Find(const Tag& tag) const;
  const Type& GetType() const { return type(); }
  // `self` points to the class that declares the member (see Type::Adjust); it is ignored by static members.
  Box Get(const void* self) const;
  void Set(void* self, const Box& value) const;
  // A field's own place in memory, null for a property.
  void* AddressIn(void* self) const;
};

struct EnumValue {
  const char* name;
  int64_t value;
};

// What a part of the engine has worked out about a type and keeps with it, so that it goes with the type's module.
class TypeNote {
 public:
  virtual ~TypeNote() = default;
};

class Type {
 public:
  struct Ancestor {
    const Type* type;
    size_t heir;              // the ancestor that names this one as its base
    void* (*up)(void* heir);  // virtual bases have no fixed place, so the way there is a call
  };
  struct Init {
    Kind kind = Kind::Opaque;
    std::string_view name;  // as written in C++: A::B::C
    size_t size = 0;
    size_t alignment = 1;
    ValueOps ops;
    ContainerOps container;
    std::span<const Member> members;
    std::span<const EnumValue> values;
    void* (*fromObject)(Object*) = nullptr;   // from the object's start to the class
    Ref<Object> (*make)() = nullptr;          // without arguments; absent for abstract classes
    bool isAbstract = false;
    bool isInterface = false;
  };
  // Descriptions are static and have no destructor: objects may ask for theirs until the process ends. One that lies in
  // a code module belongs to it and goes with it.
  explicit Type(const Init& init);
  Type(const Type&) = delete;

  Kind GetKind() const { return _init.kind; }
  // "StageConf" and "Kestrum.Nimbo.StageConf".
  std::string_view GetName() const { return _name; }
  std::string_view GetFullName() const { return _fullName; }
  size_t GetSize() const { return _init.size; }
  size_t GetAlignment() const { return _init.alignment; }
  Module& GetModule() const;
  // It lies in a code module that can be unloaded.
  bool IsUnloadable() const { return _module; }
  const ValueOps& GetOps() const { return _init.ops; }
  const ContainerOps& GetContainer() const { return _init.container; }
  bool IsAbstract() const { return _init.isAbstract; }
  bool IsInterface() const { return _init.isInterface; }
  bool IsNumber() const { return GetKind() >= Kind::Char && GetKind() <= Kind::Double; }
  bool IsInteger() const { return GetKind() >= Kind::Char && GetKind() <= Kind::UInt64; }

  // The lines written for this class alone, in their order.
  std::span<const Member> GetOwnMembers() const { return _init.members; }
  std::span<const EnumValue> GetValues() const { return _init.values; }
  // The class itself, then its bases, nearest first.
  std::span<const Ancestor> GetAncestors() const { return _ancestors; }
  const Type* GetBase() const;  // the first described base that is a class
  bool IsSubclassOf(const Type& base) const;  // or the same
  // The mark's text on the class ("" without one) or null. Bases are asked too.
  const char* Find(const Tag& tag) const;

  // The first member of that name: in the class, then in its bases.
  struct Found {
    const Member* member = nullptr;
    const Type* owner = nullptr;
    explicit operator bool() const { return member; }
    const Member* operator->() const { return member; }
  };
  Found FindMember(std::string_view name, MemberKind kind) const;
  Found FindField(std::string_view name) const { return FindMember(name, MemberKind::Field); }
  Found FindMethod(std::string_view name) const;  // of an object or static

  // The object as the class `to`, one of its own or its bases; null when it is no such class.
  static void* Cast(Object* object, const Type& to);
  // From a pointer to a living object of this class to one of its bases.
  void* Adjust(void* self, const Type& to) const;
  // Writes a boxed value over one of this type; none empties what can be empty. InvalidCastException for another type's.
  void Assign(void* place, const Box& value) const;
  // Calls a method by name on an object, whatever its visibility. MissingMemberException where there is none.
  static Box Invoke(Object& object, std::string_view method, std::span<Box> arguments = {});

  // Makes an object with no arguments. NotSupportedException for what cannot be made so.
  Ref<Object> Make() const;

  // By full name ("Kestrum.Nimbo.StageConf"), in all modules in the order of their loading.
  static const Type* Find(std::string_view fullName);
  // All registered classes that derive from `base`, in the order of registration.
  static std::vector<const Type*> FindSubclasses(const Type& base);

  // Which fields scenes hold, from engine/scene. Of the main thread.
  std::unique_ptr<TypeNote>& GetAuthoredLayout() const { return _memory->authoredLayout; }

 private:
  friend class Box;
  friend class Module;
  struct Memory {
    std::string fullName;
    std::vector<Ancestor> ancestors;
    std::unique_ptr<TypeNote> authoredLayout;
  };
  void AddAncestor(const Ancestor& ancestor);
  void* Climb(void* self, size_t ancestor) const;

  Init _init;
  Memory* _memory;  // what the following point into
  std::string_view _fullName;
  std::string_view _name;
  std::span<const Ancestor> _ancestors;
  Module* _module;  // null for the platform
  bool _isMarked = false;  // the class or a base of it has marks
  mutable std::atomic<int32_t> _boxed{0};  // boxes that hold a value of it; counted for code modules
};

// The name of an enumeration's value, its number where it has none; and the value of a name, of several with commas
// between them, or of a number.
std::string EnumText(const Type& type, const void* value);
int64_t EnumNumber(const Type& type, const void* value);
std::optional<int64_t> EnumNumber(const Type& type, std::string_view text, bool ignoreCase);

template <class T, class = void>
struct TypeResolver;
// The description of any type that may stand in a field: `TypeOf<std::vector<int>>()`.
template <class T>
const Type& TypeOf() {
  return TypeResolver<std::remove_cv_t<T>>::Get();
}

template <class T>
bool Is(const Object* object) {
  return object && Type::Cast(const_cast<Object*>(object), T::StaticType());
}
template <class T, class U>
bool Is(const Ref<U>& ref) {
  return Is<T>(ref.GetObject());
}
// The object as another of its classes, absent when it is no such class.
template <class T>
Ref<T> Cast(Object* object) {
  return Ref<T>(object ? static_cast<T*>(Type::Cast(object, T::StaticType())) : nullptr);
}
template <class T, class U>
Ref<T> Cast(const Ref<U>& ref) {
  return Cast<T>(ref.GetObject());
}

}  // namespace rt

#include "engine/core/TypeResolver.h"
