/*
 * Tests events that are triggered within themselves, callbacks bound to an owner, easing curves,
 * noise and the Thai glyphs. The listeners append a letter and the argument of the trigger to one
 * string, so a single comparison shows who ran, in which trigger and in what order. Curves are
 * checked by their symmetry and by known values, noise by its bounds and steepness along a line,
 * and glyphs by pairs of text and result.
 */
#include "engine/core/Log.h"
#include "foundation/ks-brio/Destroyable.h"
#include "foundation/ks-brio/Ease.h"
#include "foundation/ks-brio/SafeAction.h"
#include "foundation/ks-brio/SimplexNoise.h"
#include "foundation/ks-brio/ThaiFontAdjuster.h"
#include "tests/support/LogCapture.h"

namespace brio_test {
using namespace Kestrum::Brio;
using rt::New;
using rt::Ref;

// What Plainkit's events have in common with these is tested there.
class NestedTriggers : public testing::Test {
 protected:
  Ref<SimpleEventOf<int>> event = New<SimpleEventOf<int>>();
  Ref<SimpleDestroyable> owner = New<SimpleDestroyable>();
  std::string calls;
  // Writes its name and the depth of the trigger.
  rt::Action<int> Note(char name) {
    // The number is the argument that the test passes to Trigger, not the event's own count of its
    // nesting.
    return [this, name](int depth) { calls += name + std::to_string(depth) + " "; };
  }
  void TearDown() override { event->RemoveAllListeners(); }
};

// The inner trigger runs to its end, a1 and b1, before the outer one goes on with b0. The listener
// c is added during a1 but runs in neither, and is there for the next trigger from outside.
TEST_F(NestedTriggers, CallEverybodyAndApplyChangesAtTheOutermostEnd) {
  event->AddListener([this](int depth) {
    calls += "a" + std::to_string(depth) + " ";
    if (depth == 0) event->Trigger(1);
    if (depth == 1) event->AddListener(Note('c'));
  });
  event->AddListener(Note('b'));
  event->Trigger(0);
  EXPECT_EQ(calls, "a0 a1 b1 b0 ");
  calls.clear();
  event->Trigger(2);
  EXPECT_EQ(calls, "a2 b2 c2 ");
}

// Each call triggers the next, so the listener runs 255 deep and the trigger after that throws.
// The innermost call of the listener catches and logs it; the 254 around it return normally, hence
// a single line.
TEST_F(NestedTriggers, StopAtTheirLimitWithALoggedError) {
  rt::LogCapture log;
  int deepest = 0;
  event->AddListener([&](int depth) {
    deepest = depth;
    event->Trigger(depth + 1);
  });
  event->Trigger(1);
  EXPECT_EQ(deepest, 255);
  ASSERT_EQ(log.Lines().size(), 1u);
  // Position 0 means that the line begins with the name of the exception.
  EXPECT_EQ(log.Lines()[0].find("StackOverflowException"), 0u);
  // Here 255 is a mere argument. The nesting starts anew, runs down to the limit again and logs
  // its second line; a count left too high would have thrown out of this call instead.
  event->Trigger(255);  // the depth is back at its start
  EXPECT_EQ(log.Lines().size(), 2u);
}

// The clearing happens in a1. After it b does not run at all, while o still runs in the inner
// trigger but no longer in the outer one. What was added before the clearing, x, is dropped with
// the rest, and only d is left at the end.
TEST_F(NestedTriggers, MayRemoveEverybodyWhileOthersStillWalkTheList) {
  event->AddListener([this](int depth) {
    calls += "a" + std::to_string(depth) + " ";
    if (depth == 0) {
      event->Trigger(1);
      event->AddListener(Note('d'));  // after the clearing: it stays
    } else if (depth == 1) {
      event->AddListener(Note('x'));
      event->RemoveAllListeners();
    }
  });
  event->AddListener(Note('b'));
  event->AddListener(owner, Note('o'));
  event->Trigger(0);
  EXPECT_EQ(calls, "a0 a1 o1 ");
  calls.clear();
  event->Trigger(2);
  EXPECT_EQ(calls, "d2 ");
}

// The first listener disposes of two owners and then triggers again. The inner trigger passes over
// both and calls only c. The outer one was already among the listeners of the first owner, so it
// still finishes them with a0, then leaves out b and calls c.
TEST_F(NestedTriggers, LeaveDestroyedOwnersToTheOutermost) {
  auto second = New<SimpleDestroyable>(), third = New<SimpleDestroyable>();
  event->AddListener(owner, [&](int depth) {
    if (depth > 0) return;
    owner->Dispose();
    second->Dispose();
    event->Trigger(1);
  });
  event->AddListener(owner, Note('a'));
  event->AddListener(second, Note('b'));
  event->AddListener(third, Note('c'));
  event->Trigger(0);
  EXPECT_EQ(calls, "c1 a0 c0 ");
}

// The count rises before the throw, so Invoke(2) adds both a call and a line to the log.
TEST(SafeActions, LogWhatTheirCallableThrowsAndStayArmed) {
  rt::LogCapture log;
  auto owner = New<SimpleDestroyable>();
  int calls = 0;
  auto action = New<SafeAction<int>>(owner, [&](int x) {
    ++calls;
    if (x > 1) throw rt::InvalidOperationException("too many");
  });
  action->Invoke(2);
  rt::Box one = 1, text = "one";
  action->DynamicInvoke({&one, 1});
  // A text does not fit the int parameter: this fails before the callable is entered, so the log
  // grows but the count stays at 2.
  action->DynamicInvoke({&text, 1});
  EXPECT_EQ(calls, 2);
  EXPECT_EQ(log.Lines().size(), 2u);
  owner->Dispose();
  // The owner is gone, so the callable is not reached and the count stays where it was.
  action->Invoke(1);
  EXPECT_EQ(calls, 2);
}

// The positions matter as well as the curves. After the linear one come ten families of three, in
// the order in, out, in-out, so number 16 opens the sixth family and number 30 closes the tenth.
TEST(Easing, RunsFromZeroToOneInTheOrderThatContentKnows) {
  auto all = Ease::GetAll();
  ASSERT_EQ(all.size(), 31u);
  EXPECT_EQ(all[0], Ease::Linear);
  EXPECT_EQ(all[16], Ease::InExpo);
  EXPECT_EQ(all[30], Ease::InOutBounce);
  for (size_t i = 0; i < all.size(); ++i) {
    EXPECT_NEAR(all[i]->Evaluate(0, 1, 0), 0, 1e-6) << i;
    EXPECT_NEAR(all[i]->Evaluate(0, 1, 1), 1, 1e-6) << i;
    // In-out curves are symmetric about their middle, and an out curve is its in curve turned round.
    if (i == 0) continue;
    // The remainder tells the kind: 1 is an in curve with its out curve behind it, 2 the reverse,
    // and 0 an in-out curve that mirrors itself. Number 16 is thus compared with 17, and 30 with
    // 30.
    const auto& mirror = i % 3 == 0 ? all[i] : i % 3 == 1 ? all[i + 1] : all[i - 1];
    for (float t : {0.1f, 0.3f, 0.6f, 0.85f}) {
      EXPECT_NEAR(all[i]->Evaluate(0, 1, t), 1 - mirror->Evaluate(0, 1, 1 - t), 2e-6) << i << " at " << t;
    }
  }
}

// The values follow from the formulas: the quadratic out curve at 1.5 gives 1 - 0.5^2 = 0.75,
// which also shows that t is not clamped. Back and elastic curves may leave the range between the
// ends, but with both ends at 7 the result must stay 7. The custom curve reaches 1 at its middle,
// which maps 1 to 2 onto 2.
TEST(Easing, HasTheKnownValues) {
  const struct {
    const Ref<IEaseEvaluator>& ease;
    float from, to, t, expected;
  } cases[] = {
      {Ease::Linear, 10, 20, 0.25f, 12.5f},
      {Ease::InSine, 0, 1, 0.5f, 0.2928932f},
      {Ease::OutQuad, 0, 1, 1.5f, 0.75f},
      {Ease::InCubic, 0, 1, 0.5f, 0.125f},
      {Ease::InOutQuart, 0, 1, 0.25f, 0.03125f},
      {Ease::InQuint, 0, 1, 0.5f, 0.03125f},
      {Ease::InExpo, 0, 1, 0.5f, 0.03125f},
      {Ease::InOutExpo, 0, 1, 0.25f, 0.015625f},
      {Ease::InCirc, 0, 1, 0.6f, 0.2f},
      {Ease::InBack, 0, 1, 0.2f, -0.04645056f},
      {Ease::OutBack, 0, 1, 0.5f, 1.0876975f},
      {Ease::InOutBack, 0, 1, 0.25f, -0.09968184f},
      {Ease::OutElastic, 0, 1, 0.5f, 1.015625f},
      {Ease::InOutElastic, 0, 1, 0.25f, 0.01196953f},
      {Ease::OutBounce, 0, 1, 0.5f, 0.765625f},
      {Ease::InOutBounce, 0, 1, 0.5f, 0.5f},
      {Ease::InOutBack, 7, 7, 0.3f, 7},
      {Ease::AnimationCurve(rt::AnimationCurve::Linear(0, 0, 1, 2)), 1, 2, 0.5f, 2},
  };
  // The distance from the first element is the index of the case, for the message.
  for (auto& c : cases) EXPECT_NEAR(c.ease->Evaluate(c.from, c.to, c.t), c.expected, 2e-6) << &c - cases;
}

TEST(Noise, HasATableForEachSeed) {
  // A set drops duplicates, so 256 values left means that each byte occurs exactly once in the
  // first half.
  std::set<uint8_t> values(SimplexNoise::PermOriginal.begin(), SimplexNoise::PermOriginal.begin() + 256);
  EXPECT_EQ(values.size(), 256u);
  EXPECT_EQ(SimplexNoise::MakePerm(0), SimplexNoise::PermOriginal);
  // The last two numbers are too large for an int cell. They have no fraction, so their offsets
  // are 0 and -1 as for any whole number.
  for (float whole : {7.0f, -3.0f, 3e9f, 1e30f}) EXPECT_EQ(SimplexNoise::Generate(whole, SimplexNoise::PermOriginal), 0);
  EXPECT_EQ(SimplexNoise::MakePerm(5), SimplexNoise::MakePerm(5));
  EXPECT_NE(SimplexNoise::MakePerm(5), SimplexNoise::MakePerm(6));
  EXPECT_EQ(SimplexNoise::Mod(-1, 256), 255);
}

TEST(Noise, IsSmoothBoundedAndRepeats) {
  float least = 0, most = 0, steepest = 0;
  // A power of two, so the step itself is exact in binary.
  constexpr float kStep = 1 / 256.0f;
  for (int i = -4000; i < 4000; ++i) {
    // A slanted line, so that every kind of cell is crossed.
    float a = i * 0.0371f, b = i * 0.0113f, c = -i * 0.0257f;
    float values[] = {SimplexNoise::Generate(a), SimplexNoise::Generate(a, b), SimplexNoise::Generate(a, b, c)};
    float near[] = {SimplexNoise::Generate(a + kStep), SimplexNoise::Generate(a, b + kStep),
                    SimplexNoise::Generate(a, b, c + kStep)};
    for (int k = 0; k < 3; ++k) {
      least = std::min(least, values[k]);
      most = std::max(most, values[k]);
      // The limit of 8 below allows neighbours to differ by at most 8 / 256 = 0.03125, so a larger
      // jump, as at a badly joined cell border, would fail.
      steepest = std::max(steepest, std::abs(values[k] - near[k]) / kStep);
    }
    if (i % 100 == 0) EXPECT_EQ(SimplexNoise::Generate(static_cast<float>(i)), 0);
  }
  EXPECT_GT(most, 0.7f);
  EXPECT_LT(most, 1.1f);
  EXPECT_LT(least, -0.7f);
  EXPECT_GT(least, -1.1f);
  EXPECT_LT(steepest, 8);
  // The two places are 256 cells apart. They are not compared exactly, as 259.3 keeps fewer bits
  // for its fraction than 3.3.
  EXPECT_NEAR(SimplexNoise::Generate(3.3f), SimplexNoise::Generate(259.3f), 1e-4);
  // Far out there is no fraction left, but no harm either.
  for (float far : {1e12f, -1e30f, std::nanf("")}) {
    // The results are not looked at: the calls only have to return, with every table index in
    // range although the cell cannot be told.
    SimplexNoise::Generate(far, 1);
    SimplexNoise::Generate(far, far, far);
  }
}

// The pairs cover each kind of replacement and its near misses. U+0E4C is the fifth tone mark, so
// it becomes U+F713 + 4 = U+F717. A mark without a consonant before it stays, and so does the last
// Latin case, whose emoji takes two UTF-16 units.
TEST(ThaiGlyphs, AreShiftedWhereTheyWouldCollide) {
  const struct {
    const char *text, *expected;
  } cases[] = {
      {"\u0E1B\u0E48", "\u0E1B\uF705"},
      {"\u0E01\u0E48", "\u0E01\uF70A"},
      {"\u0E01\u0E38\u0E48", "\u0E01\u0E38\uF70A"},
      {"\u0E01\u0E34\u0E48", "\u0E01\u0E34\u0E48"},
      {"\u0E01\u0E48\u0E33", "\u0E01\u0E48\u0E33"},
      {"\u0E1B\u0E34\u0E48", "\u0E1B\uF701\uF713"},
      {"\u0E1B\u0E47\u0E4D", "\u0E1B\uF712\u0E4D"},
      {"\u0E1B\u0E48\u0E33\u0E01", "\u0E1B\uF711\uF713\u0E32\u0E01"},
      {"\u0E1B\u0E4C\u0E4D", "\u0E1B\uF711\uF717"},
      {"\u0E0E\u0E38", "\u0E0E\uF718"},
      {"\u0E10\u0E38", "\uF700\u0E38"},
      {"\u0E0D\u0E3A\u0E0D", "\uF70F\u0E3A\u0E0D"},
      {"\u0E48\u0E38", "\u0E48\u0E38"},
      {"abc \u4E2D \U0001F600", "abc \u4E2D \U0001F600"},
      {"", ""},
  };
  for (auto& c : cases) EXPECT_EQ(ThaiFontAdjuster::Adjust(c.text), c.expected);
  EXPECT_TRUE(ThaiFontAdjuster::IsThaiString("a\u0E01"));
  EXPECT_FALSE(ThaiFontAdjuster::IsThaiString("abc"));
}

}  // namespace brio_test
