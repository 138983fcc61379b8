/*
 * Shows, hides and closes windows in a prepared app core, and checks the same for scenes, proxies
 * and widgets that end. The small classes note their hooks in calls or order, or run an action
 * from inside a hook, because calls that come back into the manager are where its order can break.
 * Windows sets up the scene "Field" and its UIManager without launching the game. The lists and
 * actions are static and outlive a test, so each one must leave no action behind. Many checks
 * follow a loop.Step(), which lets pending work of a close finish.
 */
#include <random>

#include "app-3d/hotfix-core/mvc/BaseProxy.h"
#include "app-3d/hotfix-core/mvc/MvcUtil.h"
#include "app-3d/hotfix-core/tests/Meadow.h"
#include "engine/core/Describe.h"
#include "engine/ui/Button.h"

namespace hotfix_core_test {

using namespace Hotfix::Core;

Lines calls;
Lines Take() { return std::exchange(calls, {}); }

struct Speaker : ViewMediator {
  RT_LOCAL_OBJECT(Speaker, ViewMediator)
  explicit Speaker(const Ref<WindowView>& view) : ViewMediator("Speaker", view) {}
  // Notes the hook, then runs the action if it belongs to this hook. The action is taken out
  // before it is called, so hooks that it sets off cannot run it again.
  void Note(const char* hook) {
    calls.push_back(hook);
    if (actsIn == hook && act) std::exchange(act, nullptr)();
  }
  void OnInitData() override { Note("data"); }
  void OnInitWidget() override { Note("widget"); }
  void OnRegistered() override { Note("registered"); }
  void OnShowed() override { Note("showed"); }
  void OnInitCompleted() override { Note("completed"); }
  void OnDisable() override { Note("disabled"); }
  void OnPrepareDispose() override { Note("prepare"); }
  void OnRemoved() override { Note("removed"); }
  // True means that the mediator has used the back key itself, and its window stays open.
  bool OnKeyEventBack() override { return takesKey; }
  std::vector<std::string> ListenNotices() override { return {}; }
  void HandleNotices(const std::string&, const Args&) override {}
  // Static, because the view creates its mediator itself and a test has no hold of it.
  static inline bool takesKey = false;
  // What it does once, in one of its hooks.
  static inline std::string actsIn;
  static inline rt::Action<> act;
};
struct SpokenView : WindowView {
  RT_LOCAL_OBJECT(SpokenView, WindowView)
  void InitMediator() override { MvcUtil::InitViewMediator(this, New<Speaker>(this)); }
};
// The number makes a class of its own for each window, since windows of one class replace each
// other.
template <int>
struct PlainView : WindowView {
  RT_LOCAL_OBJECT(PlainView, WindowView)
};

// The app core with the meadow's content, without its code.
class Windows : public Meadow {
 protected:
  Windows() {
    loop.Run(CatalogKit::LoadCatalogAsync(folders / "meadow/catalog.json", "meadow"));
    rt::SceneManager::SetActiveScene(rt::SceneManager::CreateScene("Field"));
    // Windows open only while the core is running; while it is disposing, Show() returns false.
    AppCore::SetStatus(HotfixStatus::Running);
    AppCore::InitCore("meadow", nullptr);
    // Set by hand, because this fixture enters no scene through the facade.
    AppCore::GetFacade()->sceneName = "Field";
    AppCore::RegisterUIManger("Field");
    ui = AppCore::GetUI();
    // Drops the hooks that an earlier test has left in the static list.
    Take();
  }
  template <class View>
  static Ref<UIProfile> Make(UISchema schema, UIMaskType mask = UIMaskType::None,
                             const char* asset = "windows/tip.template") {
    return New<UIProfile>(asset, schema, View::StaticType(), mask);
  }
  Ref<UIManager> ui;
};

TEST_F(Windows, TellTheirMediatorsOfEachStep) {
  auto window = Make<SpokenView>(UISchema::Normal);
  EXPECT_TRUE(ui->Show(window));
  EXPECT_EQ(Take(), Lines({"data", "widget", "registered", "showed", "completed"}));
  EXPECT_TRUE(ui->IsShowing(window));
  ui->Hide(window);
  EXPECT_TRUE(ui->Exists(window) && !ui->IsShowing(window));
  EXPECT_TRUE(ui->Show(window));
  // Hiding keeps the window with its mediator, so showing it again doesn't repeat the first steps
  // such as "data" and "widget".
  EXPECT_EQ(Take(), Lines({"disabled", "showed"}));

  Speaker::takesKey = true;
  // The mediator takes the key: it counts as used, though no window closes.
  EXPECT_TRUE(ui->CloseTopView());
  EXPECT_TRUE(ui->IsShowing(window));
  // A window that forbids the back key uses it up as well, so it doesn't reach the windows behind.
  Speaker::takesKey = window->CanAndroidBack = false;
  EXPECT_TRUE(ui->CloseTopView());
  EXPECT_TRUE(ui->IsShowing(window));
  window->CanAndroidBack = true;
  EXPECT_TRUE(ui->CloseTopView());
  // The window was the only one, so after it has closed the key is free, even before the loop
  // steps.
  EXPECT_FALSE(ui->CloseTopView());
  loop.Step();
  EXPECT_EQ(Take(), Lines({"prepare", "removed"}));
  EXPECT_FALSE(ui->HasViewInCaches(window));
  EXPECT_EQ(GetWindows("WindowLayer"), Lines());
}

TEST_F(Windows, MakePopUpsGiveWay) {
  auto first = Make<PlainView<1>>(UISchema::Popup), second = Make<PlainView<2>>(UISchema::Popup);
  auto lasting = Make<PlainView<3>>(UISchema::Popup);
  // Marks two of the three pop-ups to give way to other windows; the third must stay throughout.
  first->IsClosePopView = second->IsClosePopView = true;
  for (auto& each : {first, second, lasting}) ui->Show(each);
  auto plain = Make<PlainView<4>>(UISchema::Normal);
  ui->Show(plain);
  EXPECT_TRUE(ui->Exists(first) && !ui->IsShowing(first)) << "hidden, and there when it is shown again";
  for (auto& each : {first, second, lasting}) EXPECT_TRUE(ui->Show(each));
  // The profile changes while its window is open. Showing it again must not build the window anew
  // for that.
  first->uiMaskType = UIMaskType::TransparentModal;
  const auto open = first->uiObj;
  ui->Show(first);
  EXPECT_EQ(first->uiObj, open) << "a second tap on its button leaves it as it is";
  ui->Show(second);

  // During a guide, even a masked full-screen window leaves the pop-ups alone.
  ui->SetGuideStatus(true);
  auto masked = Make<PlainView<5>>(UISchema::Full, UIMaskType::TransparentModal);
  ui->Show(masked);
  EXPECT_TRUE(ui->IsShowing(first));
  ui->Close(masked);
  ui->SetGuideStatus(false);
  ui->Show(masked);
  // The plain window only hid such pop-ups, while this one closes them, so they no longer exist.
  EXPECT_FALSE(ui->Exists(first) || ui->Exists(second));
  EXPECT_TRUE(ui->IsShowing(lasting));

  UISchema replacing = UISchema::Full;
  // A window in this mode takes the place of the one in its layer, and that one's mask has to go
  // with it.
  replacing.attachMode = UIAttachMode::Replace;
  ui->Show(Make<PlainView<6>>(replacing));
  loop.Step();
  EXPECT_FALSE(ui->Exists(masked));
  EXPECT_EQ(GetWindows("FullLayer"), Lines{"UI_Pop_Tip"}) << "and no mask";
}

TEST_F(Windows, StayWhenTheirButtonIsTappedTwice) {
  auto shop = Make<PlainView<1>>(UISchema::Normal, UIMaskType::GrayShut);
  ui->Show(shop);
  // The first tap comes at 0.2 and is ignored, which the check at the start of the second pass
  // shows. The next comes at 0.2 + 0.3 = 0.5 and closes the window.
  for (double later : {0.2, 0.3}) {
    EXPECT_TRUE(ui->IsShowing(shop));
    loop.Pass(later);
    shop->maskObj->GetComponent<rt::Button>()->onClick->Invoke();
  }
  EXPECT_FALSE(ui->IsShowing(shop));
}

TEST_F(Windows, ThatCannotLoadDontStandInTheWay) {
  auto missing = Make<PlainView<1>>(UISchema::Normal, UIMaskType::None, "windows/none.template");
  EXPECT_FALSE(ui->Show(missing));
  EXPECT_TRUE(log.Contains("Load UI Prefab failed: windows/none.template"));
  EXPECT_FALSE(ui->CloseTopView()) << "the back key is free";
  // The same profile is used again, so the failed load must not have left it marked as open or
  // loading.
  missing->assetName = "windows/tip.template";
  EXPECT_TRUE(ui->Show(missing)) << "at the next tap";

  // This test hasn't loaded the template yet, so its load is still under way when all windows are
  // closed.
  auto late = Make<PlainView<2>>(UISchema::Normal, UIMaskType::None, "windows/basket.template");
  rt::Task<bool> showing = ui->ShowAsync(late);
  EXPECT_FALSE(showing.IsCompleted());
  ui->CloseAll();
  // A load that ends after CloseAll() must give up its window instead of adding it late.
  EXPECT_FALSE(loop.Run(showing));
  EXPECT_EQ(GetWindows("WindowLayer"), Lines());
  AppCore::SetStatus(HotfixStatus::Disposing);
  EXPECT_FALSE(ui->Show(late));
}

TEST_F(Windows, ComeOnceHoweverTheirLoadsOverlap) {
  auto shop = Make<PlainView<1>>(UISchema::Normal, UIMaskType::None, "windows/basket.template");
  auto source = New<rt::CancelSource>();
  rt::Task<bool> cancelled = ui->ShowAsync(shop, source->GetToken(), {});
  source->Cancel();
  // Only the end of the task is awaited; whether it ends with a value or an exception doesn't
  // matter here.
  ASSERT_TRUE(loop.RunUntil([&] { return cancelled.IsCompleted(); }));
  EXPECT_FALSE(ui->HasViewInCaches(shop));
  EXPECT_FALSE(ui->CloseTopView());

  auto tip = Make<PlainView<2>>(UISchema::Normal);
  rt::Task<bool> first = ui->ShowAsync(tip);
  // Falls between two loads of one window. It ends the first request only, so the second must
  // succeed, and one window comes of both.
  ui->Close(tip);
  rt::Task<bool> second = ui->ShowAsync(tip);
  EXPECT_FALSE(loop.Run(first));
  EXPECT_TRUE(loop.Run(second));
  EXPECT_EQ(GetWindows("WindowLayer").size(), 1u);
  // The cancelled load has not used up the profile.
  EXPECT_TRUE(ui->Show(shop));
}

TEST_F(Windows, ThatAreGoneLeaveTheBackKeyToTheOthers) {
  auto shop = Make<PlainView<1>>(UISchema::Normal), full = Make<PlainView<2>>(UISchema::Full);
  ui->Show(Make<PlainView<4>>(UISchema::Popup));  // hidden by the shop
  // This window would keep the back key for itself, but the replacing one removes it.
  full->CanAndroidBack = false;
  UISchema replacing = UISchema::Full;
  replacing.attachMode = UIAttachMode::Replace;
  for (const auto& each : {shop, full, Make<PlainView<3>>(replacing)}) ui->Show(each);
  EXPECT_TRUE(ui->CloseTopView());
  EXPECT_FALSE(ui->Exists(shop));
  // Neither the replacing window nor the hidden pop-up may take the key now.
  EXPECT_FALSE(ui->CloseTopView());
}

TEST_F(Windows, ComeAgainAfterTheirObjectHasGone) {
  auto window = Make<SpokenView>(UISchema::Normal, UIMaskType::GrayModal), below = Make<PlainView<1>>(UISchema::Normal);
  ui->Show(below);
  // The second round shows that the profile and the name of its mediator are free again after the
  // first.
  for (int round = 0; round < 2; ++round) {
    EXPECT_TRUE(ui->Show(window));
    loop.Step();
    EXPECT_EQ(GetWindows("WindowLayer").size(), 3) << "two windows and a mask";
    EXPECT_TRUE(ui->Exists(window) && AppCore::GetFacade()->HasMediator("Speaker"));
    // Destroys the object without telling the manager, as a scene that goes would do.
    rt::DestroyImmediate(window->uiObj);
    loop.Step();
    EXPECT_EQ(GetWindows("WindowLayer").size(), 1) << "the mask went with its window";
  }
  // The lost window must not keep a place in the stack, so the key reaches the one below.
  EXPECT_TRUE(ui->CloseTopView());
  EXPECT_FALSE(ui->Exists(below));
  EXPECT_THROW(ui->Show(New<UIProfile>()), rt::ArgumentNullException);
  EXPECT_THROW(loop.Run(ui->ShowAsync(New<UIProfile>())), rt::ArgumentNullException);
}

TEST_F(Windows, OfTheSceneItselfAreLikeTheOthers) {
  auto bound = New<UIProfile>();
  const auto object = New<rt::SceneObject>("hud");
  // Gives the manager an object that the scene already has, instead of one loaded from a template.
  UIManager::BindUI(object->GetTransform(), SpokenView::StaticType(), bound);
  ui->Hide(bound);
  EXPECT_TRUE(ui->Show(bound) && ui->IsShowing(bound));
  ui->Close(bound);
  loop.Step();
  EXPECT_FALSE(object);
  // Another profile of the same view, whose mediator has the same name, so nothing of the bound
  // one may be left.
  EXPECT_TRUE(ui->Show(Make<SpokenView>(UISchema::Normal))) << "the class is free again";
}

TEST_F(Windows, ThatLeaveTheirObjectLeaveNothingElse) {
  UISchema schema = UISchema::Normal;
  // In both modes the object stays in its layer after the window has closed.
  for (UICloseMode mode : {UICloseMode::Move, UICloseMode::Recycle}) {
    schema.closeMode = mode;
    auto window = Make<SpokenView>(schema, UIMaskType::GrayModal);
    for (int round = 0; round < 2; ++round) {
      EXPECT_TRUE(ui->Show(window));
      // The whole row of hooks comes in the second round too: such a window starts afresh, unlike
      // one that was only hidden.
      EXPECT_EQ(Take(), Lines({"data", "widget", "registered", "showed", "completed"}));
      // Kept here, so that the test can reach the object after the window has closed.
      const Ref<rt::SceneObject> object = window->uiObj;
      ui->Close(window);
      loop.Step();
      EXPECT_EQ(Take(), Lines({"prepare", "removed"}));
      EXPECT_EQ(GetWindows("WindowLayer"), Lines{object->GetName()}) << "and no mask";
      // Removes the object that was left, so that the next round counts only its own.
      rt::DestroyImmediate(object);
    }
  }
}

TEST_F(Windows, OfTheSceneBelowAreBackAfterASubScene) {
  Ref<CoreFacade> facade = AppCore::GetFacade();
  for (const char* scene : {"Field", "Cellar", "Cupboard"}) facade->EnterScene(scene);
  // Only "Cellar" gets a manager of its own, so GetUI() now gives another one than that of
  // "Field".
  AppCore::RegisterUIManger("Cellar");
  EXPECT_NE(AppCore::GetUI(), ui);
  // Ends a scene in the middle of the stack; the one on top stays the current scene.
  AppCore::CleanupScene("Cellar");
  EXPECT_EQ(facade->sceneName, "Cupboard");
  AppCore::CleanupScene("Cupboard");
  // "Cellar" has already gone, so the way back from "Cupboard" leads straight to "Field".
  EXPECT_EQ(facade->sceneName, "Field");
  EXPECT_EQ(AppCore::GetUI(), ui);
}

TEST_F(Windows, OfOneClassAreThereOnce) {
  // Two profiles with one class between them.
  auto red = Make<PlainView<1>>(UISchema::Normal), blue = Make<PlainView<1>>(UISchema::Normal);
  ui->Show(red);
  ui->Close(blue);
  ui->Show(red);
  ui->Show(blue);
  // The last one shown has taken the other's place, and after the back key neither may be left.
  EXPECT_EQ(GetWindows("WindowLayer").size(), 1u);
  EXPECT_TRUE(ui->CloseTopView());
  EXPECT_FALSE(ui->Exists(red));
}

// Its mediator notes when it comes to the front, and does something to another window.
struct Guest : ViewMediator {
  RT_LOCAL_OBJECT(Guest, ViewMediator)
  Guest(int number, const Ref<WindowView>& view)
      : ViewMediator("Guest" + std::to_string(number), view), number(number) {}
  static void Act() {
    // Taken out before the call, so that the hooks it sets off find no action and the chain ends.
    if (auto next = std::exchange(act, nullptr)) next();
  }
  void OnShowed() override {
    // Moves the number to the end, so the list tells the order in which the windows last came to
    // the front. This happens before Act(), which may bring up another window that then belongs
    // behind this one.
    std::erase(order, number);
    order.push_back(number);
    Act();
  }
  void OnDisable() override { Act(); }
  void OnPrepareDispose() override { Act(); }
  void OnRemoved() override { Act(); }
  std::vector<std::string> ListenNotices() override { return {}; }
  void HandleNotices(const std::string&, const Args&) override {}
  const int number;
  static inline std::vector<int> order;
  static inline rt::Action<> act;
};
template <int number>
struct GuestView : WindowView {
  RT_LOCAL_OBJECT(GuestView, WindowView)
  void InitMediator() override { MvcUtil::InitViewMediator(this, New<Guest>(number, this)); }
};

TEST_F(Windows, LieAndCloseInTheOrderInWhichTheyWereShown) {
  // The fixed seed lets a failing round be repeated.
  std::mt19937 random(3);
  auto below = [&](int count) { return int(random() % count); };
  // The number of each class is its index here, because the test uses the numbers in order to look
  // up windows.
  const std::vector windows = {
      Make<GuestView<0>>(UISchema::Normal), Make<GuestView<1>>(UISchema::Normal, UIMaskType::GrayShut),
      Make<GuestView<2>>(UISchema::Popup),  Make<GuestView<3>>(UISchema::Popup, UIMaskType::GrayModal),
      Make<GuestView<4>>(UISchema::Toast),  Make<GuestView<5>>(UISchema::Full)};
  windows[2]->IsClosePopView = true;
  std::vector<rt::Task<bool>> loads;
  auto play = [&](int what, const Ref<UIProfile>& window) {
    if (what == 0) ui->Show(window);
    if (what == 1) loads.push_back(ui->ShowAsync(window));
    if (what == 2) ui->Hide(window);
    if (what == 3) ui->Close(window);
  };
  for (int round = 0; round < 1000; ++round) {
    SCOPED_TRACE(round);
    // What will happen and to which window is drawn now; it happens in the next hook that comes.
    Guest::act = [&play, what = below(4), other = windows[below(6)]] { play(what, other); };
    play(below(4), windows[below(6)]);
    if (below(2)) loop.Step();
    // Only about one round in three is checked, so several changes and open loads can pile up
    // before.
    if (below(3)) continue;

    // Loads that are still open could change the windows during the checks, so they end first.
    for (const rt::Task<bool>& load : std::exchange(loads, {}))
      ASSERT_TRUE(loop.RunUntil([&] { return load.IsCompleted(); }));
    // Cleared before the back key is tried, so that no hook changes the expected result.
    Guest::act = nullptr;
    std::vector<int> seen;
    // Leaves the shown windows in the order in which they came to the front.
    std::ranges::copy_if(Guest::order, std::back_inserter(seen), [&](int i) { return ui->IsShowing(windows[i]); });
    for (size_t i = 1; i < seen.size(); ++i) {
      const auto &below = *windows[seen[i - 1]], &above = *windows[seen[i]];
      // A sibling index can be compared only among children of the same layer.
      if (below.schema.attachLayer == above.schema.attachLayer)
        EXPECT_LT(below.uiObj->GetTransform()->GetSiblingIndex(), above.uiObj->GetTransform()->GetSiblingIndex());
    }
    // With window 5, the full-screen one, in front, the key closes nothing and returns false.
    const bool closes = !seen.empty() && seen.back() != 5;
    ASSERT_EQ(ui->CloseTopView(), closes);
    if (closes) seen.pop_back();
    for (int i = 0; i < 6; ++i) ASSERT_EQ(ui->IsShowing(windows[i]), std::ranges::count(seen, i) == 1) << i;
  }
  // The action refers to locals of this test and must not outlive them in its static field.
  Guest::act = nullptr;
}

// A pop-up is shown, hidden by a window, and closed; a full-screen window lies behind it in the stack.
TEST_F(Windows, StayInOrderWhateverAMediatorDoes) {
  auto popUp = Make<SpokenView>(UISchema::Popup, UIMaskType::GrayModal);
  auto full = Make<PlainView<1>>(UISchema::Full, UIMaskType::GrayModal), shop = Make<PlainView<2>>(UISchema::Normal);
  const std::vector others = {Make<PlainView<3>>(UISchema::Full), Make<PlainView<4>>(UISchema::Full),
                              Make<PlainView<5>>(UISchema::Full)};
  const std::pair<const char*, rt::Action<>> acts[] = {
      {"close itself", [&] { ui->Close(popUp); }},
      {"hide itself", [&] { ui->Hide(popUp); }},
      {"show itself", [&] { ui->Show(popUp); }},
      {"close and show itself", [&] { ui->Close(popUp), ui->Show(popUp); }},
      {"close the window", [&] { ui->Close(shop); }},
      {"close all", [&] { ui->CloseAll(); }},
      {"show others", [&] { std::ranges::for_each(others, [&](auto& other) { ui->Show(other); }); }},
      {"throw", [] { throw rt::InvalidOperationException("no"); }},
  };
  auto expectMasksWithTheirWindows = [&] {
    // A mask may be visible exactly while its window is.
    for (const auto& each : {popUp, full})
      EXPECT_EQ(each->maskObj && each->maskObj->GetActiveSelf(), ui->IsShowing(each));
  };
  // Eight hooks with eight actions each make 64 runs, and each starts with empty layers.
  for (const char* hook : {"data", "widget", "registered", "showed", "completed", "disabled", "prepare", "removed"}) {
    for (const auto& [name, act] : acts) {
      SCOPED_TRACE(std::string(name) + " in " + hook);
      Speaker::actsIn = hook;
      Speaker::act = act;
      // One of the actions throws, and the exception may come out of Show(). The calls after it
      // must still find the stack in order.
      rt::Guarded([&] { ui->Show(popUp); });
      ui->Show(full);
      ui->Show(shop);
      expectMasksWithTheirWindows();
      ui->Close(popUp);
      expectMasksWithTheirWindows();
      // Proves that the hook has come and the action has run; otherwise the run would have tested
      // nothing.
      EXPECT_FALSE(Speaker::act);
      ui->CloseAll();
      loop.Step();
      for (const char* layer : {"FullLayer", "WindowLayer", "PopupLayer"}) ASSERT_EQ(GetWindows(layer), Lines());
      ASSERT_FALSE(ui->CloseTopView() || AppCore::GetFacade()->HasMediator("Speaker"));
      const Lines heard = Take();
      // A window must not be told of its end more often than it was started, even if its own hook
      // closes it.
      EXPECT_LE(std::ranges::count(heard, "prepare"), std::ranges::count(heard, "data"));
    }
  }
}

struct Store : BaseProxy {
  RT_LOCAL_OBJECT(Store, BaseProxy)
  explicit Store(std::string name) : BaseProxy(std::move(name)) {}
  void OnRegistered() override {}
  // Fails at its end, so that the tests show whether the rest of a scene is still removed.
  void OnRemoved() override { throw rt::Exception("stuck"); }
};
struct Block : BlockMediator {
  // The fixed names make two blocks claim the same proxy and the same command.
  RT_LOCAL_OBJECT(Block, BlockMediator)
  Proxies RegisterProxies() override { return {New<Store>("shared")}; }
  CommandTypes RegisterCommandTypes() override { return {{"Shared", &BaseCommand::StaticType()}}; }
  std::vector<std::string> ListenNotices() override { return {}; }
  void HandleNotices(const std::string&, const Args&) override {}
};
struct SceneSpeaker : SceneMediator {
  RT_LOCAL_OBJECT(SceneSpeaker, SceneMediator)
  explicit SceneSpeaker(std::string name) : SceneMediator(std::move(name)) {}
  // The names of the proxy and the command contain that of the scene, so a test can tell whose
  // parts are left.
  Proxies RegisterProxies() override { return {New<Store>(GetName() + " store")}; }
  CommandTypes RegisterCommandTypes() override { return {{"Act in " + GetName(), &BaseCommand::StaticType()}}; }
  void OnRegistered() override { calls.push_back("registered"); }
  void ManualBindUI() override { calls.push_back("bind"); }
  void OnFinalCall() override { calls.push_back("final"); }
  void OnRemoved() override { calls.push_back("removed"); }
  std::vector<std::string> ListenNotices() override { return {}; }
  void HandleNotices(const std::string&, const Args&) override {}
};

TEST_F(Windows, ScenesTakeAlongWhatIsTheirs) {
  Ref<CoreFacade> facade = AppCore::GetFacade();
  auto day = New<SceneSpeaker>("Day"), night = New<SceneSpeaker>("Night");
  facade->sceneName = "Day";
  // "Day" has no scene mediator yet that could own the block, so this only logs an error.
  facade->RegisterBlockMediator(New<Block>());
  EXPECT_TRUE(log.Contains("注册Block失败. sceneName: Day mediatorName: "));
  MvcUtil::InitSceneMediator(New<SceneView>(), day);
  EXPECT_EQ(Take(), Lines({"registered", "bind", "final"}));
  facade->sceneName = "Night";
  MvcUtil::InitSceneMediator(New<SceneView>(), night);
  // The proxy belongs to "Day" although "Night" is current. The refused repetition must not move
  // it, or it would go with "Night" below.
  facade->RegisterSceneProxy(New<Store>("Day store"));
  EXPECT_TRUE(log.Contains("Register proxy repeated: Day store"));

  // Of two blocks of a kind the first one owns what both would register.
  std::string first = night->RegisterBlock<Block>(), second = night->RegistBlock<Block>();
  EXPECT_NE(first, second);
  // The second block owns neither part, so its end must leave both to the first.
  night->RemoveBlock(second);
  EXPECT_TRUE(facade->HasProxy("shared") && facade->HasCommand("Shared"));
  EXPECT_THROW(night->RemoveBlock("Night"), rt::InvalidOperationException);

  rt::CancelToken token = night->GetToken();
  Take();
  facade->CleanupScene("Night");
  EXPECT_EQ(Take(), Lines{"removed"}) << "although the proxy of its block is stuck";
  // The token from before is cancelled, and so is one that is asked for only after the end.
  EXPECT_TRUE(token.IsCancelled() && night->GetToken().IsCancelled());
  for (const char* name : {"Night store", "shared"}) EXPECT_FALSE(facade->HasProxy(name)) << name;
  for (const char* name : {"Act in Night", "Shared"}) EXPECT_FALSE(facade->HasCommand(name)) << name;
  EXPECT_TRUE(facade->HasProxy("Day store") && facade->HasCommand("Act in Day") && facade->HasMediator("Day"));
}

struct Ruin : HotfixScene {
  RT_LOCAL_OBJECT(Ruin, HotfixScene)
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Normal; }
  std::string SceneName() const override { return "Ruin"; }
  void OnInit() override { MvcUtil::InitSceneMediator(New<SceneView>(), New<SceneSpeaker>("Ruin")); }
  void OnAwake() override {}
  // Throws while the scene ends; its mediator must go all the same, or the second visit would find
  // the name taken.
  void OnDispose() override { throw rt::Exception("no"); }
};

TEST_F(Windows, ScenesMayBeVisitedAgainAfterTheirEndFailed) {
  for (int visit = 0; visit < 2; ++visit) {
    Ferrowick::SWorld::SwitchScene("meadow", New<Ruin>());
    EXPECT_EQ(Take(), Lines({"registered", "bind", "final"}));
    Ferrowick::SWorld::SwitchScene();
    EXPECT_EQ(Take(), Lines{"removed"});
    EXPECT_FALSE(AppCore::GetFacade()->HasMediator("Ruin"));
    // With "Ruin" gone, the manager of "Field" is the current one again.
    EXPECT_EQ(AppCore::GetUI(), ui);
  }
}

struct Diary : BaseProxy {
  RT_LOCAL_OBJECT(Diary, BaseProxy)
  Diary() : BaseProxy("Diary") {}
  void OnRegistered() override {}
  void OnRemoved() override {
    calls.push_back("told");
    // Asks for the token at the last moment, as a proxy would that starts more work here.
    late = GetToken();
  }
  rt::CancelToken late;
};

TEST_F(Windows, ProxiesHearOfTheirEndAndStartNothingAfterIt) {
  for (bool hasToken : {false, true}) {
    auto diary = New<Diary>();
    AppCore::GetFacade()->RegisterProxy(diary);
    // In one pass a token exists whose callback throws; the proxy must still hear of its end. In
    // the other pass the token is first asked for in OnRemoved().
    if (hasToken) diary->GetToken().Register([] { throw rt::Exception("stuck"); });
    AppCore::GetFacade()->RemoveProxy("Diary");
    EXPECT_EQ(Take(), Lines{"told"});
    EXPECT_TRUE(diary->late.IsCancelled());
  }
}

struct Part : BaseWidget {
  RT_LOCAL_OBJECT(Part, BaseWidget)
  void OnDispose() override {
    calls.push_back("end of " + sceneObject->GetName());
    // Comes after the entry, so the list shows that the other widgets end in spite of it.
    throw rt::Exception("stuck");
  }
};

TEST_F(Windows, WidgetsEndWithTheirObjectOrOwner) {
  auto speaker = New<SceneSpeaker>("Day");
  auto outer = New<rt::SceneObject>("outer"), inner = New<rt::SceneObject>("inner"),
       other = New<rt::SceneObject>("other");
  Ref<Part> part = speaker->AddWidget<Part>(outer->GetTransform());
  // Owned by the first part, but its object is not a child of "outer". So it ends with its owner
  // while its object lives on.
  part->AddWidget<Part>(inner->GetTransform());
  Ref<Part> last = speaker->AddWidget<Part>(other->GetTransform());
  rt::CancelToken token = part->GetToken();
  rt::DestroyImmediate(outer);
  // The inner widget ends before the one that owns it.
  EXPECT_EQ(Take(), Lines({"end of inner", "end of outer"}));
  EXPECT_TRUE(token.IsCancelled());
  EXPECT_THROW(part->GetGO(), rt::OperationCanceledException);
  // The part has already ended, so this adds no entry to the list.
  part->Dispose(true);
  last->RemoveSelf(true);
  EXPECT_EQ(Take(), Lines{"end of other"});
  loop.Step();
  // Removing the last widget with true has also destroyed its object.
  EXPECT_TRUE(inner && !other);
  EXPECT_THROW(speaker->AddWidget(SceneView::StaticType(), inner->GetTransform()), rt::InvalidOperationException);
  for (const char* name : {"a", "b"}) speaker->AddWidget<Part>(New<rt::SceneObject>(name)->GetTransform());
  speaker->RemoveAllWidget();
  // They end in the order in which they were added.
  EXPECT_EQ(Take(), Lines({"end of a", "end of b"}));

  const int64_t before = rt::Object::GetLiveCount();
  for (int i = 0; i < 50; ++i) {
    auto coin = New<rt::SceneObject>("coin");
    speaker->AddWidget<Part>(coin->GetTransform());
    rt::DestroyImmediate(coin);
  }
  // Fewer than one object for each of the 50 coins may be left, so the owner must let go of
  // widgets that have ended.
  EXPECT_LT(rt::Object::GetLiveCount() - before, 50);

  // One that ends its owner while it is made joins it afterwards.
  speaker->OnRemove();
  Take();
  // The owner has ended, and nothing would end this widget later. It must therefore end within the
  // call.
  speaker->AddWidget<Part>(New<rt::SceneObject>("late")->GetTransform());
  EXPECT_EQ(Take(), Lines{"end of late"});
}

}  // namespace hotfix_core_test
