#pragma once
#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <new>
#include <string>
#include <type_traits>
#include <utility>

// Shared objects with identity.
//
//   class Child : public rt::Object { RT_OBJECT(Child) rt::WeakRef<Parent> parent; };
//   rt::Ref<Child> child = rt::New<Child>();
//
// A Ref keeps its object alive and tests false once the engine has destroyed it; the C++ object stays readable until
// the last Ref goes. Links upwards are WeakRefs. What RT_OBJECT declares is defined by RT_CLASS (engine/core/Describe.h)
// or, for classes that nobody looks up by name, written RT_LOCAL_OBJECT(Self, Bases...) in place of it.
namespace rt {

class Object;
class Type;

namespace detail {
// Lies in front of every object and outlives it while a WeakRef remains.
struct Counts {
  std::atomic<uint32_t> strong{1};
  std::atomic<uint32_t> weak{1};   // one for all strong ones together
  uint32_t offset = 0;             // from the start of the allocation to the object
  uint16_t alignment = 0;          // of the allocation
  bool tracked = false;            // the object stands in the list of a code module that can be unloaded
  std::atomic<bool> dying{false};  // its destructor runs: it can be used there, but no longer kept
};
// Starts the allocation of an object whose class lies in a code module that can be unloaded.
struct ModuleEntry {
  ModuleEntry* previous = nullptr;
  ModuleEntry* next = nullptr;
  Object* object = nullptr;
};
template <class T, class... Bases>
const Type& LocalType(const char* name);  // in Type.h
void* Allocate(size_t size, size_t alignment, const Type& type, Counts** counts);
void AbortAllocation(Counts* counts);
void ReleaseStrong(Object* object);
void ReleaseWeak(Counts* counts);
bool TryAddStrong(Counts* counts);
class DelegateBase;
void Track(Counts* counts, Object* object, const Type& type);
[[noreturn]] void ThrowNullReference();
// The engine is there from a program's start: its threads' own variables can have fixed places, which are the quickest.
[[gnu::tls_model("initial-exec")]] extern constinit thread_local Counts* pendingCounts;
}  // namespace detail

// The base of everything that is made by New<T>() and held by Ref<T>.
class Object {
 public:
  using RtSelf = Object;
  static const Type& StaticType();
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;

  virtual const Type& GetType() const = 0;
  virtual Object& AsObject() { return *this; }
  // Tells whether the engine has ended this object, which then counts as absent in every Ref.
  bool IsDestroyed() const { return _destroyed.load(std::memory_order_relaxed); }
  // What logs show of it.
  virtual std::string ToString() const;

  // How many objects live in the process; tests compare it before and after.
  static int64_t GetLiveCount();
  // How many Refs hold this one.
  uint32_t GetHolderCount() const { return _counts->strong.load(std::memory_order_acquire); }

 protected:
  Object();
  virtual ~Object();
  void MarkDestroyed() { _destroyed.store(true, std::memory_order_relaxed); }
  // More than one Ref holds it.
  bool IsShared() const { return GetHolderCount() > 1; }

 private:
  friend void detail::ReleaseStrong(Object*);
  friend class detail::DelegateBase;
  friend class Module;
  template <class T>
  friend class Ref;
  template <class T>
  friend class WeakRef;
  detail::Counts* _counts;
  std::atomic<bool> _destroyed{false};
};

// The base of interfaces: what a Ref<IThing> needs to find its object. RT_OBJECT of the implementing class answers it.
// An interface that others extend is inherited `public virtual` by them and by its classes, so that there is one of it.
class Interface {
 public:
  virtual Object& AsObject() = 0;

 protected:
  ~Interface() = default;
};

#define RT_OBJECT(Self)                                            \
 public:                                                           \
  using RtSelf = Self;                                             \
  static const ::rt::Type& StaticType();                           \
  const ::rt::Type& GetType() const override { return StaticType(); } \
  ::rt::Object& AsObject() override { return *this; }

#define RT_INTERFACE(Self)               \
 public:                                 \
  using RtSelf = Self;                   \
  static const ::rt::Type& StaticType(); \
  ::rt::Object& AsObject() override = 0;

// In a class template, or a class that nobody looks up by name: no RT_CLASS is needed.
#define RT_LOCAL_OBJECT(Self, ...)                                     \
 public:                                                               \
  using RtSelf = Self;                                                 \
  static const ::rt::Type& StaticType() {                              \
    return ::rt::detail::LocalType<Self __VA_OPT__(, ) __VA_ARGS__>(#Self); \
  }                                                                    \
  const ::rt::Type& GetType() const override { return StaticType(); }  \
  ::rt::Object& AsObject() override { return *this; }

#define RT_RECORD(Self)               \
  using RtSelf = Self;                \
  static const ::rt::Type& StaticType();

template <class T>
Object* ObjectOf(T* pointer) {
  if constexpr (std::derived_from<T, Object>) {
    return const_cast<std::remove_const_t<T>*>(pointer);
  } else {
    return pointer ? &const_cast<std::remove_const_t<T>*>(pointer)->AsObject() : nullptr;
  }
}

template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* pointer) : _pointer(pointer), _object(pointer ? ObjectOf(pointer) : nullptr) { Add(); }
  Ref(const Ref& other) : _pointer(other._pointer), _object(other._object) { Add(); }
  Ref(Ref&& other) noexcept
      : _pointer(std::exchange(other._pointer, nullptr)), _object(std::exchange(other._object, nullptr)) {}
  template <class U>
    requires(!std::same_as<U, T> && std::convertible_to<U*, T*>)
  Ref(const Ref<U>& other) : _pointer(other._pointer), _object(other._object) {
    Add();
  }
  // Takes the reference over and leaves `other` empty: the last reference may have to go on another thread.
  template <class U>
    requires(!std::same_as<U, T> && std::convertible_to<U*, T*>)
  Ref(Ref<U>&& other) noexcept
      : _pointer(std::exchange(other._pointer, nullptr)), _object(std::exchange(other._object, nullptr)) {}
  ~Ref() {
    if (_object) detail::ReleaseStrong(_object);
  }
  Ref& operator=(Ref other) noexcept {
    std::swap(_pointer, other._pointer);
    std::swap(_object, other._object);
    return *this;
  }

  // Present and not destroyed.
  explicit operator bool() const { return _object && !_object->IsDestroyed(); }
  // Tells whether the reference holds no object at all. A reference to a destroyed object is not null.
  bool IsNull() const { return !_object; }
  T* Get() const { return _pointer; }
  T* operator->() const {
    if (!_pointer) [[unlikely]]
      detail::ThrowNullReference();
    return _pointer;
  }
  T& operator*() const { return *operator->(); }
  Object* GetObject() const { return _object; }

  // Identity. Absence is asked for by !ref or IsNull(), which differ for a destroyed object.
  template <class U>
  bool operator==(const Ref<U>& other) const {
    return _object == other.GetObject();
  }
  bool operator==(std::nullptr_t) const = delete;
  auto operator<=>(const Ref& other) const { return std::compare_three_way{}(_object, other._object); }

 private:
  template <class U>
  friend class Ref;
  template <class U>
  friend class WeakRef;
  friend class Module;
  void Add() {
    if (_object) _object->_counts->strong.fetch_add(1, std::memory_order_relaxed);
  }
  // The caller hands over a count that it has taken.
  static Ref Adopt(T* pointer, Object* object) {
    Ref ref;
    ref._pointer = pointer;
    ref._object = object;
    return ref;
  }

  T* _pointer = nullptr;
  Object* _object = nullptr;
  template <class U, class... A>
  friend Ref<U> New(A&&... args);
};

// Sees an object without keeping it. Lock() gives a Ref, absent when the object is gone.
template <class T>
class WeakRef {
 public:
  WeakRef() = default;
  WeakRef(std::nullptr_t) {}
  WeakRef(T* pointer) : _pointer(pointer), _object(pointer ? ObjectOf(pointer) : nullptr) {
    if (_object) _counts = _object->_counts;
    Add();
  }
  template <class U>
    requires std::convertible_to<U*, T*>
  WeakRef(const Ref<U>& ref) : _pointer(ref.Get()), _object(ref.GetObject()) {
    if (_object) _counts = _object->_counts;
    Add();
  }
  WeakRef(const WeakRef& other) : _pointer(other._pointer), _object(other._object), _counts(other._counts) { Add(); }
  template <class U>
    requires(!std::same_as<U, T> && std::convertible_to<U*, T*>)
  WeakRef(const WeakRef<U>& other) : _pointer(other._pointer), _object(other._object), _counts(other._counts) {
    Add();
  }
  WeakRef(WeakRef&& other) noexcept
      : _pointer(std::exchange(other._pointer, nullptr)),
        _object(std::exchange(other._object, nullptr)),
        _counts(std::exchange(other._counts, nullptr)) {}
  ~WeakRef() {
    if (_counts) detail::ReleaseWeak(_counts);
  }
  WeakRef& operator=(WeakRef other) noexcept {
    std::swap(_pointer, other._pointer);
    std::swap(_object, other._object);
    std::swap(_counts, other._counts);
    return *this;
  }

  Ref<T> Lock() const {
    return _counts && detail::TryAddStrong(_counts) ? Ref<T>::Adopt(_pointer, _object) : Ref<T>();
  }
  // The object still exists, destroyed or not.
  bool IsAlive() const { return _counts && _counts->strong.load(std::memory_order_relaxed) != 0; }
  bool IsNull() const { return !_counts; }
  // Identity, also after the object is gone.
  bool operator==(const WeakRef& other) const { return _counts == other._counts; }
  const void* GetIdentity() const { return _counts; }

 private:
  template <class U>
  friend class WeakRef;
  void Add() {
    if (_counts) _counts->weak.fetch_add(1, std::memory_order_relaxed);
  }
  T* _pointer = nullptr;
  Object* _object = nullptr;
  detail::Counts* _counts = nullptr;
};

template <class T>
WeakRef(const Ref<T>&) -> WeakRef<T>;

template <class T, class... A>
Ref<T> New(A&&... args) {
  static_assert(std::same_as<typename T::RtSelf, T>, "write RT_OBJECT(Name) in the class that New makes");
  const Type& type = T::StaticType();
  detail::Counts* counts;
  void* memory = detail::Allocate(sizeof(T), alignof(T), type, &counts);
  detail::Counts* outer = std::exchange(detail::pendingCounts, counts);
  T* object;
  try {
    object = ::new (memory) T(std::forward<A>(args)...);
  } catch (...) {
    detail::pendingCounts = outer;
    detail::AbortAllocation(counts);
    throw;
  }
  detail::pendingCounts = outer;
  if (counts->tracked) detail::Track(counts, object, type);
  return Ref<T>::Adopt(object, object);
}

}  // namespace rt

template <class T>
struct std::hash<rt::Ref<T>> {
  size_t operator()(const rt::Ref<T>& ref) const { return std::hash<const void*>()(ref.GetObject()); }
};
template <class T>
struct std::hash<rt::WeakRef<T>> {
  size_t operator()(const rt::WeakRef<T>& ref) const { return std::hash<const void*>()(ref.GetIdentity()); }
};
