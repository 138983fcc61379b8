/*
 * Offers the scripted scene Glade to the launcher and, when it awakens, starts an instruction and
 * ties an Ivy into the shared scripting services. Start only files the scene under "glade"; the
 * rest waits for Awaken. IN_Plant stands apart from that chain: it raises a shared counter as it
 * is evaluated and hears of changes through the signal bus. Ivy's listeners hold references to it,
 * so its life isn't bound to the method that made it.
 */
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "scripting/quilox/blackboard/BlackboardContainers.h"
#include "scripting/quilox/blackboard/BlackboardMaster.h"
#include "scripting/quilox/blackboard/VariablesConfig.h"
#include "scripting/quilox/conversion/ConversionCenter.h"
#include "scripting/quilox/lib/logics/InstructionsRunner.h"
#include "scripting/quilox/lib/motions/Easing.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "scripting/quilox/variables/VRef.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/script-engine/DomainManager.h"

// A game whose behaviour is authored, with an instruction of its own that never ends.
namespace Hotfix_grove {

// Adds one tree per evaluation until there are as many as most. With trees at 0 and most at 3,
// three evaluations bring 1, 2 and 3, and the fourth changes nothing. Trees has no default here
// and is read without a check, so it must be set before the first evaluation.
class IN_Plant : public Quillfox::BasicInstruction {
  RT_OBJECT(IN_Plant)
  rt::Ref<Quillfox::IntRef> trees;
  rt::Ref<Quillfox::IntRef> most = Quillfox::VRef::Basic::Int(0);

 protected:
  void OnBegin() override {
    // The handler holds the instruction weakly, so this subscription's callback doesn't keep it
    // alive.
    Quillfox::SignalBus::Probe("Quilox/Blackboard/glade/VariableChanged", this, {rt::WeakRef(this), &IN_Plant::Count});
  }
  Quillfox::EvalResult OnEvaluate(const Quillfox::TimeSession& time) override {
    if (trees->GetValue() < most->GetValue()) trees->SetValue(trees->GetValue() + 1);
    // Still running when the count is full, so reaching most doesn't end the instruction.
    return Quillfox::EvalResult::Running;
  }

 private:
  void Count() {
    // Tests for equality: a count set beyond most from elsewhere logs nothing.
    if (trees->GetValue() == most->GetValue()) rt::Log("the grove has " + std::to_string(trees->GetValue()) + " trees");
  }
};

class IN_Rustle : public Quillfox::BasicInstruction {
  RT_OBJECT(IN_Rustle)
 protected:
  Quillfox::EvalResult OnEvaluate(const Quillfox::TimeSession&) override { return Quillfox::EvalResult::Running; }
};

// Enters itself wherever the scripting takes plug-ins and listeners, and never leaves.
class Ivy : public Quillfox::SceneBlackboardLoader,
            public Quillfox::IBlackboardReferencingSolver,
            public Quillfox::ITypeConverter,
            public Quillfox::IEaseEvaluator {
  RT_LOCAL_OBJECT(Ivy, Quillfox::SceneBlackboardLoader, Quillfox::IBlackboardReferencingSolver,
                  Quillfox::ITypeConverter, Quillfox::IEaseEvaluator)
  struct Leaf {
    RT_TEMPLATE_RECORD(Leaf)
  };
  void Climb() {
    Quillfox::VariablesConfig::RegisterBBRefSolver(this);
    Quillfox::VariablesConfig::SetSceneBBLoader(this);
    Quillfox::ConversionCenter::Register(this);
    Quillfox::Lib::Tween::SetDefault(this);
    // The listeners are added before the Emit below, so they are in place when the leaf goes out.
    Quillfox::SignalBus::ProbeFast<Leaf>("grove/leaf", this, [](auto&, auto&) { rt::Log("a leaf falls"); });
    // The callback makes no use of self but captures it as a counted reference, which keeps this
    // Ivy alive as long as the callback is kept.
    Quillfox::SignalBus::ProbeFast("grove/#", rt::New<Plainkit::SimpleDestroyable>(), [self = rt::Ref(this)] {});
    Quillfox::SignalBus::Emit("grove/leaf", Leaf());
    // Needs a "glade" blackboard with a rectangle called "fence", as neither result is checked
    // before use.
    auto fence = Quillfox::BlackboardMaster::Get("glade")->GetVariable<Quillfox::RectRef>("fence");
    fence->GetOnValueChanged()->AddListener([self = rt::Ref(this)](rt::Rect) {});
  }

  // Turns down each reference, so a caller that asks first has no cause to call Solve.
  bool CanSolve(const Quillfox::BlackboardRefInfo&) const override { return false; }
  Quillfox::BlackboardRefResult Solve(const Quillfox::BlackboardRefInfo&) override { return {}; }
  int GetCode() const override { return 1; }
  Quillfox::ConversionMode GetConversionMode() const override { return Quillfox::ConversionMode::Explicit; }
  const rt::Type& GetTypeFrom() const override { return rt::TypeOf<int>(); }
  const rt::Type& GetTypeTo() const override { return rt::TypeOf<Leaf>(); }
  rt::Box Convert(const rt::Box&) override { return Leaf(); }
  // Jumps straight to the end: with to at 10 the result is 10, whatever the other two arguments
  // are. The short form agrees by giving 1.
  float Evaluate(float, float to, float) const override { return to; }
  float Evaluate(float) const override { return 1; }
};

class Glade : public Ferrowick::SScene {
  RT_OBJECT(Glade)

 private:
  void Awaken() override {
    auto runner = Quillfox::Lib::InstructionsRunner::GetUnit(rt::New<rt::SceneObject>("wind"));
    runner->AddInstruction(rt::New<IN_Rustle>())->AddTickCallback([runner] {});
    // No variable keeps the Ivy; after Climb the references captured by its listeners do.
    rt::New<Ivy>()->Climb();
  }
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box) {
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId),
                                                "glade", &Glade::StaticType());
    return rt::Task<>::Completed();
  }
  void Destory() {}
};

// Trees is marked writable because OnEvaluate sets it, while most is only read.
RT_CLASS(IN_Plant, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(trees).With(Quillfox::WritableAttribute),
         RT_FIELD(most));
RT_CLASS(IN_Rustle, RT_BASES(Quillfox::BasicInstruction));
RT_CLASS(Glade, RT_BASES(Ferrowick::SScene));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix_grove
