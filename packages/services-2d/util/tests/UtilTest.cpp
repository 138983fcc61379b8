/*
 * Runs the utilities against temporary folders, a captured log, a manual clock and small described
 * classes, comparing results, error types and log lines. The Zoo classes differ in what they hide,
 * inherit and can construct, which gives the reflection tests their cases. Tests that need
 * folders, log or loop share the Util2D fixture, built anew for each; the others are
 * free-standing. The file tests write their packed input and initialize the package loader before
 * they copy.
 */
#include <gtest/gtest.h>

#include "engine/core/DescribeCalls.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/base/Scheduler.h"
#include "services-2d/util/Bootstrapper.h"
#include "services-2d/util/E2DObsoleteAttribute.h"
#include "services-2d/util/Enumerators.h"
#include "services-2d/util/IYieldableAndAwaitable.h"
#include "services-2d/util/KSFileUtility.h"
#include "services-2d/util/KSWebUtility.h"
#include "services-2d/util/ReflectionExtensions.h"
#include "services-2d/util/ReflectionUtil.h"
#include "services-2d/util/Stopwatch.h"
#include "services-2d/util/StringExtensions.h"
#include "services-2d/util/TimeUtilities.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Zoo {

// The age field, the Secret getter and Greet are described as hidden, so that look-ups through Cat
// meet hidden members of a base.
class Animal : public rt::Object {
  RT_OBJECT(Animal)
  virtual void Feed() = 0;
  int GetAge() const { return age; }
  void SetAge(int value) { age = value; }
  int GetSecret() const { return 42; }
  std::string Greet(std::optional<std::string> name) { return "hi " + name.value_or("you"); }
  int age = 3;
};

class Cat : public Animal {
  RT_OBJECT(Cat)
  Cat() = default;
  explicit Cat(int years) { age = years; }
  void Feed() override {}
  std::string Eat(int) { return "int"; }
  std::string Eat(rt::Ref<Cat>) { return "cat"; }
  int Ask(rt::Delegate<int(const std::string&)> question) { return question("why"); }
  static int GetCount() { return count; }
  static void SetCount(int value) { count = value; }
  static inline int count = 0;
};

// Without a parameterless constructor it is a concrete class that reflection finds but cannot
// make.
class Lion : public Cat {
  RT_OBJECT(Lion)
  explicit Lion(int years) : Cat(years) {}
};

RT_CLASS(Animal, RT_FIELD(age).Hidden(), RT_PROPERTY(Age), RT_GETTER(Secret).Hidden(), RT_METHOD(Feed),
         RT_METHOD(Greet).Hidden());
RT_CLASS(Cat, RT_BASES(Animal), RT_CONSTRUCTOR(int).Hidden(), RT_OVERLOAD(Eat, std::string (Self::*)(int)),
         RT_OVERLOAD(Eat, std::string (Self::*)(rt::Ref<Cat>)), RT_METHOD(Ask), RT_METHOD(GetCount),
         RT_METHOD(SetCount), RT_STATIC_FIELD(count).Hidden());
RT_CLASS(Lion, RT_BASES(Cat));

}  // namespace Zoo

namespace Kestrum::App::Util {
namespace {

using Reflect = ReflectionExtensions;

struct Util2D : testing::Test {
  // This body runs before the members are destroyed, so the scenes are reset while the folders,
  // log and loop still exist.
  ~Util2D() override { rt::SceneManager::Reset(); }
  std::string Packed(const std::string& name) { return rt::AppFolders::GetStreamingAssets() + "/subapp/" + name; }
  test::TempAppFolders app;
  rt::LogCapture log;
  rt::TestLoop loop;
};

TEST_F(Util2D, ATimerCopiesAPackageFileToDisk) {
  app.Write("app/base.apk/assets/subapp/res#en/a.txt", "packed");
  Zaziv::PackageReader::PackageAssetsLoader::Initialize();
  rt::Task<> copy;
  Framework::Schedulers::Scheduler::GetInstance()->Wait(
      1, [&] { copy = KSFileUtility::CopyOrMoveFile(Packed("res#en/a.txt"), app / "out/deep/a.txt", true, true); });
  // The passed times add up: at 0.9 s the one-second wait is still running and the task is empty,
  // at 1.1 s the copy has begun.
  loop.Pass(0.9);
  EXPECT_FALSE(copy);
  loop.Pass(0.2);
  loop.Run(copy);
  EXPECT_EQ(rt::File::ReadAllText(app / "out/deep/a.txt"), "packed");
}

TEST_F(Util2D, ACopyOrMoveReplacesItsTargetOrFailsAndKeepsIt) {
  app.Write("app/base.apk/assets/subapp/a.txt", "packed");
  Zaziv::PackageReader::PackageAssetsLoader::Initialize();
  const std::string from = app / "in/from", to = app / "out/to";
  struct Case {
    std::string from, to;
    bool isCopy;
    std::string error, content;
  };
  // Two rows copy and move the target onto itself, which must leave its content as it was.
  for (const Case& each : {Case{from, to, true, "", "new"},
                           {from, to, false, "", "new"},
                           {to, to, true, "", "old"},
                           {to, to, false, "", "old"},
                           {Packed("a.txt"), to, true, "", "packed"},
                           {app / "in/none", to, true, "FileNotFoundException", "old"},
                           {app / "in/none", to, false, "FileNotFoundException", "old"},
                           {Packed("none"), to, true, "FileNotFoundException", "old"},
                           {Packed("a.txt"), to, false, "NotSupportedException", "old"},
                           {from, Packed("b.txt"), true, "NotSupportedException", "old"}}) {
    SCOPED_TRACE(each.from + " to " + each.to);
    // Both files are written again in each round, as a move takes the source away and a copy
    // overwrites the target.
    app.Write("in/from", "new");
    app.Write("out/to", "old");
    rt::Task<> task = KSFileUtility::CopyOrMoveFile(each.from, each.to, each.isCopy, false);
    ASSERT_TRUE(task.IsCompleted());
    EXPECT_EQ(task.GetError() ? rt::TypeNameOf(task.GetError()) : "", each.error);
    // This reads the fixed target and not each.to, since the last row aims into the package and
    // must leave the disk alone.
    EXPECT_EQ(rt::File::ReadAllText(to), each.content);
    // One file in the folder means that no half-made replacement was left beside the target.
    EXPECT_EQ(rt::Directory::GetFiles(app / "out").size(), 1u);
    // The source folder is empty after the second row alone, the one that moves `from`.
    EXPECT_EQ(rt::Directory::GetFiles(app / "in").size(), each.from == from && !each.isCopy ? 0u : 1u);
  }
}

class Operation : public rt::Object, public IYieldableAndAwaitable, public IBootstrapper {
  RT_LOCAL_OBJECT(Operation, IYieldableAndAwaitable, IBootstrapper)
  void AddComplete(rt::Action<> handler) override { complete = handler; }
  void RemoveComplete(const rt::Action<>&) override {}
  bool IsDone() const override { return isDone; }
  void Execute() override {
    if (++runs == 1) throw rt::IOException("first start");
  }
  rt::Action<> complete;
  bool isDone = false;
  int runs = 0;
};

rt::Task<bool> Await(rt::Ref<Operation> operation) { co_return co_await GetAwaiter(operation) == operation; }

TEST_F(Util2D, AnOperationIsAwaitedAndYielded) {
  auto operation = rt::New<Operation>();
  // This awaits before the operation is done, so the task finishes through the stored handler; the
  // later await starts when it is done already and needs no further call of it.
  rt::Task<bool> early = Await(operation);
  EXPECT_FALSE(early.IsCompleted());
  EXPECT_TRUE(Yield(operation)->KeepWaiting());
  operation->isDone = true;
  operation->complete();
  EXPECT_TRUE(early.GetResult());
  EXPECT_TRUE(Await(operation).GetResult());
  EXPECT_THROW(GetAwaiter(operation).GetResultT<Zoo::Cat>(), rt::InvalidCastException);
}

TEST_F(Util2D, AFailedStartUpRunsAgainAndAGoodOneOnlyOnce) {
  bool initialized = false;
  EXPECT_FALSE(InitUtil::CheckInit(initialized, "DL"));
  EXPECT_TRUE(log.Contains("无法找到名为DL的bootstrapper!"));
  auto start = rt::New<Operation>();
  Bootstrapper::AddBootstrapper("DL", start);
  // The first round fails and stays uninitialized, the second succeeds, and the third is answered
  // without a new start, which leaves two runs.
  for (bool expected : {false, true, true}) EXPECT_EQ(InitUtil::CheckInit(initialized, "DL"), expected);
  EXPECT_EQ(start->runs, 2);
}

TEST_F(Util2D, StopwatchesLogAndReport) {
  auto reporter = rt::New<StopwatchReporter>("Load");
  for (auto [seconds, dontPrint] : {std::pair(0.0005, false), {0.0025, false}, {0.003, true}}) {
    // A bool as third argument picks the constructor with `dontPrint`, being a better match than
    // the int threshold.
    Stopwatch watch("step", reporter, dontPrint);
    rt::Time::MoveManualClock(seconds);
  }
  // The 0.5 ms lie below the default threshold of 1 and the 3 ms are not to be printed, yet the
  // report counts them: 0.5 + 2.5 + 3 = 6, and 6 / 3 = 2.
  EXPECT_EQ(log.Lines(), std::vector<std::string>{"step: (2.5) ms"});
  EXPECT_EQ(reporter->ReportString(), "Load Stopwatch Report:\nstep | total: 6 | avg: 2 | count: 3\n");
  EXPECT_EQ(reporter->ReportString(), "Load Stopwatch Report:\n");
}

TEST(Texts2D, AreEncodedHashedAndStamped) {
  using Framework::Utilities::TimeUtilities;
  EXPECT_EQ(KSWebUtility::UrlEncode("a b&+~é!()*-._"), "a+b%26%2B%7E%C3%A9!()*-._");
  EXPECT_EQ(KSWebUtility::UrlEncodeToBytes("xa x", 1, 2), (rt::Bytes{'a', '+'}));
  EXPECT_THROW(KSWebUtility::UrlEncodeToBytes("ab", 1, 2), rt::IndexOutOfRangeException);
  EXPECT_EQ(StringExtensions::ToMD5("", true), "D41D8CD98F00B204E9800998ECF8427E");
  // One second before the epoch is -1, which wraps to 2^32 - 1 = 4294967295.
  EXPECT_EQ(TimeUtilities::TimeStampToString(rt::DateTime(1969, 12, 31, 23, 59, 59)), "4294967295");
  EXPECT_EQ(TimeUtilities::TimeStampFromString("86400"),
            Framework::Attributes::E2DObsoleteAttribute("", false, "1970.01.02").GetObsoleteTime());
}

TEST(Enumerators, AdaptersChainKeepTheLastElementAndResetOnceWhenDisposed) {
  auto numbers = rt::New<ListEnumerator<int>>(std::vector{1, 2, 3, 4, 5});
  auto even = rt::New<FilterEnumeratorOf<int>>(numbers, [](const int& n) { return n % 2 == 0; });
  auto texts = rt::New<TransformEnumeratorOf<int, std::string>>(even, [](const int& n) { return std::to_string(n); });
  EXPECT_EQ(texts->ToList(), (std::vector<std::string>{"2", "4"}));
  EXPECT_EQ(even->GetCurrent(), 4);
  texts->Dispose();
  // Disposing the last adapter reset the list at the chain's start, so all five numbers come
  // again. A second disposal that reset it too would let MoveNext succeed below.
  EXPECT_EQ(numbers->ToList().size(), 5u);
  texts->Dispose();
  EXPECT_FALSE(numbers->MoveNext());
}

TEST(Reflection, MethodsAreFoundByExactParametersThenByNameThenInBases) {
  auto cat = rt::New<Zoo::Cat>();
  const auto o = Reflect::Reflection(cat);
  EXPECT_EQ(Reflect::Invoke<std::string>(o, "Eat", {1}), "int");
  EXPECT_EQ(Reflect::Invoke<std::string>(o, "Eat", {cat}), "cat");
  // An empty value has no type, so neither overload matches exactly and the shared name is
  // ambiguous.
  EXPECT_THROW(Reflect::Invoke(o, "Eat", {nullptr}), rt::AmbiguousMatchException);
  EXPECT_EQ(Reflect::Invoke<std::string>(o, "Greet", {nullptr}), "hi you");
  EXPECT_THROW(Reflect::Invoke<int>(o, "Greet", {"me"}), rt::InvalidCastException);
  // An object as target sees instance methods alone; 0 is the default for a method not found, as
  // the next line shows by throwing.
  EXPECT_EQ(Reflect::Invoke<int>(o, "GetCount"), 0);
  EXPECT_THROW(Reflect::InvokeEx(o, "GetCount", true), rt::NullReferenceException);
  // Feed is found and returns nothing: asked for a Box this is an empty value, asked for an int it
  // counts as missing.
  EXPECT_TRUE(Reflect::InvokeEx(o, "Feed", true).IsEmpty());
  EXPECT_THROW(Reflect::InvokeEx<int>(o, "Feed", true), rt::NullReferenceException);
}

TEST(Reflection, ObjectsAreMadeAndTheirFieldsAndPropertiesReached) {
  const rt::Type& type = Zoo::Cat::StaticType();
  const auto o = Reflect::Reflection(Reflect::InvokeConstructor(type, {&rt::TypeOf<int>()}, {7}));
  EXPECT_EQ(Reflect::GetFieldValue<int>(o, "age"), 7);
  Reflect::SetPropertyValue(o, "Age", 8);
  EXPECT_EQ(Reflect::GetPropertyValue<int>(o, "Age"), 8);
  // Secret is hidden in Animal, so reading the property through Cat misses it, while GetProperty
  // finds hidden inherited ones.
  EXPECT_TRUE(Reflect::GetPropertyValue(o, "Secret").IsEmpty());
  EXPECT_TRUE(Reflect::GetProperty(type, "Secret", BindingFlags::Instance));
  EXPECT_THROW(Reflect::SetFieldValue(o, "count", 1, true), rt::NullReferenceException);

  Reflect::SetFieldValue(Reflect::Reflection(type), "count", 5);
  EXPECT_EQ(Reflect::GetPropertyValue<int>(Reflect::Reflection(type), "Count"), 5);
  // The count is 5 by now, but the accessors belong to Cat, so Lion finds none and gives the
  // default.
  EXPECT_EQ(Reflect::GetPropertyValue<int>(Reflect::Reflection(Zoo::Lion::StaticType()), "Count"), 0);
  EXPECT_EQ(Reflect::InvokeConstructor<rt::Ref<Zoo::Animal>>(type)->age, 3);
  EXPECT_TRUE(Reflect::InvokeConstructor(Zoo::Lion::StaticType()).IsEmpty());
}

TEST(Reflection, ABoxedFunctionStandsBehindADescribedDelegate) {
  class Measure : public rt::BoxedFunction {
    RT_LOCAL_OBJECT(Measure, rt::BoxedFunction)
    rt::Box Call(std::span<rt::Box> arguments, const rt::Type*) override { return int(arguments[0].ToString().size()); }
  };
  // The delegate type is taken from Ask's single parameter; its second member binds a boxed
  // function to a delegate.
  const rt::Type& delegate = Zoo::Cat::StaticType().FindMethod("Ask")->parameters[0]();
  EXPECT_EQ(&delegate.GetOwnMembers()[0].GetType(), &rt::TypeOf<int>());
  rt::Box function = rt::New<Measure>();
  auto bind = [&] { return delegate.GetOwnMembers()[1].invoke(nullptr, std::span(&function, 1)); };
  EXPECT_TRUE(bind() == bind());
  // Ask passes "why" and Measure returns its length, 3.
  EXPECT_EQ(Reflect::Invoke<int>(Reflect::Reflection(rt::New<Zoo::Cat>()), "Ask", {bind()}), 3);
}

TEST_F(Util2D, AModuleThatCannotListItsTypesIsLoggedOnceAndSkipped) {
  auto gone = rt::New<rt::Module>(rt::Module::Info{"Farm", "Farm 1.0"});
  gone->Unlist();
  const ReflectionUtil::Modules modules = {gone, &rt::Module::Platform()};
  for (int round = 0; round < 2; ++round)
    EXPECT_EQ(ReflectionUtil::FindSubTypesInAssemblies<Zoo::Animal>(modules, {"^libc"}).size(), 2u);
  EXPECT_EQ(log.Lines(), std::vector<std::string>{"the types of Farm 1.0 cannot be listed: it is unloaded"});
}

TEST_F(Util2D, TypesAreFoundByNameAndBase) {
  const ReflectionUtil::Types cats = {&Zoo::Cat::StaticType(), &Zoo::Lion::StaticType()};
  // Names match by exact case, so "zoo.animal" finds nothing, and Cat precedes Lion as in the
  // module.
  EXPECT_EQ(ReflectionUtil::FindTypes("Kestrum", {"Zoo.Lion", "Zoo.Cat", "zoo.animal"}), cats);
  EXPECT_EQ(ReflectionUtil::SearchType("Zoo.Cat"), cats[0]);
  EXPECT_EQ(ReflectionUtil::SearchType("Zoo.Cat", {"^Kes"}), nullptr);
  EXPECT_EQ(ReflectionUtil::FindSubTypesInTypeAssembly<Zoo::Animal>(), cats);
  // The common exceptions hold "^Kestrum$", the module where these classes are, so nothing is left
  // to make.
  EXPECT_TRUE(ReflectionUtil::FindSubClassesInAllAssemblies<Zoo::Animal>().empty());
  EXPECT_EQ(ReflectionUtil::FindSubClassesInTypeAssembly<Zoo::Animal>().size(), 1u);
  EXPECT_TRUE(log.Contains("cannot make a Zoo.Lion"));
  EXPECT_TRUE(ReflectionUtil::IsNumber(rt::TypeOf<uint8_t>()));
  EXPECT_FALSE(ReflectionUtil::IsNumber(rt::TypeOf<char16_t>()));
}

}  // namespace
}  // namespace Kestrum::App::Util
