/*
 * Checks events with and without owners, the life cycle of destroyable owners and the delegates
 * bound to them. Most event tests use a Recorder whose listeners each add one letter, so a string
 * shows who was called and in which order. An action can be run inside a chosen listener to change
 * the event in the middle of a trigger. The last test compares the order of owners with a simple
 * model over many random steps.
 */
#include <random>
#include "engine/core/Log.h"
#include "foundation/plainkit/Destroyable.h"
#include "foundation/plainkit/SafeDelegate.h"
#include "tests/support/Allocations.h"
#include "tests/support/LogCapture.h"

namespace plainkit_test {
using namespace Plainkit;
using rt::New;
using rt::Ref;

// Writes down who was called, and does one more thing when told to.
class Recorder : public rt::Object {
  RT_LOCAL_OBJECT(Recorder)
  void A() { Note('a'); }
  void B() { Note('b'); }
  void C() { Note('c'); }
  void D() { Note('d'); }

  // What was called by one trigger, in order.
  std::string Trigger() {
    // Drops letters left by earlier triggers, so the result belongs to this one alone.
    calls.clear();
    event->Trigger();
    return calls;
  }
  // The same, with `action` run inside the first call of `at`.
  std::string Trigger(char at, rt::Action<> action) {
    _at = at;
    _inside = std::move(action);
    return Trigger();
  }

  Ref<SimpleEvent> event = New<SimpleEvent>();
  std::string calls;

 private:
  void Note(char name) {
    calls += name;
    // The action is taken out before it runs, so it runs once even if the listener is called again
    // or the action itself triggers.
    if (name == _at && _inside) std::exchange(_inside, nullptr)();
  }
  char _at = 0;
  rt::Action<> _inside;
};

class SimpleEvents : public testing::Test {
 protected:
  Ref<Recorder> r = New<Recorder>();
  SimpleEvent& event = *r->event;
  Ref<SimpleDestroyable> owner = New<SimpleDestroyable>();
  // These hold the recorder strongly, and the recorder holds the event; as listeners they close a
  // ring.
  rt::Action<> a{r, &Recorder::A}, b{r, &Recorder::B}, c{r, &Recorder::C}, d{r, &Recorder::D};

  // Breaks the ring between recorder, event and listeners, which would otherwise keep them all
  // alive.
  void TearDown() override { event.RemoveAllListeners(); }
};

TEST_F(SimpleEvents, CallPlainListenersThenThoseOfOwners) {
  event.AddListener(owner, c);
  event.AddListener(a);
  event.AddListener(a);
  event.AddListener(owner, a);
  event.AddListener(b);
  // The plain ones come first as a, a, b, although c was added before them; then the owner's c and
  // a. Equal listeners are kept twice and called twice.
  EXPECT_EQ(r->Trigger(), "aabca");
  // An equal new delegate takes away one occurrence of each list.
  event.RemoveListener({r, &Recorder::A});
  // One a is gone from the plain list and one from the owner's, which leaves a, b and then c.
  EXPECT_EQ(r->Trigger(), "abc");
  event.RemoveListener(owner);
  EXPECT_EQ(r->Trigger(), "ab");
}

TEST_F(SimpleEvents, SkipAndDropTheListenersOfADestroyedOwner) {
  event.AddListener(owner, a);
  // Only the event holds this owner, and that is enough to keep its listener going.
  event.AddListener(New<SimpleDestroyable>(), b);
  rt::WeakRef<SimpleDestroyable> weak = owner;
  EXPECT_EQ(r->Trigger(), "ab");
  owner->Dispose();
  owner = nullptr;
  EXPECT_TRUE(weak.IsAlive());  // so that the event can still ask it
  // This trigger skips the disposed owner and also lets go of it, which the next check relies on.
  EXPECT_EQ(r->Trigger(), "b");
  EXPECT_FALSE(weak.IsAlive());
}

TEST_F(SimpleEvents, DropWeaklyBoundListenersWithTheirTarget) {
  auto target = New<Recorder>();
  event.AddListener({rt::WeakRef(target), &Recorder::A});
  event.AddListener(owner, {rt::WeakRef(target), &Recorder::B});
  // From here on the event alone keeps the owner alive.
  rt::WeakRef<SimpleDestroyable> weak = std::exchange(owner, nullptr);
  r->Trigger();
  EXPECT_EQ(target->calls, "ab");
  target = nullptr;
  // The trigger finds both targets gone and drops the listeners; the owner goes with its last one.
  r->Trigger();
  EXPECT_FALSE(weak.IsAlive());
}

TEST_F(SimpleEvents, FinishTheListenersOfAnOwnerThatEndsAmongThem) {
  event.AddListener(owner, a);
  event.AddListener(owner, b);
  // The owner is disposed inside its first listener, yet its second still runs; only the next
  // trigger leaves both out.
  EXPECT_EQ(r->Trigger('a', {owner, &SimpleDestroyable::Dispose}), "ab");
  EXPECT_EQ(r->Trigger(), "");
}

TEST_F(SimpleEvents, LogAFailingListenerAndCallTheRest) {
  rt::LogCapture log;
  event.AddListener(a);
  event.AddListener(b);
  event.AddListener(owner, c);
  // The letter is written before the throw, so a shows up as well.
  EXPECT_EQ(r->Trigger('a', [] { throw rt::InvalidOperationException("no score"); }), "abc");
  ASSERT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  EXPECT_TRUE(log.Contains("no score"));
}

TEST_F(SimpleEvents, ApplyChangesOfATriggerAtItsEndAdditionsFirst) {
  event.AddListener(a);
  event.AddListener(b);
  auto change = [this] {
    event.RemoveListener(b);  // there once: still called now, and there once afterwards
    event.AddListener(b);
    event.RemoveListener(c);  // not there: stays away
    event.AddListener(c);
    event.AddListener(owner, d);
  };
  // c and d were added during this trigger and are not called by it.
  EXPECT_EQ(r->Trigger('a', change), "ab");
  // At the end the additions give a, b, b, c and d for the owner; then the removals take one b and
  // the c, which leaves a, b, d.
  EXPECT_EQ(r->Trigger(), "abd");
}

TEST_F(SimpleEvents, RemoveAllStopsThePlainListenersAndEmptiesTheEvent) {
  event.AddListener(a);
  event.AddListener(b);
  event.AddListener(c);
  event.AddListener(owner, d);
  auto removeAll = [this] {
    event.AddListener(a);
    event.RemoveAllListeners();
  };
  // The removal happens inside b: the plain c is no longer called, but the owner's d still is. The
  // a added just before is dropped too.
  EXPECT_EQ(r->Trigger('b', removeAll), "abd");
  EXPECT_EQ(r->Trigger(), "");
}

TEST_F(SimpleEvents, IgnoreATriggerInsideATrigger) {
  event.AddListener(a);
  event.AddListener(b);
  // The inner trigger returns at once, otherwise the letters would repeat.
  EXPECT_EQ(r->Trigger('a', [this] { event.Trigger(); }), "ab");
}

TEST_F(SimpleEvents, RefuseWhatIsMissing) {
  auto parameterOf = [](auto call) -> std::string {
    try {
      call();
      return "no error";
    } catch (const rt::ArgumentNullException& e) {
      return e.GetParamName();
    }
  };
  EXPECT_EQ(parameterOf([&] { event.AddListener(rt::Action<>()); }), "action");
  EXPECT_EQ(parameterOf([&] { event.AddListener(owner, nullptr); }), "action");
  // The name is compared exactly as the event spells it.
  EXPECT_EQ(parameterOf([&] { event.AddListener(nullptr, a); }), "destoryable");
  // Removing nothing is allowed, unlike adding nothing.
  EXPECT_EQ(parameterOf([&] { event.RemoveListener(rt::Action<>()); }), "no error");
  EXPECT_EQ(parameterOf([&] { event.RemoveListener(Ref<IDestroyable>()); }), "no error");
}

// An owner whose destructor comes back to the event that drops it.
class Clinging : public SimpleDestroyable {
  RT_LOCAL_OBJECT(Clinging, SimpleDestroyable)
  explicit Clinging(Ref<SimpleEvent> event) : _event(std::move(event)) {}
  // Removes, adds and triggers while the event is letting go of this owner, so the event's lists
  // must be in order before it releases anything.
  ~Clinging() override {
    _event->RemoveListener(&Other);
    _event->AddListener(&Other);
    _event->Trigger();
  }
  static void Other() {}

 private:
  Ref<SimpleEvent> _event;
};

TEST_F(SimpleEvents, MayBeChangedByWhatDiesWithAListener) {
  // The event is the only holder of these owners, so removing their listener runs the destructors.
  for (int i = 0; i < 3; ++i) event.AddListener(New<Clinging>(r->event), a);
  event.AddListener(owner, b);
  event.RemoveListener(a);
  // The destructors have added Other several times, but it writes no letter.
  EXPECT_EQ(r->Trigger(), "b");
  event.AddListener(New<Clinging>(r->event), a);
  // The destructor adds a listener again during the removal; it must not upset the event.
  event.RemoveAllListeners();
  EXPECT_EQ(r->Trigger(), "");
}

TEST_F(SimpleEvents, OutliveTheirOwnTrigger) {
  auto holder = New<Recorder>();
  // Drops the last outside reference in the middle of the trigger; the event has to hold itself
  // until the second listener has run.
  holder->event->AddListener([&] { holder->event = nullptr; });
  holder->event->AddListener(a);
  SimpleEvent* last = holder->event.Get();
  last->Trigger();
  EXPECT_EQ(r->calls, "a");

  // The last to hold this one is dropped by the end of the trigger.
  auto held = New<SimpleEvent>();
  rt::WeakRef<SimpleEvent> seen(held);
  last = held.Get();
  // Event and owner hold each other here, so the event outlives the next line. The listener breaks
  // the ring, and the owner's destructor then releases the event's last reference.
  last->AddListener(New<Clinging>(held), [&] { last->RemoveAllListeners(); });
  held = nullptr;
  last->Trigger();
  EXPECT_FALSE(seen.IsAlive());
}

TEST_F(SimpleEvents, AllocateNothingInSteadyState) {
  auto scores = New<SimpleEventOf<int, float>>();
  int sum = 0;
  scores->AddListener([&sum](int score, float factor) { sum += static_cast<int>(score * factor); });
  event.AddListener(a);
  event.AddListener(owner, b);
  // Changes made during a trigger have to be stored until its end, and that must not allocate in
  // each frame either.
  event.AddListener(owner, [this] {
    event.AddListener(c);
    event.RemoveListener(c);
  });
  auto frame = [&] {
    scores->Trigger(3, 2.0f);
    r->Trigger();
  };
  // The first frame may allocate while the storage grows; only the ones after it are counted.
  frame();
  int64_t before = test_support::CountAllocations();
  for (int i = 0; i < 10; ++i) frame();
  EXPECT_EQ(test_support::CountAllocations(), before);
  // Allocates on purpose: if the count does not move, nothing is being counted and the check above
  // proved nothing.
  New<SimpleDestroyable>();
  if (test_support::CountAllocations() == before) GTEST_SKIP() << "allocations are counted by the sanitizer alone";
  // Eleven frames, the first and ten more, at 3 * 2 each.
  EXPECT_EQ(sum, 66);
}

class Worker : public Destroyable {
  RT_LOCAL_OBJECT(Worker, Destroyable)
  explicit Worker(bool fails = false) : _fails(fails) {}
  std::string log;
  int Answer(int x) { return x + 1; }

 protected:
  void OnDispose() override {
    // During OnDispose the object must still count as alive and valid; a question mark in the log
    // shows that it did not.
    log += GetDestroyed() || !IsValid(Ref<IDestroyable>(this)) ? "?" : "dispose ";
    if (_fails) throw rt::InvalidOperationException("stuck");
  }

 private:
  bool _fails;
};

TEST(Destroyables, EndOnceAndSaySo) {
  auto worker = New<Worker>();
  // Captures a plain pointer: a counted reference would make the worker hold itself through its
  // own event.
  worker->GetOnDestroy()->AddListener([worker = worker.Get()] {
    worker->log += worker->GetDestroyed() ? "?" : "event";
    // A Dispose inside the end does nothing, just like the second one from outside.
    worker->Dispose();
  });
  worker->Dispose();
  worker->Dispose();
  EXPECT_EQ(worker->log, "dispose event");
  EXPECT_TRUE(worker->GetDestroyed());
  // The event is released with the end, so its listeners do not outlive the object.
  EXPECT_TRUE(worker->GetOnDestroy().IsNull());
  EXPECT_FALSE(IsValid(worker));
}

TEST(Destroyables, EndAlsoWhenTheirOwnPartFails) {
  rt::LogCapture log;
  auto worker = New<Worker>(true);
  worker->GetOnDestroy()->AddListener([worker = worker.Get()] { worker->log += "event"; });
  worker->Dispose();
  // The failure is logged and the object ends, but its OnDestroy listeners are not called.
  EXPECT_EQ(worker->log, "dispose ");
  EXPECT_TRUE(worker->GetDestroyed());
  EXPECT_TRUE(log.Contains("stuck"));
}

TEST(SafeDelegates, ForgetTheirCallableWithTheOwner) {
  auto owner = New<SimpleDestroyable>();
  auto worker = New<Worker>();
  rt::WeakRef<Worker> weak = worker;
  auto answer = New<SafeFunc<int(int)>>(owner, rt::Delegate<int(int)>{worker, &Worker::Answer});
  // Without an owner the callable is never run.
  auto silent = New<SafeAction<>>(nullptr, [] { ADD_FAILURE(); });
  // The delegate alone now keeps the worker alive.
  worker = nullptr;
  EXPECT_EQ(answer->Invoke(4), 5);
  rt::Box wrong[] = {"five"};
  EXPECT_THROW(answer->DynamicInvoke(wrong), rt::InvalidCastException);
  // Too few arguments are a different error from one of the wrong type.
  EXPECT_THROW(answer->DynamicInvoke({}), rt::ArgumentException);

  int duringTheEnd = -1;
  // The callable is already forgotten while the owner is ending, so the result is int's default,
  // 0.
  owner->GetOnDestroy()->AddListener([&] { duringTheEnd = answer->Invoke(4); });
  owner->Dispose();
  EXPECT_EQ(duringTheEnd, 0);
  EXPECT_FALSE(weak.IsAlive());
  // The owner itself is still held after its end; the next Invoke notices that and lets go of it.
  EXPECT_EQ(answer->GetRefObj(), owner);
  EXPECT_EQ(answer->Invoke(4), 0);
  EXPECT_TRUE(answer->GetRefObj().IsNull());
  silent->Invoke();
}

TEST(SafeDelegates, LeaveNothingBehindInALivingOwner) {
  auto owner = New<SimpleDestroyable>();
  int64_t before = rt::Object::GetLiveCount();
  // Each delegate dies right after its call, and the living owner must not keep anything on its
  // behalf.
  for (int i = 0; i < 3; ++i) New<SafeAction<>>(owner, [i] { (void)i; })->Invoke();
  EXPECT_EQ(rt::Object::GetLiveCount(), before);
  owner->Dispose();
}

TEST(SimpleEventOwners, KeepTheirOrderWhileOthersComeAndGo) {
  auto event = rt::New<Plainkit::SimpleEvent>();
  std::vector<rt::Ref<Plainkit::IDestroyable>> owners;
  for (int i = 0; i < 24; ++i) owners.push_back(rt::New<Plainkit::SimpleDestroyable>());
  std::vector<size_t> expected, heard;
  // A fixed seed makes every run take the same steps.
  std::mt19937 random(19);
  for (int step = 0; step < 3000; ++step) {
    const size_t who = random() % owners.size();
    if (const auto move = random() % 8; move < 4) {
      event->AddListener(owners[who], [&, who] { heard.push_back(who); });
      // The model has one entry per listener, grouped by owner. Inserting at the first equal entry
      // keeps the group together, and an owner not there yet goes to the end: 2, 5 becomes 2, 2, 5
      // with another 2, and 2, 5, 7 with a 7.
      expected.insert(std::ranges::find(expected, who), who);
    } else {
      if (move == 4)
        std::exchange(owners[who], rt::New<Plainkit::SimpleDestroyable>())->Dispose();
      else
        event->RemoveListener(owners[who]);
      std::erase(expected, who);
    }
    // Triggers about once in 40 steps, so many changes pile up between two comparisons.
    if (random() % 40) continue;
    event->Trigger();
    ASSERT_EQ(std::exchange(heard, {}), expected) << step;
  }
}

}  // namespace plainkit_test
