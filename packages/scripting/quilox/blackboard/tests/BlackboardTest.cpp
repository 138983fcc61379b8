#include "engine/assets/AssetBundle.h"
#include "engine/device/Application.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/tasks/TaskSource.h"
#include "scripting/quilox/blackboard/BlackboardContainers.h"
#include "scripting/quilox/blackboard/BlackboardMaster.h"
#include "scripting/quilox/blackboard/VariablesConfig.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "scripting/quilox/variables/VRef.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

namespace Quillfox {
namespace {

using Lines = std::vector<std::string>;

template <class F>
std::string MessageOf(F call) {
  try {
    call();
  } catch (const rt::Exception& error) {
    return error.GetMessage();
  }
  return "no error";
}

rt::Ref<Blackboard> Shop() {
  return rt::New<Blackboard>("shop", [](Blackboard& made) {
    made.Add("coins", VRef::Basic::Int(3));
    made.Add("sign", VRef::Basic::String("open"));
    made.Add("tax", VRef::Basic::Int(7, true));
    made.AddScope("shelf", [](BlackboardScope& shelf) { shelf.Add("x", VRef::Basic::Float(1)); });
  });
}

// Makes an object with a component of that class, whose blackboard has the id "fixed".
rt::Ref<rt::SceneObject> Authored(const char* component, bool allowDuplicates = true) {
  rt::ContentText text(fmt::format(R"(object Board
  Quillfox.{}
    _val:
      _name: shop
      _id: fixed
      _useRandomId: false
      _allowDuplicateId: {}
      _variables:
        -
          name: " "
          variable: !Quillfox.IntRef
        -
          name: empty
      _scopes:
        - none
        - !Quillfox.BlackboardScope
          _name: shelf
          _variables:
            -
              name: x
              variable: !Quillfox.IntRef
                _referenceType: !Quillfox.BasicIntRefType
                  val: 5
)",
                                   component, allowDuplicates),
                       "test.scene");
  auto original = rt::SceneReader(text, nullptr).ReadObjects().at(0);
  auto copy = rt::Copy(original);
  rt::DestroyImmediate(original);
  return copy;
}

class Blackboards : public testing::Test {
 protected:
  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<rt::SceneObject> root = rt::New<rt::SceneObject>("root");
  rt::Ref<BasicErrorCollector> collector = rt::New<BasicErrorCollector>();
  InitializeContext ctx{root, collector};
  rt::Ref<Blackboard> shop = Shop();
};

TEST_F(Blackboards, AnnounceEachChangeByEventAndTopic) {
  shop->Initialize(ctx, false);
  Lines heard;
  shop->GetVariableChanged()->AddListener([&](std::string key) { heard.push_back("event " + key); });
  SignalBus::Probe<BlackboardVariableChangedSignal>("Quilox/Blackboard/" + shop->GetId() + "/VariableChanged",
                                                    collector,
                                                    [&](auto&, auto& signal) { heard.push_back(signal.VariableName); });
  shop->Set("shelf/x", 2.f);
  shop->Set<int>("coins", 3);
  EXPECT_FALSE(shop->TrySet<int>("coins", 3));
  EXPECT_FALSE(shop->TrySet("sign", shop->Get("sign")));
  EXPECT_TRUE(shop->GetScope("shelf")->TrySet<float>("x", 4));
  EXPECT_FALSE(shop->TrySet("missing", 1));
  EXPECT_FALSE(shop->TrySet("coins", "three")) << "the variable has refused it";
  EXPECT_EQ(heard, (Lines{"event shelf/x", "shelf/x", "event coins", "coins", "event shelf/x", "shelf/x"}));
  EXPECT_TRUE(log.Contains("Key missing is not exists"));
  EXPECT_EQ(shop->Get<float>("shelf/x"), 4);
  EXPECT_TRUE(shop->TrySet<float>("shelf/x", NAN));
  EXPECT_FALSE(shop->TrySet<float>("shelf/x", NAN));

  // What a listener changes is announced as well, but not to itself without end.
  heard.clear();
  shop->GetVariableChanged()->AddListener([&](std::string key) {
    if (key == "coins") shop->Set("coins", 5), shop->Set("shelf/x", 6.f);
  });
  shop->Set("coins", 7);
  EXPECT_EQ(heard, (Lines{"event coins", "coins", "shelf/x", "event shelf/x", "coins"}));

  shop->GetVariable("coins")->GetOnValueChanged()->AddListener([&] { std::exchange(shop, nullptr)->Dispose(); });
  shop->Set("coins", 9);
  EXPECT_EQ(heard.back(), "coins");
}

TEST_F(Blackboards, TwoVariablesThatAreKeptInStepComeToRest) {
  int calls = 0;
  shop->GetVariableChanged()->AddListener([&](std::string key) {
    ++calls;
    if (key == "coins") shop->Set<float>("shelf/x", shop->Get<int>("coins") * 2);
    if (key == "shelf/x") shop->Set("coins", int(shop->Get<float>("shelf/x") / 2));
  });
  shop->Set("coins", 5);
  EXPECT_EQ(shop->Get<float>("shelf/x"), 10);
  EXPECT_EQ(calls, 2);
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(Blackboards, RefuseWhatTheirStructureDoesNotAllow) {
  auto one = VRef::Basic::Int(1);
  EXPECT_EQ(MessageOf([&] { shop->Add("new", one); }), "Add is only available in edit mode!");
  EXPECT_EQ(MessageOf([&] { shop->GetOrAddScope("new"); }), "AddScope is only available in edit mode!");
  EXPECT_EQ(MessageOf([&] { shop->Set("tax", 1); }), "Variable tax is readonly.");
  EXPECT_EQ(MessageOf([&] { shop->Get("a/b/c"); }), "key只支持一个scope，即一个斜杠");
  EXPECT_EQ(MessageOf([&] { shop->Set("no/x", 1); }), "找不到名为no的scope");
  EXPECT_EQ(MessageOf([&] { shop->Add("no/x", one); }), "找不到名为no的层级");
  EXPECT_EQ(MessageOf([] { rt::New<Blackboard>("a:b"); }), "namecontains ivnalid charater! name: a:b");
  EXPECT_THROW(shop->TrySet<float>("coins", 1), rt::InvalidCastException);
  EXPECT_THROW(shop->TrySet<int>("missing", 1), rt::KeyNotFoundException);
  EXPECT_THROW(shop->GetVariable<FloatRef>("coins"), rt::InvalidCastException);
  EXPECT_TRUE(shop->Get("no/x").IsEmpty() && shop->Get("shelf/").IsEmpty() && !shop->Has("shelf/x"));
  EXPECT_EQ(shop->Get<int>("coins"), 3);

  rt::Application::Get().isEditor = true;
  EXPECT_EQ(MessageOf([&] { shop->Add("shelf/x", one); }), "Key: x already exsists.");
  shop->Add("shelf/y", one);
  shop->Remove("sign");
  rt::Application::Get().isEditor = false;
  EXPECT_EQ(shop->GetAllVariableNames(), (Lines{"coins", "tax", "shelf/x", "shelf/y"}));
  for (const auto& [id, name] : shop->GetAllVariableInfos()) {
    EXPECT_EQ(shop->GetNameById(id), name);
    EXPECT_EQ(shop->GetVariableById(id), shop->GetVariable(name));
  }
  EXPECT_EQ(shop->GetNameById(shop->GetScope("shelf")->GetId() + "/b/c"), "shelf/b");
  EXPECT_EQ(shop->GetNameById("a/b"), std::nullopt);
}

TEST_F(Blackboards, RegisterAtTheFirstFullPassAndNameThemselvesInErrors) {
  shop->Initialize(ctx, true);
  EXPECT_FALSE(BlackboardMaster::Get(shop->GetId()));
  shop->Initialize(ctx, false);
  std::string id = shop->GetId();
  shop->Initialize(ctx, false);
  shop->Initialize(ctx, true);
  EXPECT_EQ(id.size(), 32u);
  EXPECT_EQ(BlackboardMaster::GetAll(id), std::vector{shop});

  shop->Set("shelf/x", "text");
  ASSERT_EQ(collector->GetErrors().size(), 1u);
  std::string text = collector->GetErrors()[0]->ToString();
  EXPECT_NE(text.find("VAR: x, REF: BasicFloat\nBB: shop (" + id + ")\nROOT: root\n"), text.npos) << text;
  shop->Dispose();
  EXPECT_FALSE(BlackboardMaster::Get(id));
}

TEST_F(Blackboards, ShareAnIdOnlyWhenBothAllowIt) {
  for (auto [first, second] : {std::pair{true, true}, {true, false}, {false, true}}) {
    log.Clear();
    auto objects = {Authored("SimplyBlackboard", first), Authored("SimplyBlackboard", second)};
    EXPECT_EQ(BlackboardMaster::GetAll("fixed").size(), first && second ? 2u : 1u);
    EXPECT_EQ(log.Contains("duplicated id:fixed"), !(first && second));
    for (const auto& object : objects) rt::DestroyImmediate(object);
    EXPECT_FALSE(BlackboardMaster::Get("fixed"));
  }
}

TEST_F(Blackboards, TheDomainFollowsTheSceneAndAReloadedOneTakesItsId) {
  auto domain = rt::New<BlackboardDomain>("app");
  EXPECT_THROW(loop.Run(domain->SwitchSceneBlackboard(root->GetScene())), rt::NullReferenceException);
  VariablesConfig::SetLongTermBBLoader(rt::New<DefaultLongTermBlackboardLoader>());
  VariablesConfig::SetSceneBBLoader(rt::New<SceneBlackboardLoader>());
  loop.Run(domain->Initialize());
  EXPECT_EQ(domain->GetLongTerm()->GetDomain(), domain);

  for (int load = 0; load < 2; ++load) {
    auto scene = rt::SceneManager::CreateScene("level");
    rt::SceneManager::SetActiveScene(scene);
    Authored("SceneBlackboard", false);
    loop.Run(domain->SwitchSceneBlackboard(scene));
    auto board = domain->GetCurrentScene();
    EXPECT_EQ(board, BlackboardMaster::Get("fixed"));
    EXPECT_EQ(board->GetAllVariableNames(), Lines{"shelf/x"});
    EXPECT_EQ(board->GetScope("shelf")->GetParent(), board);
    EXPECT_EQ(board->Get<int>("shelf/x"), 5);
    rt::SceneManager::UnloadSceneAsync(scene);
    loop.Pass(0.1);
    EXPECT_FALSE(SceneBlackboard::Get(scene));
  }
  EXPECT_EQ(log.Lines(), Lines());
  loop.Run(domain->SwitchSceneBlackboard(root->GetScene()));
  EXPECT_TRUE(domain->GetCurrentScene()->GetName().starts_with("temp"));
}

TEST_F(Blackboards, ASceneHasOne) {
  auto first = root->AddComponent<SceneBlackboard>();
  auto second = Authored("SceneBlackboard");
  EXPECT_TRUE(log.Contains("中有多个“Quillfox.SceneBlackboard”单例。"));
  EXPECT_FALSE(BlackboardMaster::Get("fixed"));
  rt::DestroyImmediate(second);
  EXPECT_TRUE(log.Contains("单例的无效实例。"));
  EXPECT_EQ(SceneBlackboard::Get(root->GetScene()), first);
}

template <class Loader, class Key>
class SlowLoader : public rt::Object, public Loader {
  RT_LOCAL_OBJECT(SlowLoader, Loader)
  using Container = rt::Ref<IBlackboardContainer>;
  bool GetIsAsyncOperation() const override { return true; }
  rt::Task<Container> LoadAsync(Key) override { return answers.emplace_back().GetTask(); }
  Container Load(const Key&) override { return nullptr; }
  void Unload(const Key&) override {}
  std::deque<rt::TaskSource<Container>> answers;
};

TEST_F(Blackboards, TheLaterOfTwoSwitchesHolds) {
  auto loader = rt::New<SlowLoader<ISceneBlackboardLoader, rt::Ref<rt::Scene>>>();
  VariablesConfig::SetSceneBBLoader(loader);
  auto domain = rt::New<BlackboardDomain>("app");
  auto earlier = domain->SwitchSceneBlackboard(nullptr), later = domain->SwitchSceneBlackboard(nullptr);
  auto wanted = rt::New<TempBlackboard>();
  loader->answers[1].SetResult(wanted);
  loader->answers[0].SetResult(rt::New<TempBlackboard>());
  loop.Run(earlier);
  loop.Run(later);
  EXPECT_EQ(domain->GetCurrentScene(), wanted->GetBlackboard());
}

TEST_F(Blackboards, ALongTermOneThatIsInUseIsNotReplacedByASecondInitialisation) {
  auto loader = rt::New<SlowLoader<ILongTermBlackboardLoader, std::string>>();
  VariablesConfig::SetLongTermBBLoader(loader);
  auto domain = rt::New<BlackboardDomain>("app");
  auto first = domain->Initialize(), second = domain->Initialize();
  loader->answers.front().SetResult(nullptr);
  loop.Run(first);
  auto inUse = domain->GetLongTerm();
  loader->answers.back().SetResult(nullptr);
  loop.Run(second);
  EXPECT_EQ(domain->GetLongTerm(), inUse);
}

TEST_F(Blackboards, ASharedOneIsThereBetweenTwoScenesThatUseIt) {
  const char* wallet = R"(Quillfox.SharedBlackboard shared
  _val:
    _id: wallet
    _useRandomId: false
    _variables:
      - {name: coins variable: !Quillfox.IntRef {}}
      - name: coin
        variable: !Quillfox.SceneObjectRef {_referenceType: !Quillfox.BasicSceneObjectRefType {val: @"coin.template"}}
)";
  test::TempFolder folder;
  folder.Write("coin.template", "object Coin\n");
  folder.Write("wallet.asset", wallet);
  for (int coins : {0, 5, 10}) {
    // Each scene has the app open the bundle, and close it in the end. Others may destroy what they have loaded.
    rt::Ref<rt::AssetBundle> bundle = rt::AssetBundle::Load(folder.GetPath());
    rt::Ref<Blackboard> board = bundle->LoadAsset<SharedBlackboard>("wallet.asset")->GetBlackboard();
    EXPECT_EQ(board->Get<int>("coins"), coins);
    EXPECT_TRUE(board->Get<rt::Ref<rt::SceneObject>>("coin"));
    board->Set<int>("coins", coins + 5);
    coins == 5 ? bundle->Unload(true) : bundle->Close();
    EXPECT_EQ(BlackboardMaster::Get("wallet")->Get<int>("coins"), coins + 5);
  }
}

TEST_F(Blackboards, ASharedOneLivesWithItsAssetAndIsReachedThroughReferences) {
  rt::ContentText text("Quillfox.SharedBlackboard shared\n  _val:\n    _name: wallet\n", "test.asset");
  auto asset = rt::Cast<SharedBlackboard>(rt::DataAsset::Load(text, nullptr));
  auto board = asset->GetBlackboard();
  std::string firstId = board->GetId();
  asset->Initialize(false);
  EXPECT_FALSE(BlackboardMaster::Get(firstId));
  EXPECT_EQ(BlackboardMaster::Get(board->GetId()), board);
  EXPECT_FALSE(board->GetAllowDuplicateId());
  // Authors reach it so from every scene: meant so, as docs/scripting.md says.
  const BlackboardRefInfo place{.place = BlackboardRefInfo::Place::Target, .targetObject = asset, .key = "coins"};
  EXPECT_EQ(rt::New<BlackboardGUIRefSolver>()->Solve(place).blackboard, board);

  root->SetActive(false);
  root->AddComponent<SharedBlackboardRef>()->SetSharedBlackboard(asset);
  root->SetActive(true);
  auto source = rt::New<BasicBlackboardRefType>();
  source->targetObject = root;
  auto variable = rt::New<BlackboardRef>(source);
  variable->Initialize(ctx, false);
  EXPECT_EQ(variable->GetValue(), board);
  rt::DestroyImmediate(asset);
  EXPECT_FALSE(variable->GetValue() || BlackboardMaster::Get(board->GetId()));

  rt::New<BlackboardRef>()->Initialize(ctx, false);
  ASSERT_EQ(collector->GetErrors().size(), 1u);
  EXPECT_EQ(rt::MessageOf(collector->GetErrors()[0]->GetException()), "val不是或不包含IBlackboardContainer组件");
}

}  // namespace
}  // namespace Quillfox
