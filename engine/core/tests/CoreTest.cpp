/*
 * Tests the core object model: references, type descriptions, casts, boxes, ordered maps,
 * delegates and events. A small family of classes and interfaces comes first, is described with
 * RT_CLASS, and is then used both directly and by name through Type. Many tests let a destructor
 * or a listener change the very container that is dropping or calling it, and check that the
 * container is whole afterwards. Expected numbers depend on the starting values of the fixtures,
 * so a changed default there shows up in tests further down.
 */
#include <random>
#include <thread>

#include "engine/core/Delegate.h"
#include "engine/core/Describe.h"
#include "engine/core/EngineObject.h"
#include "engine/core/Enum.h"
#include "engine/core/Event.h"
#include "engine/core/Log.h"
#include "engine/core/ThreadSafeEvent.h"
#include "tests/support/Allocations.h"
#include "tests/support/LogCapture.h"

namespace core_test {

// Needs an address of its own kind, as vector registers do.
struct alignas(32) Wide {
  float values[8] = {};
};

// Wild has all three low bits set, so the numbers 1 and 6 combine to it. The long list in
// DescribesMembersBasesAndValues depends on that.
enum class Mood { Calm, Wild = 7 };
RT_ENUM(Mood, Calm, Wild)

struct Point {
  RT_RECORD(Point)
  int x = 1;
  float y = 2;
  bool operator==(const Point&) const = default;
};

class ISavable : public rt::Interface {
  RT_INTERFACE(ISavable)
  virtual int Save() = 0;
};

constexpr rt::Tag Hide{"Hide"};

// Virtual inheritance leaves one ISavable in an IShop, though both IStore and IShelf lead to it.
// With plain inheritance there would be two, and converting to ISavable would be ambiguous.
class IStore : public virtual ISavable {
  RT_INTERFACE(IStore)
};
class IShelf : public virtual ISavable {
  RT_INTERFACE(IShelf)
};
class IShop : public virtual IStore, public virtual IShelf {
  RT_INTERFACE(IShop)
};

class Base : public rt::Object {
  RT_OBJECT(Base)
  std::string name = "base";
};

// Has ISavable as a plain base, while Stall has it as a virtual one, so casts are tried on both
// layouts.
class Thing : public Base, public ISavable {
  RT_OBJECT(Thing)
  int Save() override { return count; }
  float GetRange() const { return _range; }
  void SetRange(float v) { _range = v; }
  void Count(int value) { count += value; }
  int count = 3;
  std::vector<Point> points;
  rt::Ref<Base> friend_;
  rt::OrderedMap<std::string, int> ages;
  Mood mood = Mood::Wild;
  static inline int made = 0;

 private:
  // The tests call it by exactly this name and expect "Destroy" to be missing, so renaming it
  // breaks them.
  int Destory(int code, const std::string& text) { return code + static_cast<int>(text.size()); }
  float _range = 0.5f;
};

class Stall : public Base, public virtual ISavable {
  RT_OBJECT(Stall)
  int Save() override { return coins; }
  int coins = 4;
};
// Stall and IShop share the one virtual ISavable, so the Save of Stall serves calls that come
// through the shop interfaces too.
class CornerShop : public Stall, public virtual IShop {
  RT_OBJECT(CornerShop)
  int apples = 9;
};

}  // namespace core_test

// Stands outside core_test because a specialization must be declared in a namespace that encloses
// the template. It also has to come before the first use of Wide in a Box.
template <>
struct rt::TypeResolver<core_test::Wide> : rt::OpaqueType<core_test::Wide> {};

namespace core_test {

RT_CLASS(Point, RT_FIELD(x), RT_FIELD(y));
RT_CLASS(ISavable, RT_METHOD(Save));
RT_CLASS(IStore, RT_BASES(ISavable));
RT_CLASS(IShelf, RT_BASES(ISavable));
RT_CLASS(IShop, RT_BASES(IStore, IShelf));
RT_CLASS(Base, RT_FIELD(name));
RT_CLASS(Stall, RT_BASES(Base, ISavable), RT_FIELD(coins));
RT_CLASS(CornerShop, RT_BASES(Stall, IShop), RT_FIELD(apples));
// The field friend_ is described as "friend", which is a C++ keyword and cannot be the name of the
// member itself. Destory is private and marked Hidden, yet Type::Invoke must still find it.
RT_CLASS(Thing, RT_BASES(Base, ISavable), RT_FIELD(count).With(Hide), RT_FIELD(points), RT_FIELD(friend_).As("friend"),
         RT_FIELD(ages), RT_FIELD(mood), RT_PROPERTY(Range), RT_STATIC_FIELD(made), RT_METHOD(Destory).Hidden());

using namespace rt;

TEST(Object, AnEndedObjectIsAbsentButReadable) {
  class Ending : public Object {
    RT_LOCAL_OBJECT(Ending)
    using Object::MarkDestroyed;
    int value = 5;
  };
  int64_t before = Object::GetLiveCount();
  {
    Ref<Ending> ref = New<Ending>();
    WeakRef<Ending> weak = ref;
    // From here on the object counts as absent though its memory remains, since ref still holds
    // it. That is why ref tests false without being null, and why the weak reference is alive but
    // locks to nothing.
    ref->MarkDestroyed();
    EXPECT_FALSE(ref);
    EXPECT_FALSE(ref.IsNull());
    EXPECT_EQ(ref->value, 5);
    EXPECT_FALSE(weak.Lock());
    EXPECT_TRUE(weak.IsAlive());
    ref = nullptr;
    EXPECT_TRUE(weak.Lock().IsNull());
    EXPECT_THROW(ref->value = 1, NullReferenceException);
  }
  // Compared after the inner scope, when both references are gone, so an object that was kept too
  // long would show here.
  EXPECT_EQ(Object::GetLiveCount(), before);
}

class Picture : public rt::EngineObject {
  RT_LOCAL_OBJECT(Picture, rt::EngineObject)
};

TEST(EngineObject, HasANameAndANumberOfItsOwn) {
  auto a = rt::New<Picture>(), b = rt::New<Picture>();
  EXPECT_NE(a->GetInstanceID(), b->GetInstanceID());
  a->SetName("leaf");
  // Ends the object while a still refers to it. Its name must remain readable for messages.
  a->DestroyImmediate();
  EXPECT_FALSE(a);
  EXPECT_EQ(a->ToString(), "leaf (Picture)");
}

TEST(Object, MayReferToItselfWhileItIsMadeAndUnmade) {
  class Selfish : public Object {
    RT_LOCAL_OBJECT(Selfish)
    Selfish() : self(this) { Ref<Object> other = New<Thing>(); }
    // Takes and drops a Ref to an object whose end has already begun. This must not start the
    // destructor a second time.
    ~Selfish() override { Ref<Object> temporary(this); }
    WeakRef<Selfish> self;
  };
  Ref<Selfish> ref = New<Selfish>();
  EXPECT_EQ(ref->self.Lock(), ref);
}

// One thread lets go of the last Ref while another turns the only WeakRef into a Ref.
TEST(Object, LivesAsLongAsAnyThreadHoldsIt) {
  struct Shared : Object {
    RT_LOCAL_OBJECT(Shared)
    ~Shared() override {
      { Ref<Object> temporary(this); }
      // Cleared as the last step, so a thread that finds it false has been given a Ref to an
      // object that has already ended.
      isWhole = false;
    }
    bool isWhole = true;
  };
  constexpr int kRounds = 20'000;
  // Passes one WeakRef per round to the other thread, which owns it from then on and deletes it.
  // Setting it back to null lets the main thread finish its round and drop its Ref at about the
  // time the other one calls Lock.
  std::atomic<WeakRef<Shared>*> given = nullptr;
  int broken = 0;
  std::thread other([&] {
    for (int i = 0; i < kRounds; ++i) {
      WeakRef<Shared>* weak;
      while (!(weak = given.load())) std::this_thread::yield();
      given = nullptr;
      const Ref<Shared> ref = weak->Lock();
      delete weak;
      // A null Ref is a proper outcome, as the object may have gone first. The count needs no
      // atomic because it is read only after the join.
      if (!ref.IsNull() && !ref->isWhole) ++broken;
    }
  });
  for (int i = 0; i < kRounds; ++i) {
    const Ref<Shared> ref = New<Shared>();
    given = new WeakRef<Shared>(ref);
    while (given.load()) std::this_thread::yield();
  }
  other.join();
  EXPECT_EQ(broken, 0);
}

TEST(Type, AnInterfaceReachedOnSeveralWaysIsOne) {
  Ref<CornerShop> shop = New<CornerShop>();
  for (const Type* type : {&ISavable::StaticType(), &IStore::StaticType(), &IShelf::StaticType(), &IShop::StaticType()})
    EXPECT_TRUE(Type::Cast(shop.Get(), *type));
  // Goes from the class to one interface, on to another and back down to the class. A static_cast
  // cannot go down from a virtual base, so the last step has to work through the object's
  // description.
  Ref<IShop> cast = Cast<IShop>(Ref<Object>(shop));
  Ref<ISavable> savable = cast;
  EXPECT_EQ(savable->Save(), 4);
  EXPECT_EQ(Cast<ISavable>(cast).Get(), savable.Get());
  EXPECT_EQ(Cast<CornerShop>(savable)->apples, 9);

  const Type& type = CornerShop::StaticType();
  type.FindField("apples")->Set(shop.Get(), 2);
  EXPECT_EQ(shop->apples, 2);
  // The field is declared in Stall, so Get needs the address of the Stall part and not that of the
  // whole shop.
  EXPECT_EQ(type.FindField("coins")->Get(Type::Cast(shop.Get(), Stall::StaticType())), Box(4));
}

// Derives from Object but not from Base, so the field "friend" of a Thing must refuse it.
class Stranger : public Object {
  RT_LOCAL_OBJECT(Stranger)
};

TEST(Type, DescribesMembersBasesAndValues) {
  const Type& type = *Type::Find("core_test.Thing");
  EXPECT_EQ(&type, &Thing::StaticType());
  EXPECT_EQ(type.GetName(), "Thing");
  EXPECT_EQ(type.GetBase(), &Base::StaticType());

  Ref<Object> object = type.Make();
  Ref<ISavable> savable = Cast<ISavable>(object);
  ASSERT_TRUE(savable);
  EXPECT_EQ(savable->Save(), 3);
  EXPECT_FALSE(Cast<Thing>(New<Base>()));
  Ref<Thing> thing = Cast<Thing>(savable);

  // Searches the bases as well and casts the object to the class that declares the member, as the
  // accessors work on that part. For "name" the owner is Base.
  auto write = [&](const char* name, Box value, MemberKind kind = MemberKind::Field) {
    Type::Found found = type.FindMember(name, kind);
    ASSERT_TRUE(found) << name;
    found->Set(Type::Cast(object.Get(), *found.owner), value);
  };
  write("name", "x");
  write("count", 9);
  write("friend", object);
  write("Range", 2.5f, MemberKind::Property);
  EXPECT_EQ(thing->name + std::to_string(thing->count), "x9");
  EXPECT_EQ(thing->friend_, thing);
  EXPECT_EQ(thing->GetRange(), 2.5f);
  // A float is not converted to int, even when it is a whole number.
  EXPECT_THROW(write("count", 9.0f), InvalidCastException);
  EXPECT_THROW(write("friend", New<Stranger>()), InvalidCastException);
  // The object was made its own friend above. Without this line it would hold itself and never be
  // freed.
  thing->friend_ = nullptr;

  Box arguments[] = {4, "abc"};
  // The result is the code plus the length of the text, 4 + 3.
  EXPECT_EQ(Type::Invoke(*object, "Destory", arguments).Get<int>(), 7);
  EXPECT_THROW(Type::Invoke(*object, "Destory"), ArgumentException);
  EXPECT_THROW(Type::Invoke(*object, "Destroy"), MissingMemberException);
  EXPECT_TRUE(type.FindField("count")->Find(Hide));
  EXPECT_EQ(EnumName(Mood::Wild), "Wild");
  EXPECT_EQ(ParseEnum<Mood>("wild", true), Mood::Wild);
  EXPECT_EQ(ParseEnum<Mood>("wild"), std::nullopt);
  std::string flags = "Calm";
  // Appends ",6" and ", 1" in turn, with and without a blank. The items combine as bits, 0 | 6 | 1
  // = 7, however often they are repeated, while a sum would be 700000. The length makes a parser
  // that rescans the text for each item noticeably slow.
  for (int i = 0; i < 200'000; ++i) flags += i % 2 ? ", 1" : ",6";
  EXPECT_EQ(ParseEnum<Mood>(flags), Mood::Wild);
  EXPECT_EQ(ParseEnum<Mood>("Wild,"), std::nullopt);
}

TEST(OrderedMap, KeepsItsOrderWhileEntriesComeAndGo) {
  // The fixed seed gives the same steps on each run, so a failing step number can be reproduced.
  std::mt19937 random(1);
  OrderedMap<int, int> map;
  // A plain list of pairs searched from the front serves as the model that the map must match
  // after each step.
  std::vector<std::pair<int, int>> expected;
  // It grows, shrinks to nothing and grows again.
  for (int step = 0; step < 6000; ++step) {
    const int key = int(random() % 64);
    const auto place = std::ranges::find(expected, key, &std::pair<int, int>::first);
    const bool isThere = place != expected.end();
    // The chance of an erase changes every 500 steps: 30 percent for steps 0 to 499, 90 percent
    // for 500 to 999, then 30 again.
    if (random() % 100 < (step / 500 % 2 ? 90 : 30)) {
      EXPECT_EQ(map.erase(key), isThere);
      if (isThere) expected.erase(place);
    } else {
      map[key] = step;
      // Writing to a key that is present changes its value but not its place in the order.
      if (isThere) place->second = step;
      else expected.emplace_back(key, step);
    }
    ASSERT_TRUE(std::ranges::equal(map, expected)) << step;
    // Looks up each remaining key, since an erase shifts later entries and a position kept for
    // look-ups could fall behind.
    for (size_t i = 0; i < expected.size(); ++i) ASSERT_EQ(map.find(expected[i].first) - map.begin(), i) << step;
    ASSERT_EQ(map.contains(key), std::ranges::count(expected, key, &std::pair<int, int>::first)) << step;
  }
}

TEST(OrderedMap, IsWholeWhenARemovedValueComesBackToIt) {
  struct Leaver : Object {
    RT_LOCAL_OBJECT(Leaver)
    ~Leaver() override { leave(); }
    std::function<void()> leave = [] {};
  };
  OrderedMap<std::string, Ref<Leaver>> map;
  for (int i = 0; i < 12; ++i) map.insert(std::to_string(i), New<Leaver>());
  // Erasing "3" drops the last Ref to its value, whose destructor then erases two more entries in
  // the middle of that call. By then "3" must be gone already. Of 12 entries 9 remain.
  map["3"]->leave = [&] { EXPECT_TRUE(map.erase("11") && map.erase("0") && !map.contains("3")); };
  map.erase("3");
  EXPECT_EQ(map.size(), 9);
  for (size_t i = 0; i < map.size(); ++i) EXPECT_EQ(map.find((map.begin() + i)->first) - map.begin(), i);

  // While clear lets go of the values, the map must already look empty, and the entry added at
  // that moment must survive, which gives a size of 1.
  map["5"]->leave = [&] { EXPECT_TRUE(map.empty() && map.insert("late", New<Leaver>())); };
  map.clear();
  EXPECT_EQ(map.size(), 1);
}

TEST(Box, KeepsTheExactType) {
  Box number = 5;
  EXPECT_TRUE(number.Is<int>());
  EXPECT_FALSE(number.Is<int64_t>());
  EXPECT_THROW(number.Get<float>(), InvalidCastException);
  Box list = std::vector<Point>{{1, 2}, {3, 4}};
  Box copy = list;
  EXPECT_EQ(copy, list);
  // Changes an item inside the copy only. The two boxes differ afterwards because copying a box
  // copies the whole list.
  copy.TryGet<std::vector<Point>>()->at(1).x = 8;
  EXPECT_FALSE(copy == list);
  // Takes one box filled from a value and one made from the type alone, as both must respect the
  // alignment of 32.
  for (const Box& wide : {Box(Wide()), Box::Of(TypeOf<Wide>())})
    EXPECT_EQ(reinterpret_cast<uintptr_t>(wide.GetData()) % 32, 0);
  Box object = New<Thing>();
  EXPECT_TRUE(object.Is<Base>());
  EXPECT_TRUE(object.Is<ISavable>());
  // A box with a reference reports the class of the object itself, which is why it also answers to
  // its bases and interfaces.
  EXPECT_EQ(object.GetType(), &Thing::StaticType());
  EXPECT_TRUE(object.Get<Ref<ISavable>>());
  EXPECT_TRUE(Box(Ref<Thing>()).IsEmpty());
  EXPECT_EQ(Box(std::optional<int>(4)), Box(4));
  EXPECT_EQ(Box(true).ToString(), "True");
}

TEST(Box, IsWholeWhenItsOldValueComesBackToIt) {
  struct Leaver : Object {
    RT_LOCAL_OBJECT(Leaver)
    explicit Leaver(Box& box) : box(box) {}
    // Runs while the box is being given "next". It reads the box as a string, so the new value
    // must be in place before the old one ends, and what it writes must not be overwritten
    // afterwards.
    ~Leaver() override { box = box.Get<std::string>() + std::string(100, '!'); }
    Box& box;
  };
  Box box;
  box = New<Leaver>(box);
  box = "next";
  EXPECT_EQ(box, Box("next" + std::string(100, '!')));
}

class Counter : public Object {
  RT_LOCAL_OBJECT(Counter)
  void Add(int n) { total += n; }
  void Other(int n) { total -= n; }
  int total = 0;
};

TEST(Delegate, IsEqualByFunctionAndTarget) {
  Ref<Counter> a = New<Counter>(), b = New<Counter>();
  Action<int> add{a, &Counter::Add};
  EXPECT_EQ(add, (Action<int>{a.Get(), &Counter::Add}));
  EXPECT_EQ(add, (Action<int>{WeakRef(a), &Counter::Add}));
  EXPECT_FALSE(add == (Action<int>{b, &Counter::Add}));
  EXPECT_FALSE(add == (Action<int>{a, &Counter::Other}));
  class Special : public Counter {
    RT_LOCAL_OBJECT(Special, Counter)
  };
  Ref<Special> special = New<Special>();
  // Special inherits Add, so both expressions name the same member function, and the two
  // references lead to the same object.
  EXPECT_EQ((Action<int>{special, &Special::Add}), (Action<int>{Ref<Counter>(special), &Counter::Add}));
  auto make = [&] { return Action<int>([&a](int n) { a->total = n; }); };
  Action<int> lambda = make(), copy = lambda;
  EXPECT_EQ(lambda, copy);
  // Both lambdas come from one expression and have the same type, but each call of make creates a
  // function of its own. Only copies of one delegate are equal.
  EXPECT_FALSE(lambda == make());
  EXPECT_THROW(Action<int>()(1), NullReferenceException);
}

TEST(Delegate, HoldsItsTargetAsAsked) {
  Ref<Counter> target = New<Counter>();
  Delegate<void(int)> weak{WeakRef(target), &Counter::Add}, strong{target, &Counter::Add};
  // Stays usable after target is cleared only because the strong delegate still holds the counter.
  // It must not be used once strong is cleared.
  Counter* raw = target.Get();
  target = nullptr;
  weak(2);
  strong(3);
  EXPECT_EQ(raw->total, 5);
  strong = nullptr;
  // The counter has ended, so this call does nothing and throws nothing.
  weak(2);
  EXPECT_TRUE(weak.GetTarget().IsNull());
}

TEST(Event, ForgetsListenersWhoseOwnerIsGone) {
  rt::Event<int> event;
  Ref<Counter> owner = New<Counter>();
  event.Add({WeakRef(owner), &Counter::Add});
  event.Raise(2);
  EXPECT_EQ(owner->total, 2);
  EXPECT_FALSE(event.IsEmpty());
  owner = nullptr;
  // Nothing was removed or raised in between, so IsEmpty itself must leave out listeners whose
  // owner has gone.
  EXPECT_TRUE(event.IsEmpty());
}

TEST(Event, KeepsAListenerThatRemovesItself) {
  rt::Event<> event;
  std::string calls;
  Action<> once;
  // Removes itself from the event and clears its own variable, then still reads the captured text.
  // The event has to keep the function alive until the call returns. The text is long enough to
  // need memory of its own, which makes a use after its end easier to notice.
  once = [&, text = std::string(100, 'x')] {
    event.Remove(once);
    once = nullptr;
    calls += text;
  };
  event.Add(once);
  // Its end comes back to the event.
  struct Leaver {
    ~Leaver() { event.Clear(); }
    rt::Event<>& event;
  };
  // The event holds the only Leaver through this listener. Dropping the listener therefore calls
  // Clear again from within the Clear below.
  event.Add([kept = std::make_shared<Leaver>(event)] {});
  event.Raise();
  event.Raise();
  EXPECT_EQ(calls, std::string(100, 'x'));
  event.Clear();
  EXPECT_TRUE(event.IsEmpty());
}

TEST(Event, SurvivesFailingAndChangingListeners) {
  LogCapture log;
  rt::Event<int> event;
  std::string calls;
  Action<int> last = [&](int) { calls += "c"; };
  event.Add([&](int) {
    calls += "a";
    event.Remove(last);
    event.Add([&](int) { calls += "d"; });
    throw InvalidOperationException("no");
  });
  event.Add([&](int) { calls += "b"; });
  event.Add(last);
  event.Raise(1);
  // The first listener removes "c", adds "d" and throws. The second still runs, the removed one is
  // skipped, and the added one waits for the next raise, which leaves "ab".
  EXPECT_EQ(calls, "ab");
  EXPECT_EQ(log.Lines(LogType::Exception), std::vector<std::string>{"InvalidOperationException: no"});
}

TEST(Event, KeepsAListenerThatLeavesThroughItsCall) {
  struct Leaving : Object {
    RT_LOCAL_OBJECT(Leaving)
    void OnEvent(int value) {
      event->Clear();
      // Makes the event reuse or move its storage while the call is still running. The next line
      // touches the object, so the raise must hold its target until the method returns.
      for (int i = 0; i < 100; ++i) event->Add([](int) {});
      sum += value;
    }
    rt::Event<int>* event = nullptr;
    int sum = 0;
  };
  rt::Event<int> event;
  Ref<Leaving> leaving = New<Leaving>();
  leaving->event = &event;
  event.Add({leaving, &Leaving::OnEvent});
  WeakRef<Leaving> weak = leaving;
  // Leaves the listener in the event as the only owner, so the Clear in OnEvent gives up the last
  // lasting reference.
  leaving = nullptr;
  event.Raise(3);
  EXPECT_FALSE(weak.IsAlive());
}

TEST(Event, RaisesWithoutAllocating) {
  rt::Event<int> event;
  Ref<Thing> thing = New<Thing>();
  Action<int> each[] = {{thing, &Thing::Count}, {WeakRef(thing), &Thing::Count}, [&](int value) { thing->Count(value); }};
  for (auto& listener : each) event.Add(listener);
  // Taken after the listeners are added, because only raising and calling must do without
  // allocations.
  int64_t before = test_support::CountAllocations();
  event.Raise(2);
  for (auto& listener : each) listener(2);
  EXPECT_EQ(test_support::CountAllocations(), before);
  // Starts at 3, and three listeners add 2 each in the raise and again in the direct calls: 3 + 6
  // + 6 = 15.
  EXPECT_EQ(thing->count, 15);
}

TEST(Exception, NamesAreReadableInTraces) {
  EXPECT_EQ(Demangle("_ZN2rt8FileTest4OpenEi"), "rt::FileTest::Open(int)");
  // The compiler's newest form, which the library cannot read.
  EXPECT_EQ(
      Demangle("_ZN2rt7GuardedIRKNS_8DelegateIFvvEEEQsr3stdE9is_void_vINSt13invoke_resultIRT_JEE4typeEEEEvOS7_PNS_"
               "6ObjectE"),
      "rt::Guarded");
}

TEST(ThreadSafeEvent, CallsThoseWhoWereThereWhenTheRaiseBegan) {
  ThreadSafeEvent<int> event;
  LogCapture log;
  int sum = 0;
  Action<int> add = [&](int x) { sum += x; };
  event.Add([](int) { throw InvalidOperationException("deaf"); });
  event.Add([&](int) {
    event.Remove(add);
    event.Add([&](int x) { sum += 100 * x; });
  });
  event.Add(add);
  event.Raise(1);
  // The removed listener still runs in this raise, unlike in Event, where a removal takes effect
  // at once. The added one does not run yet.
  EXPECT_EQ(sum, 1);
  EXPECT_TRUE(log.Contains("deaf"));
  event.Raise(2);
  // Now the listener added in the first raise adds 100 * 2 to the 1 from before. The one added
  // during this raise has to wait again.
  EXPECT_EQ(sum, 201);

  event.Clear();
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int k = 0; k < 100; ++k) {
        // Each pass makes a delegate equal only to its own copies, so Remove takes out just the
        // one this thread added. The event is empty at the end only if no addition or removal was
        // lost between the threads.
        Action<int> mine = [k](int) { (void)k; };
        event.Add(mine);
        event.Raise(k);
        event.Remove(mine);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_TRUE(event.IsEmpty());
}

}  // namespace core_test
