/*
 * Turns C++ members into constexpr Member entries and gathers them in a Type that is built when
 * StaticType is first called. The macros supply names and member pointers, and the templates
 * deduce the signatures from these. Methods go through MakeCallable, whose `invoke` has CallBoxed
 * check the argument count, unbox, call and box the result. Objects travel as void* and are cast
 * straight back to Self, so callers must pass the address of a Self and not that of a base that
 * lies elsewhere in it.
 */
#pragma once
// Writes a class's description, in its .cpp file and in its namespace:
//
//   RT_CLASS(StageConf, RT_BASES(ConfBase, ISavable), RT_FIELD(initState), RT_FIELD(owner).With(KSJsonIgnore),
//            RT_FIELD(template_).As("template"), RT_PROPERTY(Range), RT_METHOD(Destory).Hidden());
//
// RT_PROPERTY(X) takes GetX and SetX, RT_GETTER(X) GetX alone. Methods and fields may be static. Records and interfaces
// use the same macro. Names are looked up as in a method of the class.
#include <tuple>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"

namespace rt {
namespace detail {

template <class R, class = void>
struct ResultType {
  static constexpr TypeFn fn = &TypeOf<std::decay_t<R>>;
};
// Void gets a null type function, so that TypeOf<void> is never asked for.
template <class R>
struct ResultType<R, std::enable_if_t<std::is_void_v<R>>> {
  static constexpr TypeFn fn = nullptr;
};

template <class... A>
struct Parameters {
  // The extra null keeps the array legal when there are no parameters. For (int, std::string) it
  // has three entries while parameterCount says 2.
  static constexpr TypeFn list[sizeof...(A) + 1] = {&TypeOf<std::decay_t<A>>..., nullptr};
};

void CheckArguments(std::span<Box> arguments, size_t count);
// Types must match exactly: for an int parameter Box(5) gives 5, but a boxed long throws
// InvalidCastException. For a std::optional<int> an empty box gives an empty optional and Box(5)
// gives 5.
template <class T>
T Unbox(Box& box) {
  if constexpr (std::is_same_v<T, Box>) return box;
  else if constexpr (requires(T t) { t.reset(); typename T::value_type; })  // an optional
    return box.IsEmpty() ? T() : T(Unbox<typename T::value_type>(box));
  else return box.Get<T>();
}

// Calls with the arguments from the boxes behind `first`, as parameters of the types A.
template <class R, class... A, class Call, class... First>
Box CallBoxed(std::span<Box> arguments, const Call& call, First... first) {
  // Comes before the unboxing, since indexing a span checks no bounds.
  CheckArguments(arguments, sizeof...(A));
  // Pairs each parameter type with the box at its position. A `const std::string&` parameter binds
  // to an unboxed temporary that lives until the call is over; a non-const reference cannot bind
  // to one and does not compile.
  auto unboxed = [&]<size_t... I>(std::index_sequence<I...>) -> R {
    return call(first..., Unbox<std::decay_t<A>>(arguments[I])...);
  };
  if constexpr (std::is_void_v<R>) {
    unboxed(std::index_sequence_for<A...>());
    return {};
  } else {
    // A result returned by reference is copied into the box, so the box does not depend on the
    // object it came from.
    return Box(unboxed(std::index_sequence_for<A...>()));
  }
}

// `Call` is a lambda without captures that takes the object in front, as a void*.
template <class R, class... A, class Call>
constexpr Member MakeCallable(const char* name, MemberKind kind, Call) {
  Member member;
  member.kind = kind;
  member.name = name;
  member.type = ResultType<R>::fn;
  member.parameters = Parameters<A...>::list;
  member.parameterCount = sizeof...(A);
  // Captures nothing: the callable is made anew as Call(), which works only for lambdas without
  // captures. `self` goes in front of the unboxed arguments.
  member.invoke = [](void* self, std::span<Box> arguments) { return CallBoxed<R, A...>(arguments, Call(), self); };
  return member;
}

// With C = void, F is a plain function and `self` is ignored. Otherwise `self` must point to a C.
template <auto F, class C, class R, class... A>
constexpr Member MakeMethod(const char* name, MemberKind kind) {
  return MakeCallable<R, A...>(name, kind, [](void* self, A... a) -> R {
    if constexpr (std::is_void_v<C>) return F(std::forward<A>(a)...);
    else return (static_cast<C*>(self)->*F)(std::forward<A>(a)...);
  });
}

template <class Self, auto F>
struct Method;
// C, the class that declares the method, is only deduced. Self is passed on instead because the
// void* points to a Self; for an inherited method the compiler then adjusts the address to the
// base.
template <class Self, class C, class R, class... A, R (C::*F)(A...)>
struct Method<Self, F> {
  static constexpr Member Make(const char* name) { return MakeMethod<F, Self, R, A...>(name, MemberKind::Method); }
};
template <class Self, class C, class R, class... A, R (C::*F)(A...) const>
struct Method<Self, F> {
  static constexpr Member Make(const char* name) { return MakeMethod<F, Self, R, A...>(name, MemberKind::Method); }
};
template <class Self, class R, class... A, R (*F)(A...)>
struct Method<Self, F> {
  static constexpr Member Make(const char* name) { return MakeMethod<F, void, R, A...>(name, MemberKind::StaticMethod); }
};

template <class Self, class T>
constexpr Member MakeField(const char* name, size_t offset) {
  Member member;
  member.kind = MemberKind::Field;
  member.name = name;
  member.offset = offset;
  // Stored as a function and not called here, so that a class can have members of its own type
  // without needing its description while that is still being made. A `const int` field gets the
  // type int and is marked readOnly.
  member.type = &TypeOf<std::remove_cv_t<T>>;
  member.readOnly = std::is_const_v<T>;
  return member;
}

template <class Self, auto Get, auto Set>
constexpr Member MakeProperty(const char* name) {
  using T = std::decay_t<decltype((std::declval<Self&>().*Get)())>;
  Member member;
  member.kind = MemberKind::Property;
  member.name = name;
  member.type = &TypeOf<T>;
  // The const is cast away because GetX need not be a const method.
  member.get = [](const void* self) -> Box { return Box((static_cast<Self*>(const_cast<void*>(self))->*Get)()); };
  if constexpr (std::is_null_pointer_v<decltype(Set)>) {
    member.readOnly = true;
  } else {
    member.set = [](void* self, const Box& value) {
      // Unbox takes a non-const Box&, hence the copy. The box must hold the type that the getter
      // returns, without reference and const, even if the setter's parameter is of another type.
      Box copy = value;
      (static_cast<Self*>(self)->*Set)(Unbox<T>(copy));
    };
  }
  return member;
}

// Chains the bases into a list, so that they take up one entry of the members array:
// RT_BASES(ConfBase, ISavable) gives the entry of ConfBase, and its `more` points to that of
// ISavable.
template <class Self, class First, class... Rest>
struct Bases {
  static constexpr Member Make() {
    Member member = MakeBase<Self, First>();
    if constexpr (sizeof...(Rest) > 0) member.more = &Bases<Self, Rest...>::value;
    return member;
  }
  static constexpr Member value = Make();
};

// "A::B::C", as the compiler writes it behind the function's name: "… NameOf() [T = A::B::C]".
template <class T>
constexpr std::string_view NameOf() {
  // Relies on Clang's wording; GCC writes "[with T = " instead, which the search would miss. The
  // view points into a static string and stays valid.
  std::string_view text = __PRETTY_FUNCTION__;
  text.remove_prefix(text.find("[T = ") + 5);
  text.remove_suffix(1);
  return text;
}

template <class T>
Type::Init DescribeInit(std::string_view name, std::span<const Member> members) {
  if constexpr (requires(T* p) { p->AsObject(); }) {
    return MakeObjectInit<T>(name, members);
  } else {
    Type::Init init = MakeInit<T>(Kind::Record, name);
    if constexpr (requires(const T& a) { { a == a } -> std::convertible_to<bool>; })
      init.ops = MakeComparableOps<T>();
    // Must follow the comparison step, which replaces all of `ops` and would wipe out the text
    // function. ToText has to return exactly std::string to be picked up.
    if constexpr (requires(const T& a) { { a.ToText(std::string_view()) } -> std::same_as<std::string>; })
      init.ops.text = [](const void* value, std::string_view format) { return static_cast<const T*>(value)->ToText(format); };
    init.members = members;
    return init;
  }
}

struct Registration {
  explicit Registration(TypeFn type);
};

}  // namespace detail

// Calls a delegate with boxed arguments, as Type::Invoke does a method.
template <class R, class... A>
Box DynamicInvoke(const Delegate<R(A...)>& delegate, std::span<Box> arguments) {
  // The delegate is the whole callable, so nothing goes in front of the arguments. A null delegate
  // throws; one whose target is gone gives a box with R's default, such as 0 for int, and not an
  // empty box.
  return detail::CallBoxed<R, A...>(arguments, delegate);
}

// The leading empty Member keeps the array from having no elements, and subspan(1) drops it again.
// The type is a local static, so it can be asked for during static initialization, whatever the
// order of the .cpp files. Being expanded in a member function, the entries can name private
// members.
#define RT_CLASS(T, ...)                                                                                        \
  const ::rt::Type& T::StaticType() {                                                                           \
    using Self = T;                                                                                             \
    static constexpr ::rt::Member members[] = {::rt::Member() __VA_OPT__(, ) __VA_ARGS__};                      \
    static const ::rt::Type type(                                                                               \
        ::rt::detail::DescribeInit<Self>(::rt::detail::NameOf<Self>(), std::span(members).subspan(1)));         \
    return type;                                                                                                \
  }                                                                                                             \
  static const ::rt::detail::Registration RT_JOIN(rtRegistration, __COUNTER__)(&T::StaticType)

// The same for class templates, written inside them in place of RT_OBJECT and RT_RECORD, and behind the members:
//
//   template <class T>
//   struct Pair { T a, b;  RT_TEMPLATE_RECORD(Pair, RT_FIELD(a), RT_FIELD(b)) };
#define RT_TEMPLATE_RECORD(Name, ...)                                                                              \
  using RtSelf = Name;                                                                                             \
  using Self = Name;                                                                                               \
  static const ::rt::Type& StaticType() {                                                                          \
    static constexpr ::rt::Member members[] = {::rt::Member() __VA_OPT__(, ) __VA_ARGS__};                         \
    static const ::rt::Type type(::rt::detail::DescribeInit<Name>(#Name, std::span(members).subspan(1)));          \
    return type;                                                                                                   \
  }
// The class must derive from Object for the overrides to compile, and what follows the macro is
// public. The name is the bare #Name: Pair<int> and Pair<float> have separate types that are both
// named "Pair". No Registration is made for them.
#define RT_TEMPLATE_OBJECT(Name, ...)                                 \
 public:                                                              \
  RT_TEMPLATE_RECORD(Name, __VA_ARGS__)                               \
  const ::rt::Type& GetType() const override { return StaticType(); } \
  ::rt::Object& AsObject() override { return *this; }

// The second step lets __COUNTER__ expand before it is pasted, which gives rtRegistration0 and so
// on; pasted directly, each name would be rtRegistration__COUNTER__.
#define RT_JOIN(a, b) RT_JOIN2(a, b)
#define RT_JOIN2(a, b) a##b

#define RT_BASES(...) ::rt::detail::Bases<Self, __VA_ARGS__>::value
#define RT_FIELD(x) ::rt::detail::MakeField<Self, decltype(Self::x)>(#x, __builtin_offsetof(Self, x))
#define RT_STATIC_FIELD(x) ::rt::detail::MakeStaticField<decltype(Self::x)>(#x, &Self::x)
// RT_PROPERTY(Range) uses &Self::GetRange and &Self::SetRange under the name "Range". Neither may
// be overloaded, as its address would be ambiguous.
#define RT_PROPERTY(X) ::rt::detail::MakeProperty<Self, &Self::Get##X, &Self::Set##X>(#X)
#define RT_GETTER(X) ::rt::detail::MakeProperty<Self, &Self::Get##X, nullptr>(#X)
#define RT_METHOD(X) ::rt::detail::Method<Self, &Self::X>::Make(#X)
// One of several methods of a name: RT_OVERLOAD(Play, void (Self::*)(int)).
#define RT_OVERLOAD(X, ...) ::rt::detail::Method<Self, static_cast<__VA_ARGS__>(&Self::X)>::Make(#X)
// A mark on the class itself: RT_MARK(SceneEntrance, "hall").
#define RT_MARK(tag, ...) ::rt::Member().With(tag __VA_OPT__(, ) __VA_ARGS__)

namespace detail {
template <class T>
constexpr Member MakeStaticField(const char* name, const volatile void* address) {
  // Reuses the type and the readOnly mark of a field, then swaps the offset for an address. The
  // const removed from the address below is still recorded in readOnly.
  Member member = MakeField<void, T>(name, 0);
  member.kind = MemberKind::StaticField;
  member.address = const_cast<void*>(address);
  return member;
}
}  // namespace detail
}  // namespace rt
