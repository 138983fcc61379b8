#include "world/simworld/automations/Automation.h"

#include <gtest/gtest.h>

// The rules' common shape, over a source of the test's own.
namespace Kestrum::Nimbo::SimWorld::Automations {
namespace {

struct Lamp : rt::Object {
  RT_LOCAL_OBJECT(Lamp)
  std::string asked;  // the conditions that were asked, in order
  int runs = 0;
};
using LampCondition = IConditionOf<Lamp>;

struct Says : ConditionBase<Lamp> {
  RT_LOCAL_OBJECT(Says, ConditionBase<Lamp>)
  explicit Says(bool answer) : answer(answer) {}
  bool Check(rt::Ref<Lamp> lamp) const override {
    lamp->asked += answer ? 'y' : 'n';
    return answer;
  }
  bool answer;
};
struct And : AndBase<Lamp, LampCondition> {
  RT_LOCAL_OBJECT(And, AndBase<Lamp, LampCondition>)
};
struct Or : OrBase<Lamp, LampCondition> {
  RT_LOCAL_OBJECT(Or, OrBase<Lamp, LampCondition>)
};
struct Not : NotBase<Lamp, LampCondition> {
  RT_LOCAL_OBJECT(Not, NotBase<Lamp, LampCondition>)
};

struct Switch : AutomationBase<Lamp> {
  RT_LOCAL_OBJECT(Switch, AutomationBase<Lamp>)
  std::vector<rt::Ref<ITriggerOf<Lamp>>> GetTypedTriggers() const override { return {}; }
  rt::Ref<LampCondition> GetTypedCondition() const override { return condition; }
  void DoRun(rt::Ref<Lamp> lamp) override {
    if (++lamp->runs > 2) throw rt::InvalidOperationException("burnt out");
  }
  rt::Ref<LampCondition> condition;
};
struct Press : TriggerBase<Lamp> {
  RT_LOCAL_OBJECT(Press, TriggerBase<Lamp>)
};

TEST(AutomationTest, CombinedConditionsAskNoMoreThanTheyMust) {
  // "y" and "n" answer so, "-" is a missing part.
  struct {
    const char* parts;
    bool all;
    const char* askedByAll;
    bool any;
    const char* askedByAny;
  } cases[] = {{"", true, "", false, ""},
               {"yny", false, "yn", true, "y"},
               {"nny", false, "n", true, "nny"},
               {"y-y", false, "y", true, "y"},
               {"n-y", false, "n", true, "ny"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.parts);
    std::vector<rt::Ref<LampCondition>> parts;
    for (const char* part = c.parts; *part; ++part)
      parts.push_back(*part == '-' ? rt::Ref<LampCondition>() : rt::Ref<LampCondition>(rt::New<Says>(*part == 'y')));
    auto all = rt::New<And>();
    auto any = rt::New<Or>();
    all->conditions = any->conditions = parts;
    auto lamp = rt::New<Lamp>();
    EXPECT_EQ(all->Check(lamp), c.all);
    EXPECT_EQ(std::exchange(lamp->asked, ""), c.askedByAll);
    EXPECT_EQ(any->Check(lamp), c.any);
    EXPECT_EQ(lamp->asked, c.askedByAny);
  }
  auto negated = rt::New<Not>();
  EXPECT_FALSE(negated->Check(rt::New<Lamp>())) << "without a part";
  negated->condition = rt::New<Says>(false);
  EXPECT_TRUE(negated->Check(rt::New<Lamp>()));
  EXPECT_TRUE(rt::New<And>()->Check(rt::New<Lamp>())) << "without a list";
}

TEST(AutomationTest, RunsOnWhatItIsMadeForWhenItsConditionHolds) {
  auto lamp = rt::New<Lamp>();
  auto automation = rt::New<Switch>();
  automation->condition = rt::New<Says>(false);
  automation->Run(lamp);
  EXPECT_EQ(lamp->runs, 0);
  automation->condition = nullptr;
  automation->Run(lamp);
  automation->RunAny(lamp);
  EXPECT_EQ(lamp->runs, 2);
  EXPECT_THROW(automation->Run(lamp), rt::InvalidOperationException);
  EXPECT_NO_THROW(automation->RunAny(lamp)) << "is logged";
  EXPECT_EQ(lamp->runs, 4);
  EXPECT_THROW(automation->RunAny(automation), rt::NotSupportedException);
  EXPECT_THROW(automation->RunAny(nullptr), rt::NotSupportedException);
  EXPECT_THROW(rt::New<Says>(true)->CheckAny(automation), rt::NotSupportedException);

  auto trigger = rt::New<Press>();
  EXPECT_THROW(trigger->SetAutomation(nullptr), rt::ArgumentNullException);
  trigger->SetAutomation(automation);
  EXPECT_EQ(trigger->GetTypedAutomation(), automation);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Automations
