/*
 * Builds a small game from the core's scene, mediator, proxy, command and window classes.
 * AppBehaviour names Field as an automatic scene; Field sets up its mediator and puts two
 * callbacks on the caster, which open the basket and the tip. The basket's data holds a number,
 * which its mediator sends on as the notice "Pick"; the command adds it to the purse and the
 * scene's mediator logs it. Most steps leave a log line, so the order of events can be followed
 * from outside. The cleanup ends in an exception, after its own line is logged.
 */
#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "app-3d/hotfix-core/SGlobal.h"
#include "app-3d/hotfix-core/mvc/BaseProxy.h"
#include "app-3d/hotfix-core/mvc/MvcUtil.h"
#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"

// A game with a scene, two windows and texts, as any other is built.
namespace Hotfix_meadow {

using namespace Hotfix::Core;
using rt::New;
using rt::Ref;

class Purse : public BaseProxy {
  RT_OBJECT(Purse)
  Purse() : BaseProxy("Purse") {}
  // Starts at zero with each new Purse and grows only through Pick.
  int flowers = 0;

 protected:
  void OnRegistered() override {}
  void OnRemoved() override { rt::Log("purse goes with " + std::to_string(flowers)); }
};

class Pick : public BaseCommand {
  RT_OBJECT(Pick)
  void OnExecute(const std::string&, const Args& args) override {
    // The purse is looked up by the name its constructor gives to BaseProxy, so both strings must
    // stay equal. The first argument must hold an int: with the 3 from OpenBasket an empty purse
    // then holds 3.
    AppCore::GetFacade()->GetProxy<Purse>("Purse")->flowers += args[0].Get<int>();
  }
};

class Flower : public BaseWidget {
  RT_OBJECT(Flower)
 protected:
  // The task is not awaited, so the loop runs on beside the widget and depends on the widget's
  // token to end.
  void Initialize() override { Bloom(GetToken()).Forget(); }
  void OnDispose() override { rt::Log("flower fades"); }
  static rt::Task<> Bloom(rt::CancelToken token) {
    // There is no exit condition here; the token has to reach each delay, or nothing could stop
    // the loop.
    for (;;) co_await rt::Delay(0.1, rt::Clock::Scaled, token);
  }
};

class BasketMediator : public ViewMediator {
  RT_OBJECT(BasketMediator)
  explicit BasketMediator(const Ref<WindowView>& view) : ViewMediator("Basket", view) {}
  void OnInitWidget() override {
    // The widget's place is found by name, so the basket template needs a child called Flower.
    AddWidget<Flower>(rt::Cast<WindowView>(GetViewComponent())->transform->Find("Flower"));
  }
  void OnShowed() override {
    // UIManager sets the view's data before it calls OnShowed, so the number is there to read.
    // This runs at each showing: opening the basket twice with 3 brings the purse from 0 to 3 and
    // then to 6.
    SendNotification("Pick", Args{rt::Cast<WindowView>(GetViewComponent())->data[0].Get<int>()});
  }

 protected:
  std::vector<std::string> ListenNotices() override { return {}; }
  void HandleNotices(const std::string&, const Args&) override {}
};
class BasketView : public WindowView {
  RT_OBJECT(BasketView)
  void InitMediator() override { MvcUtil::InitViewMediator(this, New<BasketMediator>(this)); }
};
// Adds nothing to WindowView, but gives the tip a class of its own, by which UIManager tells
// windows apart.
class TipView : public WindowView {
  RT_OBJECT(TipView)
};

class FieldMediator : public SceneMediator {
  RT_OBJECT(FieldMediator)
  FieldMediator() : SceneMediator("Field") {}
  Proxies RegisterProxies() override { return {New<Purse>()}; }
  // The key must match the notice that BasketMediator sends. The command is given as a type, not
  // as an object.
  CommandTypes RegisterCommandTypes() override { return {{"Pick", &Pick::StaticType()}}; }
  void OnFinalCall() override { rt::Log("the meadow says: " + AppCore::GetText("2")); }

 protected:
  // The same notice also belongs to the command above, so one Pick both changes the purse and is
  // logged here.
  std::vector<std::string> ListenNotices() override { return {"Pick"}; }
  void HandleNotices(const std::string&, const Args& args) override { rt::Log("picked " + args[0].ToString()); }
};

class Field : public HotfixScene {
  RT_OBJECT(Field)
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "Field"; }

 protected:
  void OnInit() override { MvcUtil::InitSceneMediator(New<SceneView>(), New<FieldMediator>()); }
  void OnAwake() override {
    Ferrowick::SGlobal::GetFinalObjectCleaner();
    AppCore::GetCaster()->Add("basket", {this, &Field::OpenBasket});
    AppCore::GetCaster()->Add("tip", {this, &Field::OpenTip});
  }

 private:
  // The 3 becomes data[0] of the view. This is the synchronous path, so loading is over when Show
  // returns.
  void OpenBasket() { AppCore::GetUI()->Show(_basket, {3}); }
  // Nobody waits for this task: OpenTip may return before the tip is loaded.
  void OpenTip() { AppCore::GetUI()->ShowAsync(_tip).Forget(); }

  // One profile serves all openings, because UIManager finds a window's record by the identity of
  // its profile. GrayShut gives a dark mask that closes the basket when tapped.
  const Ref<UIProfile> _basket =
      New<UIProfile>("windows/basket.template", UISchema::Normal, BasketView::StaticType(), UIMaskType::GrayShut);
  const Ref<UIProfile> _tip = New<UIProfile>("windows/tip.template", UISchema::Popup, TipView::StaticType());
};

// A scene without windows.
class Brook : public HotfixScene {
  RT_OBJECT(Brook)
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Normal; }
  bool GetUseUIManager() const override { return false; }
  std::string SceneName() const override { return "Brook"; }

 protected:
  void OnInit() override {}
  void OnAwake() override { rt::Log("the brook murmurs"); }
};

class AppBehaviour : public HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
  int visitors = 0;

 protected:
  Ref<ICoreFacade> CreateAppFacade() override { return nullptr; }
  // Only Field is entered here, and the second list stays as it came. Brook carries a
  // SceneEntrance mark at its registration instead.
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["field"] = &Field::StaticType(); }
  rt::Task<> OnPreStartup(std::string, rt::Box) override {
    Ferrowick::SGlobal::GetUndeadScene();  // is there from the beginning
    co_return;
  }
  // The parameters are taken by value because a coroutine may outlive its caller's arguments once
  // it is suspended.
  rt::Task<> OnStartup(std::string appId, rt::Box launchOptions) override {
    auto options = launchOptions.Get<Ref<Kestrum::Brio::KSJsonDictionary>>();
    if (options->contains("redirect")) _redirectOptions.emplace(appId, options->at("redirect")->AsString().value());
    ++visitors;
    rt::Log(appId + " opens with " + std::to_string(AppCore::GetDataSave()->GetValue<int>("visits")) + " visits and " +
            (AppCore::GetTempData()->Has("dew") ? "dew" : "no dew"));
    // Raised after the log line above, so that line tells the earlier visits: with 0 saved it says
    // 0, and 1 is stored.
    AppCore::GetDataSave()->SetValue("visits", AppCore::GetDataSave()->GetValue<int>("visits") + 1);
    co_await rt::Delay(0.1, rt::Clock::Scaled);
  }
  void OnCleanup() override {
    rt::Log("meadow closes with " + std::to_string(visitors) + " visitors");
    throw rt::Exception("the gate is stuck");
  }
};

RT_CLASS(Purse, RT_BASES(Hotfix::Core::BaseProxy));
RT_CLASS(Pick, RT_BASES(Hotfix::Core::BaseCommand));
RT_CLASS(Flower, RT_BASES(Hotfix::Core::BaseWidget));
RT_CLASS(BasketMediator, RT_BASES(Hotfix::Core::ViewMediator));
RT_CLASS(BasketView, RT_BASES(Hotfix::Core::WindowView));
RT_CLASS(TipView, RT_BASES(Hotfix::Core::WindowView));
RT_CLASS(FieldMediator, RT_BASES(Hotfix::Core::SceneMediator));
RT_CLASS(Field, RT_BASES(Hotfix::Core::HotfixScene));
RT_CLASS(Brook, RT_BASES(Hotfix::Core::HotfixScene), RT_MARK(Ferrowick::SceneEntrance, "brook"));
RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix_meadow
