#pragma once
#include "engine/core/Exception.h"
#include "engine/tasks/CancelToken.h"

namespace Tovu::E3D::Events {

// The list of listeners behind every relay and gesture of this package. It holds each delegate once, until it is
// removed or its token is cancelled, and calls them in the order of their coming. What one throws is logged.
//
//   list->Add({this, &Door::Open}, source->GetToken());  list->Invoke();
//
// Listeners may change the list, invoke it again or drop it. Additions and removals wait until the outermost invoke has
// ended, so a listener that is removed meanwhile is still called. Tokens may be cancelled on any thread, and count at
// once; all else belongs to the main thread. An invoke allocates nothing.
template <class TAction>
class MonoEvent : public rt::Object {
 public:
  using Action = TAction;

  // Returns false, and changes nothing, for a missing delegate, a cancelled token, or a delegate that listens already.
  // One whose earlier token was cancelled takes its old place again.
  bool Add(TAction action, rt::CancelToken token = {}) {
    if (action.IsNull() || token.IsCancelled() || m_IsClear) return false;
    if (const Listener* known = FindEffective(action); known && !known->Token.IsCancelled()) return false;
    Change({Mode::Add, {std::move(action), std::move(token)}});
    return true;
  }
  // Returns false when the delegate does not listen.
  bool Remove(const TAction& action) {
    if (action.IsNull() || m_IsClear || !FindEffective(action)) return false;
    Change({Mode::Remove, {action, {}}});
    return true;
  }
  // During an invoke it stops all running ones; until they have ended the list takes no change and calls nobody.
  void Clear() {
    if (m_InvokeDepth > 0)
      m_IsClear = true;
    else
      std::exchange(m_Actions, {});
  }

  // Tells whether anybody listens.
  bool HasListeners() const {
    return std::ranges::any_of(m_Actions,
                               [](const Listener& l) { return !l.Token.IsCancelled() && !l.Action.IsSilent(); });
  }

  // Hands each listener to `action`, which calls it. The 256th invoke inside one another is an
  // InvalidOperationException.
  void Invoke(const rt::Action<const TAction&>& action) {
    if (action.IsNull()) throw rt::ArgumentNullException("action");
    Walk(action, [] { return true; });
  }

 protected:
  // Asks `goesOn` after each listener that has not failed.
  template <class Call, class GoesOn>
  void Walk(const Call& call, const GoesOn& goesOn) {
    if (m_IsClear) return;
    const Invocation invocation(*this);
    for (const Listener& listener : m_Actions) {
      if (DropIfCancelled(listener)) continue;
      bool hasReturned = true;
      try {
        call(listener.Action);
      } catch (...) {
        hasReturned = false;
        rt::LogException(std::current_exception());
      }
      DropIfCancelled(listener);
      if (m_IsClear || (hasReturned && !goesOn())) break;
    }
  }

 private:
  struct Listener {
    TAction Action;
    rt::CancelToken Token;
  };
  enum class Mode { Add, Remove };
  struct Pending {
    Mode mode;
    Listener listener;
  };

  // Counts a running invoke, and keeps the list through it.
  class Invocation {
   public:
    explicit Invocation(MonoEvent& list) : _list(&list) {
      if (list.m_InvokeDepth >= 255)
        throw rt::InvalidOperationException("MonoEvent invoke depth overflow. Max depth is 255.");
      ++list.m_InvokeDepth;
    }
    ~Invocation() {
      if (--_list->m_InvokeDepth == 0 && (_list->m_IsClear || !_list->m_Pendings.empty())) _list->ApplyPendings();
    }

   private:
    const rt::Ref<MonoEvent> _list;
  };

  auto Find(const TAction& action) { return std::ranges::find(m_Actions, action, &Listener::Action); }

  // Returns the entry that the delegate would have if the waiting changes were made now.
  const Listener* FindEffective(const TAction& action) {
    for (auto pending = m_Pendings.rbegin(); pending != m_Pendings.rend(); ++pending) {
      if (pending->listener.Action != action) continue;
      if (pending->mode == Mode::Remove) return nullptr;
      if (!pending->listener.Token.IsCancelled()) return &pending->listener;
    }
    const auto found = Find(action);
    return found == m_Actions.end() ? nullptr : &*found;
  }

  bool DropIfCancelled(const Listener& listener) {
    const bool isCancelled = listener.Token.CanBeCancelled() && listener.Token.IsCancelled();
    if (isCancelled) Drop(listener);
    return isCancelled;
  }
  // Spares the same delegate where it has been added anew under another token.
  [[gnu::cold, gnu::noinline]] void Drop(const Listener& listener) {
    const Listener* effective = FindEffective(listener.Action);
    if (effective && effective->Token == listener.Token) Remove(listener.Action);
  }

  // What a listener held is released only when the list is whole again: its destructors may come back here.
  void Change(Pending change) {
    if (m_InvokeDepth > 0) return m_Pendings.push_back(std::move(change));
    const auto found = Find(change.listener.Action);
    if (change.mode == Mode::Remove) {
      if (found == m_Actions.end()) return;
      const Listener leaving = std::move(*found);
      m_Actions.erase(found);
    } else if (!change.listener.Token.IsCancelled()) {
      if (found == m_Actions.end())
        m_Actions.push_back(std::move(change.listener));
      else if (found->Token.IsCancelled())
        std::swap(*found, change.listener);
    }
  }

  void ApplyPendings() {
    std::vector<Pending> pendings = std::exchange(m_Pendings, {});
    if (std::exchange(m_IsClear, false)) return Clear();
    for (Pending& pending : pendings) Change(std::move(pending));
    pendings.clear();
    m_Pendings.swap(pendings);  // keeps the memory for the next time
  }

  bool m_IsClear = false;
  int m_InvokeDepth = 0;
  std::vector<Pending> m_Pendings;
  std::vector<Listener> m_Actions;  // stays as it is while an invoke runs
};

// Listeners get plain values as they are, and all else by const reference.
template <class T>
using Argument = std::conditional_t<std::is_trivially_copyable_v<T>, T, const T&>;

template <class... T>
class MonoEventOf : public MonoEvent<rt::Action<Argument<T>...>> {
  RT_LOCAL_OBJECT(MonoEventOf)
  using MonoEvent<rt::Action<Argument<T>...>>::Invoke;
  void Invoke(Argument<T>... arguments) {
    this->Walk([&](const auto& listener) { listener.CallKept(arguments...); }, [] { return true; });
  }
};

using MonoEvent0 = MonoEventOf<>;
template <class T>
using MonoEvent1 = MonoEventOf<T>;
template <class T0, class T1>
using MonoEvent2 = MonoEventOf<T0, T1>;
template <class T0, class T1, class T2>
using MonoEvent3 = MonoEventOf<T0, T1, T2>;
template <class T0, class T1, class T2, class T3>
using MonoEvent4 = MonoEventOf<T0, T1, T2, T3>;

// A list of listeners that answer.
template <class T0, class T1, class TResult>
class MonoFunc2 : public MonoEvent<rt::Delegate<TResult(Argument<T0>, Argument<T1>)>> {
  RT_LOCAL_OBJECT(MonoFunc2)
  // Returns the last answer, or `defaultResult` when nobody gave one. The first answer that `funcShouldContinue`
  // rejects is the last. A listener that fails, or whose owner is gone, gives none.
  TResult Invoke(Argument<T0> a, Argument<T1> b, TResult defaultResult,
                 const rt::Delegate<bool(Argument<TResult>)>& funcShouldContinue = {}) {
    TResult result = std::move(defaultResult);
    bool hasAnswered = false;
    this->Walk(
        [&](const auto& listener) {
          hasAnswered = !listener.IsSilent();
          if (hasAnswered) result = listener.CallKept(a, b);
        },
        [&] { return !hasAnswered || !funcShouldContinue || funcShouldContinue(result); });
    return result;
  }
};

}  // namespace Tovu::E3D::Events
