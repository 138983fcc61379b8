/*
 * Checks small helpers: holders that call a stored function, lifetimes bound to an object or a
 * pool, and map access with defaults.
 */
#include "sub-apps/frwk/tests/Runtime.h"
#include "sub-apps/frwk/utility/DictionaryExtensions.h"
#include "sub-apps/frwk/utility/ILAction.h"
#include "sub-apps/frwk/utility/ManagedDestroyable.h"

namespace frwk_tests {

TEST(CallbackHolders, CallWhatTheyHold) {
  int sum = 0;
  New<ILAction<int, int>>([&](int a, int b) { sum = a + b; })->Invoke(1, 2);
  EXPECT_EQ(sum, 3);
  // An empty action is simply not called, while an empty function throws, as it has no result to
  // give.
  New<ILAction<int>>(nullptr)->Invoke(1);
  EXPECT_EQ(New<ILFunc<int(int)>>([](int a) { return -a; })->Invoke(5), -5);
  EXPECT_THROW(New<ILFunc<int()>>(nullptr)->Invoke(), rt::NullReferenceException);
}

TEST(ManagedDestroyables, LiveAsLongAsTheirObject) {
  auto object = New<SObjectInternal>();
  auto pool = New<ManagedDestroyablePool>();
  auto early = pool->CreateDestoryable(object), late = pool->CreateDestoryable(New<SObjectInternal>());
  int ended = 0, heard = 0;
  early->GetOnDestroy()->AddListener([&] { ++ended; });
  late->GetOnDestroy()->AddListener([&] { ++ended; });
  auto event = New<Kestrum::Brio::SimpleEvent>();
  event->AddListener(early, [&] { ++heard; });
  event->Trigger();
  // The end of the object silences its listener on the event, so heard stays 1. The listeners for
  // the destruction itself wait until the pool is disposed, which is why ended goes from 0 to 2
  // there.
  object->Dispose();
  event->Trigger();
  EXPECT_EQ(heard, 1);
  EXPECT_TRUE(early->GetDestroyed());
  EXPECT_FALSE(late->GetDestroyed());
  EXPECT_EQ(ended, 0);
  pool->Dispose();
  EXPECT_TRUE(late->GetDestroyed());
  EXPECT_EQ(ended, 2);
  EXPECT_TRUE(pool->CreateDestoryable(nullptr)->GetDestroyed());
}

TEST(Dictionaries, KeepWhatWasAskedFor) {
  std::map<std::string, int> map;
  EXPECT_EQ(DictionaryExtensions::Get(map, "a", 5), 5);
  // The first Get stored its default 5 under "a", so the default 6 no longer matters. Without a
  // default, Get stores 0 for "b".
  EXPECT_EQ(DictionaryExtensions::Get(map, "a", 6), 5);
  EXPECT_EQ(DictionaryExtensions::Get(map, "b"), 0);
  DictionaryExtensions::Set(map, "b", 7);
  EXPECT_EQ(map, (std::map<std::string, int>{{"a", 5}, {"b", 7}}));
}

}  // namespace frwk_tests
