/*
 * Builds the descriptions through which code that holds only a void pointer can construct, copy,
 * compare and walk a C++ value. The detail helpers fill a Type::Init with captureless lambdas that
 * cast the pointer back to the real type, and the TypeResolver specializations turn that Init into
 * a static Type on the first call of Get. Element, key and base types are stored as the address of
 * TypeOf instead of its result, so building one description does not call for the others, and a
 * class may hold a list of Refs to itself.
 */
#pragma once
// How descriptions of built-in types, containers and references come about. Included by Type.h.
#include <array>
#include <memory>

#include "engine/core/OrderedMap.h"
#include "engine/core/Type.h"

namespace rt {
namespace detail {

// An operation that T does not support is skipped at compile time and its entry stays as ValueOps
// starts it, so look at an entry before calling it. Construct, copy and move build a new value by
// placement new, so the target must be raw memory of the right size and alignment. Assign needs a
// living value there, and destroy ends the value without freeing its memory.
template <class T>
constexpr ValueOps MakeValueOps() {
  ValueOps ops;
  if constexpr (std::is_default_constructible_v<T>) ops.construct = [](void* to) { ::new (to) T(); };
  if constexpr (std::is_copy_constructible_v<T>)
    ops.copy = [](void* to, const void* from) { ::new (to) T(*static_cast<const T*>(from)); };
  if constexpr (std::is_move_constructible_v<T>)
    ops.move = [](void* to, void* from) { ::new (to) T(std::move(*static_cast<T*>(from))); };
  if constexpr (std::is_copy_assignable_v<T>)
    ops.assign = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
  ops.destroy = [](void* value) { static_cast<T*>(value)->~T(); };
  return ops;
}
// T must have an operator== here, or the instantiation fails to compile. MakeValueOps asks for
// none, so types without one can still be described.
template <class T>
constexpr ValueOps MakeComparableOps() {
  ValueOps ops = MakeValueOps<T>();
  ops.equals = [](const void* a, const void* b) { return *static_cast<const T*>(a) == *static_cast<const T*>(b); };
  return ops;
}
template <class Self, class Base>
constexpr Member MakeBase() {
  Member member;
  member.kind = MemberKind::Base;
  member.type = &TypeOf<Base>;
  // The cast goes through Self first because a void pointer has no type to adjust from. A second
  // or virtual base may lie at another address than the object, and for a virtual base the way is
  // read from the object itself, so self must point to a living Self.
  member.up = [](void* self) -> void* { return static_cast<Base*>(static_cast<Self*>(self)); };
  return member;
}
// Compares item by item through the items' own descriptions.
bool EqualContainers(const Type& type, const void* a, const void* b);

template <class T>
Type::Init MakeInit(Kind kind, std::string_view name) {
  Type::Init init;
  init.kind = kind;
  init.name = name;
  init.size = sizeof(T);
  init.alignment = alignof(T);
  init.ops = MakeValueOps<T>();
  return init;
}
template <class T>
Type::Init MakeContainerInit(Kind kind, const char* name) {
  Type::Init init = MakeInit<T>(kind, name);
  // TypeOf<T>() is called when two values are compared, not while the Init is filled. Calling it
  // here at once would enter the static that is just being built.
  init.ops.equals = [](const void* a, const void* b) { return EqualContainers(TypeOf<T>(), a, b); };
  return init;
}

// What stands for an object: a Ref, or anything made of one.
template <class Holder, class T>
Type::Init MakeHolderInit(Kind kind, std::string_view name) {
  Type::Init init = MakeInit<Holder>(kind, name);
  init.ops = MakeComparableOps<Holder>();
  init.container.element = &TypeOf<T>;
  init.container.get = [](const void* value) {
    const Holder& holder = *static_cast<const Holder*>(value);
    if constexpr (std::is_same_v<Holder, WeakRef<T>>) return holder.Lock().GetObject();
    else return holder.GetObject();
  };
  init.container.set = [](void* holder, Object* object) {
    // A null object passes and empties the holder. An object that is no T makes the cast return
    // null, and then the holder keeps what it had and the caller gets false.
    T* pointer = object ? static_cast<T*>(Type::Cast(object, TypeOf<T>())) : nullptr;
    if (object && !pointer) return false;
    *static_cast<Holder*>(holder) = Holder(Ref<T>(pointer));
    return true;
  };
  return init;
}
template <class T>
Type::Init MakeObjectInit(std::string_view name, std::span<const Member> members) {
  Type::Init init;
  init.kind = Kind::Object;
  init.name = name;
  init.size = sizeof(T);
  init.alignment = alignof(T);
  init.members = members;
  init.isAbstract = std::is_abstract_v<T>;
  // Whatever does not derive from Object counts as an interface. It gets neither fromObject nor
  // make, so it can be reached only from an object that implements it.
  init.isInterface = !std::derived_from<T, Object>;
  if constexpr (std::derived_from<T, Object>) {
    init.fromObject = [](Object* object) -> void* { return static_cast<T*>(object); };
    // Abstract classes and those whose constructor needs arguments get no make, since New<T>()
    // would not compile for them.
    if constexpr (!std::is_abstract_v<T> && std::is_default_constructible_v<T>)
      init.make = []() -> Ref<Object> { return New<T>(); };
  }
  return init;
}

// A class with no more than its name and bases.
template <class T, class... Bases>
const Type& LocalType(const char* name) {
  // The empty Member in front keeps the array from having length zero when there are no bases, and
  // subspan(1) drops it again. With two bases the array has three entries and the span two. The
  // array is static because the span only points into it.
  static constexpr Member members[] = {Member(), MakeBase<T, Bases>()...};
  static const Type type(MakeObjectInit<T>(name, std::span(members).subspan(1)));
  return type;
}

}  // namespace detail

// Only declares Get, so each type listed below needs exactly one definition in a source file.
#define RT_BUILT_IN(T, KIND, NAME)                       \
  template <>                                            \
  struct TypeResolver<T> {                               \
    static const Type& Get();                            \
  }
RT_BUILT_IN(bool, Bool, "Boolean");
RT_BUILT_IN(char16_t, Char, "Char");
RT_BUILT_IN(int8_t, Int8, "SByte");
RT_BUILT_IN(uint8_t, UInt8, "Byte");
RT_BUILT_IN(int16_t, Int16, "Int16");
RT_BUILT_IN(uint16_t, UInt16, "UInt16");
RT_BUILT_IN(int32_t, Int32, "Int32");
RT_BUILT_IN(uint32_t, UInt32, "UInt32");
RT_BUILT_IN(int64_t, Int64, "Int64");
RT_BUILT_IN(uint64_t, UInt64, "UInt64");
RT_BUILT_IN(float, Float, "Single");
RT_BUILT_IN(double, Double, "Double");
RT_BUILT_IN(std::string, String, "String");
RT_BUILT_IN(Box, Box, "Object");
#undef RT_BUILT_IN

// Described classes and records.
template <class T>
concept Described = requires { T::StaticType(); };
template <class T>
struct TypeResolver<T, std::enable_if_t<Described<T>>> {
  static const Type& Get() { return T::StaticType(); }
};

// Enumerations, described by RT_ENUM beside their definition.
template <class T>
struct TypeResolver<T, std::enable_if_t<std::is_enum_v<T>>> {
  // The argument lets the compiler search the namespace of the enumeration for RtEnumType, which
  // is why RT_ENUM has to stand in that same namespace.
  static const Type& Get() { return RtEnumType(T()); }
};

template <class T>
struct TypeResolver<Ref<T>> {
  static const Type& Get() {
    static const Type type(detail::MakeHolderInit<Ref<T>, T>(Kind::Ref, "Ref"));
    return type;
  }
};
template <class T>
struct TypeResolver<WeakRef<T>> {
  static const Type& Get() {
    static const Type type(detail::MakeHolderInit<WeakRef<T>, T>(Kind::WeakRef, "WeakRef"));
    return type;
  }
};
// Treats an optional as a container of no or one item. Resizing to anything but zero fills an
// empty optional with a default value and leaves a filled one as it is. The index is ignored, and
// an empty optional gives null.
template <class T>
struct TypeResolver<std::optional<T>> {
  static const Type& Get() {
    static const Type type([] {
      auto init = detail::MakeContainerInit<std::optional<T>>(Kind::Optional, "Optional");
      init.container.element = &TypeOf<T>;
      init.container.size = [](const void* value) -> size_t { return static_cast<const std::optional<T>*>(value)->has_value(); };
      init.container.resize = [](void* value, size_t size) {
        auto& optional = *static_cast<std::optional<T>*>(value);
        if (size == 0) optional.reset();
        else if (!optional) optional.emplace();
      };
      init.container.at = [](void* value, size_t) -> void* {
        auto& optional = *static_cast<std::optional<T>*>(value);
        return optional ? &*optional : nullptr;
      };
      return init;
    }());
    return type;
  }
};
template <class T>
struct TypeResolver<std::vector<T>> {
  static_assert(!std::is_same_v<T, bool>, "std::vector<bool> has no items in memory: take std::vector<uint8_t>");
  static const Type& Get() {
    static const Type type([] {
      auto init = detail::MakeContainerInit<std::vector<T>>(Kind::List, "List");
      init.container.element = &TypeOf<T>;
      init.container.size = [](const void* list) { return static_cast<const std::vector<T>*>(list)->size(); };
      init.container.resize = [](void* list, size_t size) { static_cast<std::vector<T>*>(list)->resize(size); };
      // The index is not checked and must be below the size. A resize may move the items, so fetch
      // their addresses again after one.
      init.container.at = [](void* list, size_t index) -> void* { return &(*static_cast<std::vector<T>*>(list))[index]; };
      return init;
    }());
    return type;
  }
};
template <class T, size_t N>
struct TypeResolver<std::array<T, N>> {
  static const Type& Get() {
    static const Type type([] {
      auto init = detail::MakeContainerInit<std::array<T, N>>(Kind::List, "Array");
      init.container.element = &TypeOf<T>;
      // The length belongs to the type, so no resize is set and fixedSize tells callers how many
      // items there are.
      init.container.fixedSize = N;
      init.container.size = [](const void*) { return N; };
      init.container.at = [](void* list, size_t index) -> void* { return &(*static_cast<std::array<T, N>*>(list))[index]; };
      return init;
    }());
    return type;
  }
};
template <class K, class V>
struct TypeResolver<OrderedMap<K, V>> {
  static const Type& Get() {
    using Map = OrderedMap<K, V>;
    static const Type type([] {
      auto init = detail::MakeContainerInit<Map>(Kind::Map, "Dictionary");
      init.container.element = &TypeOf<V>;
      init.container.key = &TypeOf<K>;
      init.container.size = [](const void* map) { return static_cast<const Map*>(map)->size(); };
      // Clears the map whatever size is asked for, as new entries cannot be made without keys. To
      // fill a map, resize it, then call insert for each key and write the value to the address it
      // returns.
      init.container.resize = [](void* map, size_t) { static_cast<Map*>(map)->clear(); };
      init.container.at = [](void* map, size_t index) -> void* { return &(static_cast<Map*>(map)->begin() + index)->second; };
      init.container.keyAt = [](const void* map, size_t index) -> const void* {
        return &(static_cast<const Map*>(map)->begin() + index)->first;
      };
      // A key that is already there gives the address of its present value, so inserting "a" twice
      // leaves one entry.
      init.container.insert = [](void* map, const void* key) -> void* {
        return &(*static_cast<Map*>(map))[*static_cast<const K*>(key)];
      };
      return init;
    }());
    return type;
  }
};

// For values that only pass through boxes: `template <> struct rt::TypeResolver<Foo> : rt::OpaqueType<Foo> {};`
template <class T>
struct OpaqueType {
  // Sets no equals and no members, so such a value can be stored and copied as far as T allows,
  // but not compared or looked into.
  static const Type& Get() {
    static const Type type(detail::MakeInit<T>(Kind::Opaque, "Opaque"));
    return type;
  }
};

}  // namespace rt
