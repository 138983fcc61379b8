#pragma once
// What a description needs when code outside C++ makes its objects or hands it callbacks:
//
//   RT_CLASS(Door, RT_CONSTRUCTOR(std::string, int), RT_METHOD(Subscribe))     Subscribe takes an rt::Action<int>
#include "engine/core/Describe.h"

namespace rt {

// A function that takes and gives boxes, as one of a script does. It can stand behind a delegate of any signature, and
// delegates made of the same one are equal.
class BoxedFunction : public Object {
  RT_LOCAL_OBJECT(BoxedFunction)
  // `result` is the type that the caller needs, null for none. An empty box gives that type's default.
  virtual Box Call(std::span<Box> arguments, const Type* result) = 0;

  template <class R, class... A>
  R CallAs(A... arguments) {
    Box boxes[] = {Box(arguments)..., Box()};
    const std::span<Box> given(boxes, sizeof...(A));
    if constexpr (std::is_void_v<R>) {
      Call(given, nullptr);
    } else {
      Box result = Call(given, &TypeOf<std::decay_t<R>>());
      return result.IsEmpty() ? R() : detail::Unbox<R>(result);
    }
  }
};

// A delegate is an opaque type named "Delegate" with two members. Its method "Invoke" tells the signature, and its
// static method "From" makes one of a BoxedFunction, or a null one of none.
template <class R, class... A>
struct TypeResolver<Delegate<R(A...)>> {
  using Self = Delegate<R(A...)>;
  static Self From(Ref<BoxedFunction> function) {
    return function ? Self(function, &BoxedFunction::CallAs<R, A...>) : Self();
  }
  static const Type& Get() {
    static constexpr Member members[] = {RT_METHOD(operator()).As("Invoke"), detail::Method<Self, &From>::Make("From")};
    static const Type type([] {
      auto init = detail::MakeInit<Self>(Kind::Opaque, "Delegate");
      init.ops = detail::MakeComparableOps<Self>();
      init.members = members;
      return init;
    }());
    return type;
  }
};

// The constructor with these parameters, as a member of the kind Constructor. Its `invoke` gives the new value.
#define RT_CONSTRUCTOR(...) ::rt::detail::MakeConstructor<Self __VA_OPT__(, ) __VA_ARGS__>()

// A method as it is called with these arguments, which picks one of its overloads and fills in its default arguments.
#define RT_CALL(X, ...)                                                                                       \
  ::rt::detail::MakeCall<Self, decltype([](Self* self, auto&&... a) { return self->X(a...); }) __VA_OPT__(, ) \
                                   __VA_ARGS__>(#X)
#define RT_STATIC_CALL(X, ...) \
  ::rt::detail::MakeStaticCall<decltype([](auto&&... a) { return Self::X(a...); }) __VA_OPT__(, ) __VA_ARGS__>(#X)

// A function outside the class as one of its methods. It takes the object first, as a reference or a Ref:
//   RT_EXTENSION(Find, [](Self& self, std::string path) { return self.Find(path); })
#define RT_EXTENSION(Name, ...) ::rt::detail::MakeExtension<Self, __VA_ARGS__>(#Name, +__VA_ARGS__)

// A function outside the class as one of its static methods.
#define RT_FUNCTION(Name, ...) ::rt::detail::Method<void, +__VA_ARGS__>::Make(#Name)

namespace detail {

template <class Self, auto F, class R, class First, class... A>
constexpr Member MakeExtension(const char* name, R (*)(First, A...)) {
  return MakeCallable<R, A...>(name, MemberKind::Method, [](void* object, A... a) -> R {
    Self* self = static_cast<Self*>(object);
    if constexpr (std::is_same_v<std::decay_t<First>, Self>) return F(*self, std::forward<A>(a)...);
    else return F(std::decay_t<First>(self), std::forward<A>(a)...);
  });
}

template <class Call, class... A>
constexpr Member MakeStaticCall(const char* name) {
  return MakeCallable<std::decay_t<std::invoke_result_t<Call, A&...>>, A...>(
      name, MemberKind::StaticMethod, [](void*, A... a) { return Call()(a...); });
}

template <class Self, class Call, class... A>
constexpr Member MakeCall(const char* name) {
  return MakeCallable<std::invoke_result_t<Call, Self*, A&...>, A...>(
      name, MemberKind::Method, [](void* self, A... a) { return Call()(static_cast<Self*>(self), a...); });
}

template <class T, class... A>
constexpr Member MakeConstructor() {
  using Result = std::conditional_t<std::derived_from<T, Object>, Ref<T>, T>;
  return MakeCallable<Result, A...>("", MemberKind::Constructor, [](void*, A... a) -> Result {
    if constexpr (std::derived_from<T, Object>) return New<T>(std::move(a)...);
    else return T(std::move(a)...);
  });
}

}  // namespace detail
}  // namespace rt
