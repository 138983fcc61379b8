#pragma once
// What a description needs when code outside C++ makes its objects or hands it callbacks:
//
//   RT_CLASS(App::Door, RT_CONSTRUCTOR(std::string, int), RT_METHOD(Subscribe))     Subscribe takes an rt::Action<int>
#include "engine/core/Describe.h"

namespace rt {

// A function that takes and gives boxes, as one of a script does. It can stand behind a delegate of any signature, and
// delegates made of the same one are equal.
class BoxedFunction : public Object {
  RT_LOCAL_OBJECT(BoxedFunction)
  virtual Box Call(std::span<Box> arguments) = 0;

  template <class R, class... A>
  R CallAs(A... arguments) {
    Box boxes[] = {Box(arguments)..., Box()};
    [[maybe_unused]] Box result = Call(std::span(boxes, sizeof...(A)));
    if constexpr (!std::is_void_v<R>) return detail::Unbox<R>(result);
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

namespace detail {

template <class T, class... A>
auto Construct(A... arguments) {
  if constexpr (std::derived_from<T, Object>)
    return New<T>(std::move(arguments)...);
  else
    return T(std::move(arguments)...);
}

template <class T, class... A>
constexpr Member MakeConstructor() {
  using Result = std::conditional_t<std::derived_from<T, Object>, Ref<T>, T>;
  return MakeMethod<&Construct<T, A...>, void, Result, A...>("", MemberKind::Constructor);
}

}  // namespace detail
}  // namespace rt
