#include <cstring>

#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/core/TickMemory.h"
#include "scripting/quilox/core/Util.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"
#include "scripting/quilox/core/errors/Exceptions.h"
#include "scripting/quilox/core/tests/Scripted.h"

namespace script {

using namespace Quillfox;
using enum InstructionState;
using rt::New;
using rt::Ref;

// Stands in for a variable, and says under which name it is initialised.
class Slot : public rt::Object, public virtual IRequireInitialize, public IVariableReference {
  RT_LOCAL_OBJECT(Slot, IRequireInitialize, IVariableReference)
  bool isReadOnly = false;
  void Initialize(const InitializeContext& ctx, bool) override { heard.push_back(*ctx.OptionalName); }
  const rt::Type* GetSourceType() const override { return nullptr; }
  void CheckWritable() const override {
    heard.push_back("checked");
    if (isReadOnly) throw rt::InvalidOperationException("read-only");
  }
};

class Options : public FieldInitializer {
  RT_OBJECT(Options)
  Ref<Slot> volume = New<Slot>();
};

class IN_Family : public BasicInstruction {
  RT_OBJECT(IN_Family)
  Ref<Slot> duration = New<Slot>();
};

class IN_Member : public IN_Family {
  RT_OBJECT(IN_Member)
  Ref<Slot> result = New<Slot>(), absent, byHand = New<Slot>();
  Ref<Options> options = New<Options>();
  Ref<IN_Family> child = New<IN_Family>();
};

class IN_Group : public CompositeInstruction {
  RT_LOCAL_OBJECT(IN_Group, CompositeInstruction)
  std::vector<CompositeData> children;
  bool ignoresChildren = false;
  int compositions = 0;

 protected:
  void StartComposition() override {
    ++compositions;
    for (auto& child : children) AddInstruction(child.instruction, child.stageFlags, child.afterInvokationFlags);
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    heard.push_back("own");
    return EvalResult::Success;
  }
  bool GetDontRespectChildrenFailure() const override { return ignoresChildren; }
};

class InstructionTest : public ScriptTest {
 protected:
  template <class T>
  Ref<T> Init(Ref<T> instruction) {
    InstructionExtensions::TryInitialize(instruction, nullptr, {root, collector}, false);
    return instruction;
  }
  Ref<IN_Say> Talker(int waits) {
    auto say = New<IN_Say>("a", waits);
    say->saysHooks = true;
    return Init(say);
  }

  Ref<rt::SceneObject> root = New<rt::SceneObject>("Root");
  Ref<IErrorCollector> collector = CentralErrorProcessor::CreateCollector(root);
};

TEST_F(InstructionTest, RunsThroughItsHooksAgainAndAgain) {
  auto a = Talker(1);
  a->Prewarm();
  a->Prewarm();
  EXPECT_EQ(a->Evaluate({}), EvalResult::Running);
  EXPECT_EQ(a->Evaluate({}), EvalResult::Success);
  a->End();
  EXPECT_EQ(Heard(), "a.prewarm a.begin a a a.end");

  a->Evaluate({});
  a->ResetState();
  EXPECT_EQ(a->GetEvalResult(), EvalResult::Failed);
  a->Prewarm();
  a->ResetState();
  a->Prewarm();
  EXPECT_EQ(Heard(), "a.begin a a.end a.prewarm");

  a->Evaluate({});
  a->SetActivation(false);
  EXPECT_EQ(a->Evaluate({}), EvalResult::Failed);
  EXPECT_EQ(a->GetActivateStatus(), ActiveStatus::Inactive);
  EXPECT_EQ(ConditionBehavior::StandardizeReevaluate(a, {}), EvalResult::Failed);
  EXPECT_EQ(Heard(), "a.begin a a.end a.begin a a.end");

  auto own = a->GetErrorCollector();
  a->Evaluate({});
  a->ReInitialize({});
  EXPECT_EQ(a->GetState(), Ready);
  EXPECT_EQ(a->GetErrorCollector(), own);
  a->Dispose();
  a->Dispose();
  EXPECT_EQ(Heard(), "a.begin a a.end a.dispose");
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(InstructionTest, RefusesWhatItsStateDoesNotAllow) {
  auto loose = New<IN_Say>();
  EXPECT_EQ(loose->Evaluate({}), EvalResult::Running);
  EXPECT_EQ(loose->GetState(), Created);
  EXPECT_EQ(CountLogged("ProblemState: Created"), 1);
  EXPECT_THROW(loose->ResetState(), InvalidStateException);

  auto a = Init(Init(loose));
  EXPECT_EQ(CountLogged("当前指令已初始化过！指令名称：，指令类型：script.IN_Say"), 1);
  a->Dispose();
  EXPECT_EQ(a->Evaluate({}), EvalResult::Failed);
  EXPECT_EQ(a->GetError()->ToString(),
            "EX: [InvalidStateException] \nProblemState: Disposed\nSupportedState(s): Ready, Evaluating, Ended\n"
            "IN: IN_Say\n");
  EXPECT_EQ(InstructionExtensions::GetDisplayName(a), "Say");
}

TEST_F(InstructionTest, AnErrorInAnyHookIsAFailureEachTime) {
  for (auto hook : {&IN_Say::onEvaluate, &IN_Say::onEnd}) {
    for (bool isThrown : {true, false}) {
      auto a = Init(New<IN_Say>());
      // What a variable does: it pushes a record, and the hook goes on.
      (*a).*hook = [&] {
        auto error = std::make_exception_ptr(rt::FormatException("bad"));
        if (isThrown) std::rethrow_exception(error);
        a->GetErrorCollector()->PushError(New<ComponentError>(error, root->GetTransform()));
      };
      for (int run = 0; run < 2; ++run) {
        EXPECT_EQ(a->Evaluate({}), EvalResult::Failed);
        EXPECT_EQ(a->GetState(), ErrorEncountered);
        a->ResetState();
        EXPECT_FALSE(a->GetError());
      }
    }
  }
  EXPECT_EQ(log.Lines().size(), 8u);
  EXPECT_EQ(CountLogged("EX: [FormatException] bad\nCOMP: Root\nIN: IN_Say\n"), 4);
}

TEST_F(InstructionTest, ItsDescriptionInitialisesItsVariables) {
  EXPECT_EQ(Init(New<IN_Member>())->GetState(), Ready);
  EXPECT_EQ(Heard(), "duration result checked volume");

  auto wrong = New<IN_Member>();
  wrong->result->isReadOnly = true;
  EXPECT_EQ(Init(wrong)->GetState(), ErrorEncountered);
  EXPECT_EQ(Heard(), "duration result checked");

  const rt::Type& type = IN_Member::StaticType();
  EXPECT_EQ(ReadAttribute(*type.FindField("result").member, LinkValueTypeAttribute),
            (AttributeValues{{"MemberName", "list"}, {"LinkElementType", "true"}}));
  EXPECT_FALSE(ReadAttribute(*type.FindField("absent").member, WritableAttribute));
  auto hidden = ReadAttributes(type, HideChildFieldAttribute);
  ASSERT_EQ(hidden.size(), 2u);
  EXPECT_EQ(hidden[1]["FieldName"], "to");
}

TEST_F(InstructionTest, ACompositeFoldsItsChildrenIntoItsResult) {
  using enum StageFlag;
  struct Case {
    StageFlag stages, after;
    int waits;
    EvalResult ofChild;
    bool ignoresChildren;
    const char* heard;
    EvalResult expected;
  };
  for (const Case& each : {
           Case{All, None, 0, EvalResult::Success, false, "c own", EvalResult::Success},
           Case{All, Evaluate, 0, EvalResult::Failed, false, "own c", EvalResult::Failed},
           Case{All, None, 0, EvalResult::Failed, true, "c own", EvalResult::Success},
           Case{~Evaluate, None, 0, EvalResult::Failed, false, "own", EvalResult::Success},
           Case{~End, None, 1, EvalResult::Success, false, "c own", EvalResult::Running},
           // The composite's own end interrupts the child.
           Case{All, None, 1, EvalResult::Success, false, "c own", EvalResult::Failed},
       }) {
    auto child = New<IN_Say>("c", each.waits);
    child->result = each.ofChild;
    auto group = New<IN_Group>();
    group->children = {{each.stages, each.after, child}};
    group->ignoresChildren = each.ignoresChildren;
    EXPECT_EQ(Init(group)->Evaluate({}), each.expected);
    EXPECT_EQ(Heard(), each.heard);
  }
}

TEST_F(InstructionTest, ACompositeIsComposedOnceAndSharesItsChildsError) {
  auto child = New<IN_Say>("c");
  child->throws = true;
  auto group = New<IN_Group>();
  group->children = {{StageFlag::All, StageFlag::None, child}};
  EXPECT_EQ(Init(group)->Evaluate({}), EvalResult::Failed);
  EXPECT_EQ(group->GetState(), ErrorEncountered);
  ASSERT_EQ(collector->GetErrors().size(), 2u);
  EXPECT_EQ(collector->GetErrors()[0]->ToString(), "EX: [InvalidOperationException] c broke\nIN: IN_Say\n");
  EXPECT_TRUE(rt::IsError<InvalidStateException>(collector->GetErrors()[1]->GetException()));
  group->ResetState();
  EXPECT_EQ(child->GetState(), Ready);

  group->ReInitialize({false});
  EXPECT_EQ(group->compositions, 1);
  group->children.push_back(group->children[0]);
  group->ReInitialize({true});
  EXPECT_EQ(group->compositions, 2);
  EXPECT_EQ(CountLogged("重复添加instrcution\nIN: IN_Group"), 1);
}

TEST_F(InstructionTest, CollectorsKeepFiveRecordsAndMergeSimilarOnes) {
  int events = 0;
  collector->GetOnErrorPushed()->AddListener([&](Ref<Error>) { ++events; });
  std::vector<Ref<IN_Say>> sources;
  auto record = [](auto exception, const Ref<IN_Say>& source) -> Ref<Error> {
    return New<InstructionError>(std::make_exception_ptr(exception), source);
  };
  for (int i = 0; i < 6; ++i) collector->PushError(record(rt::Exception(), sources.emplace_back(New<IN_Say>())));
  auto again = record(rt::Exception("again"), sources[1]);
  collector->PushError(again);
  EXPECT_EQ(events, 6);
  EXPECT_EQ(log.Lines().size(), 7u);
  ASSERT_EQ(collector->GetErrors().size(), 5u);
  EXPECT_EQ(collector->GetErrors()[0], again);

  EXPECT_FALSE(again->IsSimilar(record(rt::FormatException(), sources[1])));
  EXPECT_FALSE(again->IsSimilar(New<InstructionError>(again, sources[1])));
  auto twin = record(rt::Exception(), sources[1]);
  sources[1] = nullptr;
  EXPECT_FALSE(again->IsSimilar(twin));
  EXPECT_EQ(again->ToString(), "EX: [Exception] again\nIN: IN_Say\n");
  collector->Resolve(sources[2].Get());
  EXPECT_EQ(collector->GetErrors().size(), 3u);

  auto other = New<rt::SceneObject>("Other");
  log.Clear();
  CentralErrorProcessor::CreateCollector(New<BasicErrorCollector>(), other)->PushError(again);
  EXPECT_TRUE(log.Lines().empty());
  CentralErrorProcessor::CreateCollector(collector, other)->PushError(again);
  EXPECT_EQ(log.Lines().size(), 1u);
  EXPECT_EQ(collector->GetErrors().size(), 3u);
  EXPECT_EQ(CentralErrorProcessor::GetAllCollectors().size(), 2u);
  rt::DestroyImmediate(other);
  CentralErrorProcessor::CheckCollectors();
  collector->Dispose();
  EXPECT_TRUE(CentralErrorProcessor::GetAllCollectors().empty());

  auto bubbler = New<ErrorBubbler>(New<FaultedErrorCollector>(), [](Ref<Error> err) { return err; });
  bubbler->PushError(again);
  EXPECT_EQ(bubbler->GetErrors().size(), 1u);
  EXPECT_EQ(CountLogged("InvalidOperationException"), 1);
}

TEST_F(InstructionTest, WatchesScaleTheFramesTime) {
  EXPECT_FALSE(TimeCtrl::GetWatch("Battle", "hero", false));
  EXPECT_FALSE(TimeCtrl::GetGroup("Battle", false));
  auto watch = TimeCtrl::GetWatch("Battle", "hero", true);
  EXPECT_EQ(TimeCtrl::GetWatch("battle", "HERO", false), watch);
  loop.Step(1.5);
  EXPECT_FALSE(watch->CreateTimeSession().IsValid());
  watch->timeScale = 2;
  EXPECT_EQ(watch->CreateTimeSession(), TimeSession(1, 2, rt::Time::GetMaximumDeltaTime(), 2));
  EXPECT_THROW(TimeCtrl::GetGroup("", true), rt::ArgumentNullException);
  TimeCtrl::ClearGroup("BATTLE");
  EXPECT_FALSE(TimeCtrl::GetGroup("Battle", false));
}

TEST_F(InstructionTest, IdsNamesPathsAndHelperObjects) {
  std::string first = Util::GenerateId("temp"), second = Util::GenerateId();
  ASSERT_EQ(first.size() + second.size(), 20u);
  EXPECT_EQ(uint32_t(std::stoul(second, nullptr, 16) - std::stoul(first.substr(4), nullptr, 16)), 0x100002Bu);
  EXPECT_THROW(Util::GenerateId(std::string(249, 'x')), rt::ArgumentException);
  for (const char* name : {"", " \t", "a/b", "a:b", "a\\b", "`"}) EXPECT_FALSE(Util::ValidateName(name)) << name;
  EXPECT_TRUE(Util::ValidateName("门.a_b"));

  auto door = New<rt::SceneObject>("Door");
  door->GetTransform()->SetParent(root->GetTransform());
  EXPECT_EQ(SceneObjectPathExtensions::GetHierarchyPath(door), "Root/Door");
  auto handle = EngineDestroyableExtensions::GetDestroyable(door);
  auto local = Util::GetQuiloxSceneSceneObject(), global = Util::GetQuiloxGlobalSceneObject();
  EXPECT_EQ(local->GetTransform()->GetSiblingIndex(), 0);
  EXPECT_FALSE(handle->GetDestroyed());
  rt::SceneManager::LoadScene("__Empty__");
  EXPECT_TRUE(handle->GetDestroyed());
  EXPECT_FALSE(local);
  EXPECT_EQ(Util::GetQuiloxGlobalSceneObject(), global);
  Util::Cleanup();
  EXPECT_FALSE(global);
  EXPECT_TRUE(Util::GetQuiloxGlobalSceneObject());
}

// Whoever looks for pointers into a game finds none here.
TEST(TickMemoryTest, ItsNumbersDoNotLookLikeAddresses) {
  TickMemory memory;
  auto at = [](int64_t line) { return reinterpret_cast<const void*>((int64_t{1} << 40) + 64 * line); };
  for (int64_t line : {0, 0x12345678, 0x7f00, 0x12345679, 0x7f01, -0x12345678, -0x7f00}) memory.AddAddress(at(line));
  uint64_t words[sizeof memory / sizeof(uint64_t)];
  std::memcpy(words, &memory, sizeof words);
  for (uint64_t word : words) EXPECT_NE(word >> 40, 0x7fu);
}

RT_CLASS(Options, RT_BASES(Quillfox::FieldInitializer), RT_FIELD(volume));
RT_CLASS(IN_Family, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(duration));
RT_CLASS(
    IN_Member, RT_BASES(IN_Family), RT_MARK(Quillfox::HideChildFieldAttribute, "child; from"),
    RT_MARK(Quillfox::HideChildFieldAttribute, "child; to"),
    RT_FIELD(result).With(Quillfox::WritableAttribute).With(Quillfox::LinkValueTypeAttribute, "list; LinkElementType"),
    RT_FIELD(absent), RT_FIELD(byHand).With(Quillfox::IgnoreCodeGenerationAttribute), RT_FIELD(options),
    RT_FIELD(child));

}  // namespace script
