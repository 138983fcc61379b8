#pragma once
#include <string>
#include <string_view>

#include "engine/core/Type.h"

namespace rt {

// One value of any described type together with that exact type: a boxed int is no long and no float. An object is
// held by reference and counts as every one of its classes. An empty box is "none".
//
//   Box value = 5;  value.Is<int>();  value.Get<int>();  value.TryGet<std::string>() == nullptr
class Box {
 public:
  Box() = default;
  Box(std::nullptr_t) {}
  Box(const char* text) : Box(std::string(text)) {}
  Box(std::string_view text) : Box(std::string(text)) {}
  template <class T>
    requires(!std::is_same_v<std::decay_t<T>, Box> && !std::is_array_v<std::remove_reference_t<T>> &&
             !std::is_pointer_v<std::decay_t<T>>)
  Box(T&& value) {
    Construct(TypeOf<std::decay_t<T>>(), const_cast<void*>(static_cast<const void*>(&value)),
              std::is_lvalue_reference_v<T> || std::is_const_v<T>);
  }
  template <class T>
    requires std::is_convertible_v<T*, const Object*>
  Box(T* object) : Box(Ref<T>(object)) {}
  // Copies a value that is known by its description.
  Box(const Type& type, const void* value) { Construct(type, const_cast<void*>(value), true); }
  // A new value of the type, as it is made without arguments. NotSupportedException where it cannot be.
  static Box Of(const Type& type);
  Box(const Box& other);
  Box(Box&& other) noexcept;
  ~Box() { Clear(); }
  Box& operator=(Box other) noexcept;

  bool IsEmpty() const { return !_type; }
  // An object's own class; null for an empty box.
  const Type* GetType() const;
  // The value in place; for an object the address of a Ref<Object>.
  const void* GetData() const { return _type && !FitsInline(*_type) ? _heap : _inline; }
  void* GetData() { return const_cast<void*>(std::as_const(*this).GetData()); }
  // The object inside, null for other values. A destroyed object is still given.
  Object* GetObject() const;

  template <class T>
  bool Is() const {
    if constexpr (requires(T* p) { p->AsObject(); }) return rt::Is<T>(GetObject());
    else return _type == &TypeOf<T>();
  }
  template <class T>
  const T* TryGet() const {
    return _type == &TypeOf<T>() ? static_cast<const T*>(GetData()) : nullptr;
  }
  template <class T>
  T* TryGet() {
    return const_cast<T*>(std::as_const(*this).TryGet<T>());
  }
  // The value, or an InvalidCastException that names both types. Get<Ref<T>>() casts the object; none gives none.
  template <class T>
  T Get() const {
    T result{};
    if constexpr (requires { result.GetObject(); result.IsNull(); }) {
      if (!TypeOf<T>().GetContainer().set(&result, GetObject()) || (!IsEmpty() && !GetObject())) ThrowCast(TypeOf<T>());
      return result;
    } else {
      const T* value = TryGet<T>();
      if (!value) ThrowCast(TypeOf<T>());
      return *value;
    }
  }
  template <class T>
  T GetOr(T fallback) const {
    const T* value = TryGet<T>();
    return value ? *value : fallback;
  }

  // Same type and equal value; objects by identity.
  bool operator==(const Box& other) const;
  // Invariant text: "True", "5", "1.5", an object's ToString(); "" for none.
  std::string ToString() const;

 private:
  static constexpr size_t kInline = 32;
  static bool FitsInline(const Type& type) { return type.GetSize() <= kInline && type.GetAlignment() <= 8; }
  void Construct(const Type& type, void* value, bool copy);
  // Has a value of the type made in the place that is right for it.
  template <class F>
  void Hold(const Type& type, F make);
  void Clear();
  [[noreturn]] void ThrowCast(const Type& wanted) const;

  const Type* _type = nullptr;
  union {
    alignas(8) std::byte _inline[kInline];
    void* _heap;
  };
};

}  // namespace rt
