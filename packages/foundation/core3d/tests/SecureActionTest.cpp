/*
 * Checks when a wrapped callback falls silent: with its module, its token or its reference. Each
 * case calls the wrapper, ends the thing it depends on and calls again, while a counter shows
 * whether the callback really ran. The module mark is shared by all wrappers of the module, so the
 * first test takes it back before it ends.
 */
#include "foundation/core3d/SecureAction.h"

#include <thread>

#include "engine/core/Module.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Zaziv::Core3D {
namespace {

const int32_t kOwnModule = rt::Module::Platform().GetHash();

class Thing : public rt::Object {
  RT_LOCAL_OBJECT(Thing)
};

struct SecureActions : testing::Test {
  int calls = 0;
  // Kept as fields so that several wrappers can share one callback, which the comparisons of
  // equality need.
  rt::Action<> count = [this] { ++calls; };
  rt::Delegate<int(int)> twice = [this](int value) { return ++calls, value * 2; };
};

TEST_F(SecureActions, GoSilentWithTheirModule) {
  auto action = SecureAction<>::Create(count);
  auto function = SecureFunc<int(int)>::Create(twice);
  action->Invoke();
  EXPECT_EQ(function->Invoke(4), 8);
  SecureActionUtils::SetDead(kOwnModule, true);
  action->Invoke();
  // A silent function returns the default value, so 4 gives 0 instead of 8.
  EXPECT_EQ(function->Invoke(4), 0);
  EXPECT_EQ(calls, 2);

  // Of those made for a dead module only functions ask for the mark, and they recover with the module.
  auto lateAction = SecureAction<>::Create(count);
  auto lateFunction = SecureFunc<int(int)>::Create(twice), asked = SecureFunc<int(int)>::Create(twice);
  EXPECT_TRUE(lateAction->IsValid());
  EXPECT_FALSE(lateFunction->IsValid());
  // Invoking while the module is dead gives the callback up for good. Asking IsValid does not, so
  // lateFunction works again below and asked stays invalid.
  EXPECT_EQ(asked->Invoke(4), 0);
  SecureActionUtils::SetDead(kOwnModule, false);
  EXPECT_EQ(lateFunction->Invoke(4), 8);
  EXPECT_FALSE(asked->IsValid());
  EXPECT_FALSE(action->IsValid());

  SecureActionUtils::ClearEverything();
  EXPECT_FALSE(lateAction->IsValid());
  EXPECT_THROW(SecureActionUtils::IsAlive(0), rt::ArgumentNullException);
}

TEST_F(SecureActions, GoSilentWithTheirTokenAndTheirReference) {
  rt::TestLoop loop;
  rt::LogCapture log;
  auto source = rt::New<rt::CancelSource>();
  auto held = rt::New<Thing>();
  rt::WeakRef<Thing> seen(held);
  auto onToken = SecureAction<int>::Create([this, held](int) { ++calls; }, source->GetToken());
  // From here on only the callback keeps the object alive, so the weak reference tells when the
  // callback is destroyed.
  held = nullptr;
  onToken->Invoke(1);
  // On another thread nothing of the callback is destroyed; it is silent at once all the same.
  std::thread([&] { source->Cancel(); }).join();
  EXPECT_TRUE(seen.IsAlive());
  onToken->SafeInvoke(1);
  // The loop's step releases the callback on this thread.
  loop.Step();
  EXPECT_FALSE(seen.IsAlive());
  // A token that is already cancelled makes the wrapper invalid from the start.
  EXPECT_FALSE(SecureAction<>::Create(count, source->GetToken())->IsValid());

  auto reference = rt::New<Thing>();
  auto onReference = SecureAction<int, int>::Create([this](int, int) { ++calls; }, reference);
  onReference->Invoke(1, 2);
  // The wrapper does not keep its reference alive, so dropping the last one silences it.
  reference = nullptr;
  onReference->Invoke(1, 2);
  EXPECT_EQ(calls, 2);

  auto fails = SecureFunc<int()>::Create([]() -> int { throw rt::InvalidOperationException("no"); });
  // SafeInvoke logs the exception and returns 0, whereas Invoke passes it on; a failure does not
  // use up the callback.
  EXPECT_EQ(fails->SafeInvoke(), 0);
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  EXPECT_THROW(fails->Invoke(), rt::InvalidOperationException);
  EXPECT_THROW(SecureAction<>::Create(nullptr), rt::ArgumentNullException);
}

TEST_F(SecureActions, AreEqualByCallbackAndReference) {
  auto one = rt::New<Thing>(), two = rt::New<Thing>();
  auto a = SecureAction<>::Create(count, one), b = SecureAction<>::Create(count, one);
  EXPECT_TRUE(*a == *b && a->Equals(b) && a->GetHashCode() == b->GetHashCode());
  EXPECT_TRUE(*a != *SecureAction<>::Create(count, two));
  EXPECT_TRUE(*a != *SecureAction<>::Create([] {}, one));
  EXPECT_FALSE(a->Equals(SecureFunc<int(int)>::Create(twice, one)));
  auto plain = SecureAction<>::Create(count);
  // Without a reference a wrapper equals nothing, not even itself.
  EXPECT_TRUE(*plain != *plain);
  auto single = SecureAction<int>::CreateWithRef([](int) {}, one);
  EXPECT_TRUE(*single == *single);
}

}  // namespace
}  // namespace Kestrum::Zaziv::Core3D
