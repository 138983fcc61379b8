#pragma once
#include <tuple>

#include "engine/core/Delegate.h"
#include "engine/tasks/Routine.h"

namespace Kestrum::Nimbo::StoryPlus {

// A function that makes a routine, with its name, which tasks without one of their own take.
//
//   ResetFun(&Blink, "Blink")     ResetFun<int>({rt::WeakRef(this), &Lamp::Blink}, "Blink")
template <class... A>
struct ResetFun {
  ResetFun(rt::Delegate<rt::Routine(A...)> call, std::string name) : call(std::move(call)), name(std::move(name)) {}
  rt::Delegate<rt::Routine(A...)> call;
  std::string name;
};
template <class... A>
ResetFun(rt::Routine (*)(A...), std::string) -> ResetFun<A...>;

// A routine that can begin anew, because it keeps the function that made it, and that function's arguments.
class ResetableEnumerator : public rt::Object, public rt::Enumerator {
  RT_LOCAL_OBJECT(ResetableEnumerator, rt::Enumerator)
  template <class... A>
  explicit ResetableEnumerator(const ResetFun<A...>& function, std::tuple<A...> values = {})
      : ResetFunc([call = function.call, values] { return std::apply(call, values); }), Enumerator(ResetFunc()) {}

  // The step may reset this very routine.
  bool MoveNext() override { return rt::Routine(Enumerator).MoveNext(); }
  const rt::Box& GetCurrent() const override { return Enumerator.GetCurrent(); }
  void Reset() { Enumerator = ResetFunc(); }

  rt::Delegate<rt::Routine()> ResetFunc;
  rt::Routine Enumerator;
};

}  // namespace Kestrum::Nimbo::StoryPlus
