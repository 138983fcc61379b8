/*
 * Drives the effect manager, holder, player and identity through simulated time and checks what is
 * left in the scene. Templates are written as text, read into the shelf and handed out by address.
 * A typical test puts a holder or player under root, acts on it, lets the loop pass, then reads
 * States(), the shelf's count of loads or the log. An asynchronous load takes half a second, so
 * acting before that means acting while it loads. Where holders or players are tried in a loop,
 * each case gets a new root, so that earlier effects are not counted.
 */
#include "engine/animation/Animator.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "scene-tools/effects/EffectExtras.h"
#include "scene-tools/effects/EffectHolder.h"
#include "scene-tools/effects/EffectManager.h"
#include "scene-tools/effects/EffectPlayer.h"
#include "scene-tools/effects/tests/Shelf.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/sys/Sys.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace App::Main {
namespace {

using Effects::EffectPlayer;
using effects_test::Shelf;
using rt::New;
using rt::Ref;
using rt::SceneObject;
using ZQV::Res;

// Only the overall level can be set and the others stay at None, so SetPerfLevel alone decides
// which variant a clip gets.
struct Device : rt::Object, ZQV::Sys::IPerf {
  RT_LOCAL_OBJECT(Device, ZQV::Sys::IPerf)
  using Level = ZQV::Sys::PerfLevel;
  Level GetComputing() override { return Level::None; }
  Level GetGraphics() override { return Level::None; }
  Level GetIO() override { return Level::None; }
  Level GetMemory() override { return Level::None; }
  Level GetOverall() override { return overall; }
  void Evaluate() override {}
  void SetPerfLevel(Level level) override { overall = level; }
  Level overall = Level::None;
};

class EffectsTest : public testing::Test {
 protected:
  void SetUp() override {
    Kestrum::Zaziv::DizerUzevudu::InitNativeHandler();
    Kestrum::Zaziv::Core3D::CoreObject::Initialize();
    ZQV::Impl::ModuleSteps::AddStarts();
    EffectManager::Init(shelf);
    EffectPlayer::SetDefault(shelf);
    AddEffect("fx/spark.template");
    // Drops what the set-up logged, because some tests compare the complete list of lines.
    log.Clear();
  }
  void TearDown() override {
    for (const Ref<SceneObject>& each : read) each->DestroyImmediate();
    ZQV::Impl::Cleaner::Execute();
  }

  Ref<SceneObject> ReadTemplate(const std::string& text) {
    // The shelf resolves asset references in the text. Each object is noted in `read`, from which
    // TearDown destroys it.
    return read.emplace_back(rt::SceneReader(rt::ContentText(text, "test.template"), shelf).ReadObjects().at(0));
  }
  // The key high stands twice, and the tests expect the first entry to win: height 1 and scale 2.
  // The identity field goes in as plain text, so each further one needs a line break and four
  // spaces. The particles do not start by themselves, so a P in States() means that something
  // played them.
  void AddEffect(const std::string& address, const std::string& identityField = "delayTime: 0") {
    shelf->templates[address] = ReadTemplate(fmt::format(R"(object Effect
  Transform
  App.Main.EffectIdentity
    address: "{}"
    transforms: [{{key: high localPosition: (0 1 0) localScale: (2 2 2)}} {{key: high}}]
    {}
  object Particles
    Transform
    ParticleSystem
      playOnStart: false
      speed: 0
      startColor: 1 0 0 1
      endColor: 1 0 0 1
)",
                                                         address, identityField));
  }
  // Returns the holder of a copy under root; the original stays outside it. Each field after the
  // first needs a line break and four spaces to stay in the component's block. Layer 7 shows
  // whether an effect took over its holder's layer.
  Ref<EffectHolder> AddHolder(const std::string& fields, const std::string& address = "fx/spark.template") {
    auto original = ReadTemplate("object Chimney\n  layer: 7\n  Transform\n  App.Main.EffectHolder\n    _address: \"" +
                                 address + "\"\n    positionKey: high\n    " + fields);
    return rt::Copy(original, root->GetTransform())->GetComponent<EffectHolder>();
  }
  // Its one group "Hit" has one clip, with these fields.
  Ref<EffectPlayer> AddPlayer(const std::string& fields, const std::string& node = "__root__") {
    // The fields come last, so a caller can close the clip in them and add groups, as long as the
    // text ends inside an open clip for the brackets that follow.
    const std::string clip = "{_id: a _address: \"fx/spark.template\" _nodePath: \"" + node + "\" " + fields + "}";
    // The asset must be on the shelf before the player's text is read, because the shelf answers
    // every asset reference with the one it holds at that moment.
    shelf->asset = rt::DataAsset::Load(
        rt::ContentText("App.Main.Effects.EffectAsset a\n  Groups: [{_name: Hit _clips: [" + clip + "]}]", "a.asset"),
        nullptr);
    auto original =
        ReadTemplate("object EffectPlayer\n  Transform\n  App.Main.Effects.EffectPlayer\n    _asset: @\"a\"");
    return rt::Copy(original, root->GetTransform())->GetComponent<EffectPlayer>();
  }
  // A letter for each effect: P plays, S is shown, H is hidden.
  std::string States() const {
    std::string states;
    for (const auto& system : root->GetComponentsInChildren<rt::ParticleSystem>(true))
      states += system->IsPlaying() ? 'P' : system->IsActiveAndEnabled() ? 'S' : 'H';
    return states;
  }
  Ref<EffectIdentity> First() const { return root->GetComponentInChildren<EffectIdentity>(true); }

  // Members are destroyed in reverse order, so the loop outlives everything declared after it.
  rt::TestLoop loop;
  test::TempAppFolders folders;
  rt::LogCapture log;
  Ref<Shelf> shelf = New<Shelf>();
  std::vector<Ref<SceneObject>> read;
  Ref<SceneObject> root = New<SceneObject>("house");
};

TEST_F(EffectsTest, HiddenWhileItLoadsItSpawnsNothingAndPlayedAgainItIsInThePicture) {
  rt::Screen::Get().width = rt::Screen::Get().height = 64;
  auto camera = New<SceneObject>()->AddComponent<rt::Camera>();
  camera->GetTransform()->SetPosition({0, 0, -5});
  camera->SetClearFlags(rt::CameraClear::SolidColor);
  camera->SetBackgroundColor(rt::Color::Black());
  auto middle = [&] {
    auto& device = rt::GraphicsDevice::Get();
    loop.Step(0.25);
    return device.ReadPixels(rt::TargetId::CameraTarget()).pixels[32 * 64 + 32];
  };
  auto player = AddPlayer("_useAsync: true");
  player->Play("Hit");
  // This is a quarter second into a load of half a second, so Hide comes before the effect exists.
  // The three steps after it pass the moment of arrival, and the picture has to stay black.
  loop.Step(0.25);
  player->Hide("Hit");
  for (int i = 0; i < 3; ++i) EXPECT_EQ(middle(), (rt::Color32{0, 0, 0, 255}));
  EXPECT_EQ(States(), "");

  player->Play("Hit");
  // The second play comes while the first still loads, and the two together may bring one effect,
  // not two.
  player->Play("Hit");
  for (int i = 0; i < 3; ++i) loop.Step(0.25);
  EXPECT_EQ(States(), "P");
  EXPECT_EQ(middle(), (rt::Color32{255, 0, 0, 255}));
  // The effect is named after the last part of its address without the extension, although its
  // template is called Effect.
  EXPECT_EQ(player->FindPlayings("Hit")->at(0)->GetName(), "spark");
  EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>());
}

TEST_F(EffectsTest, AClipsSettingsDecideWhatAPlayLeaves) {
  using Act = void (*)(EffectPlayer&);
  Act none = [](EffectPlayer&) {}, play = [](EffectPlayer&p) { p.Play("Hit"); };
  Act playAndHide = [](EffectPlayer& p) { p.Play("Hit"), p.Hide("Hit"); };
  Act playAndStop = [](EffectPlayer& p) { p.Play("Hit"), p.Stop("Hit"); };
  Act playAndDestroy = [](EffectPlayer& p) { p.Play("Hit"), p.Destroy("Hit"); };
  Act playAndDie = [](EffectPlayer& p) { p.Play("Hit"), p.DestroyImmediate(); };
  // A row holds the clip's fields, what is done to the player, the states and the number of loads
  // after two seconds, and a text that the log must contain.
  struct {
    const char* fields;
    Act act;
    const char* states;
    int loads;
    const char* logged = "";
  } cases[] = {
      {"_playOnStart: true", none, "S", 1},
      {"_usePreload: true", none, "", 1},
      {"_enabled: false", play, "", 0},
      {"_disableAfterInstantiate: true", play, "H", 1, "配置了加载后隐藏: True"},
      {"_delayTime: 1 _useAsync: true", playAndHide, "", 0},
      {"_useAsync: true", [](EffectPlayer& p) { p.Play("Hit"), p.Play("Hit"), p.Hide("Hit"); }, "", 2},
      {"_useAsync: true", [](EffectPlayer& p) { p.Play("Hit"), p.Hide("Hit"), p.Play("Hit"); }, "P", 2},
      {"_delayTime: 1", playAndHide, "", 0},
      {"_delayTime: 1", playAndDestroy, "", 0},
      {"", playAndStop, "S", 1},
      {"_disableAfterStop: true", playAndStop, "H", 1},
      {"_useAsync: true", playAndStop, "", 1},
      {"_delayTime: 1", [](EffectPlayer& p) { p.Play("Hit"), p.Stop("Hit"), p.Play("Hit"); }, "P", 2},
      {"", playAndDestroy, "", 1},
      {"", [](EffectPlayer& p) { p.Play("Hit"), p.Destroy("Hit"), p.Play("Hit"); }, "P", 2},
      {"_useAsync: true", playAndDestroy, "", 1, "在Hit下，不存在特效对象：spark"},
      {"_useAsync: true", playAndDie, "", 0, "特效加载失败：fx/spark.template"},
      {"_delayTime: 1", playAndDie, "", 0},
      {"", [](EffectPlayer& p) { p.Play("Miss"), p.Play(""); }, "", 0, "主键名不能为空"},
  };
  // The shelf counts an asynchronous load when it hands out the template. So a player destroyed
  // during such a load gives 0, while after Hide, Stop or Destroy the load still runs to its end
  // and counts, but its effect is not spawned.
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    root = New<SceneObject>();
    shelf->loads = 0;
    log.Clear();
    auto player = AddPlayer(c.fields);
    c.act(*player);
    // The slowest rows need 1.5 seconds: a delay of 1 and a load of 0.5.
    loop.Pass(2);
    EXPECT_EQ(States(), c.states);
    EXPECT_EQ(shelf->loads, c.loads);
    EXPECT_TRUE(!*c.logged || log.Contains(c.logged));
    EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 0u);
  }
}

TEST_F(EffectsTest, AClipGoesOnWhenAnotherOfItsIdIsEnded) {
  AddEffect("fx/other.template");
  const std::string other =
      "{_id: a _address: \"fx/other.template\" _nodePath: \"__root__\" _useAsync: true _disableAfterStop: true}";
  // The text closes the clip and group that AddPlayer began, adds the group Other, whose clip has
  // the same id a, and leaves a third group open for AddPlayer's own brackets.
  auto player = AddPlayer("_useAsync: true}]} {_name: Other _clips: [" + other + "]} {_name: None _clips: [{");
  player->Play("Hit"), player->Play("Other");
  player->Hide("Other");
  loop.Pass(1);
  EXPECT_EQ(States(), "P");
  // Other has just begun to load when Stop is called for Hit. If that stop reached it through the
  // shared id, its effect would be missing or hidden after the pass.
  player->Destroy("Hit"), player->Play("Other"), player->Stop("Hit");
  loop.Pass(1);
  EXPECT_EQ(States(), "P");
}

TEST_F(EffectsTest, APlayerMountsPlacesAndChoosesItsVariant) {
  AddEffect("fx/cheap.template");
  Kestrum::Zaziv::DidavUrezi::SetAppConfig(New<Kestrum::Zaziv::AppConfig>());
  ZQV::Sys::SetInstance(Ref<ZQV::Sys::IPerf>(New<Device>()));
  auto hand = New<SceneObject>("hand");
  hand->GetTransform()->SetParent(root->GetTransform());
  hand->SetLayer(9);
  auto player = AddPlayer("_enablePerf: true _addressPoor: \"fx/cheap.template\" _updateLayer: true", "hand");
  ZQV::Sys::GetPerf()->SetPerfLevel(ZQV::Sys::PerfLevel::Poor);
  player->Play("Hit", "high");
  // This clip loads synchronously, so its effect can be looked up without passing the loop.
  auto particles = hand->GetTransform()->Find("cheap/Particles");
  ASSERT_TRUE(particles);
  EXPECT_EQ(particles->GetSceneObject()->GetLayer(), 9);
  EXPECT_EQ(particles->GetPosition(), (rt::Vector3{0, 1, 0}));
  ZQV::Sys::GetPerf()->SetPerfLevel(ZQV::Sys::PerfLevel::Good);
  EXPECT_EQ(player->GetClip("a")->GetAddress(), "fx/spark.template");
  // After the change of level, the effect begun at Poor is no longer listed. A known group without
  // playings gives an empty list, an unknown one gives null.
  EXPECT_TRUE(player->FindPlayings("Hit")->empty());
  EXPECT_FALSE(player->FindPlayings("Miss"));

  player->GetTransform()->SetParent(nullptr);
  // With the player outside the hidden house, the full path still leads to hand, but the clip's
  // bare node name does not.
  root->SetActive(false);
  EXPECT_TRUE(player->FindTransform("house/hand") == hand->GetTransform());
  player->Play("Hit");
  EXPECT_TRUE(log.Contains("无法找到挂载节点：hand"));
}

TEST_F(EffectsTest, LoadsThatFailSayWhyAndSpawnNothing) {
  auto place = root->GetTransform();
  EXPECT_FALSE(EffectManager::Load(" ", place));
  EffectManager::LoadAsync("early", place, rt::CancelToken::Cancelled()).Forget();
  EXPECT_EQ(shelf->loads, 0);
  EXPECT_FALSE(EffectManager::PreloadIdentity("missing"));
  EffectManager::LoadAsync("fx/spark.template", place, {}).Forget();
  // The parent goes while the load is under way. The search below covers the whole scene and
  // hidden objects, so it would also find an effect that was spawned without a parent.
  root->DestroyImmediate();
  loop.Pass(1);
  EXPECT_FALSE(rt::SceneManager::FindComponent<EffectIdentity>(true));
  // This undoes Init, so it has to come after the other loads; the one below is refused as not
  // initialised.
  EffectManager::ClearEverything();
  EXPECT_FALSE(EffectManager::Load("late", nullptr));
  for (const char* line : {"无效的Addressable路径", "加载特效失败：early", "预加载特效资源失败：missing",
                           "加载特效失败：fx/spark.template", "未被初始化，加载失败：late"})
    EXPECT_TRUE(log.Contains(line)) << line;
}

TEST_F(EffectsTest, HoldersAreFoundByNameAndIdentitiesByAddress) {
  auto first = AddHolder("autoLoad: false"), second = AddHolder("autoLoad: false");
  first->Show();
  EXPECT_EQ(States(), "S");
  EXPECT_EQ(First()->GetTransform()->GetLocalScale(), (rt::Vector3{2, 2, 2}));
  // The second holder has no effect yet, so playing it also loads one.
  EffectManager::PlayHolders("Chimney", root);
  EXPECT_EQ(States(), "PP");
  first->Hide();
  EffectManager::PreloadHolders("", root);
  EffectManager::NewIdentityFromHolder("Chimney", second->GetSceneObject());
  // Case matters in names: chimney finds no holder, so the second one's effect is still P below.
  EffectManager::HideHolders("chimney", root);
  EffectManager::ShowIdentities("", root);
  EXPECT_EQ(States(), "HPS");
  EXPECT_EQ(EffectManager::GetIdentities("Chimney", nullptr).size(), 0u);
  EXPECT_EQ(EffectManager::GetIdentitiesInactive("Chimney", nullptr).size(), 1u);
  EffectManager::StopIdentities("", root);
  EffectManager::ShowIdentities("fx/spark.template", root);
  EXPECT_EQ(States(), "SSS");

  AddEffect("fx/other.template");
  second->SetAddress("fx/other.template");
  // The new address brings a fourth effect, while the three earlier ones are still in place at
  // this point.
  EffectManager::PlayIdentities("fx/other.template", root);
  EXPECT_EQ(States(), "SSSP");
  EffectManager::DestoryHolders("", first->GetSceneObject());
  loop.Step(0.1);
  // One step later the first holder's effect and the two earlier ones under the second are gone;
  // the one of the new address stays.
  EXPECT_EQ(States(), "P");
  EffectManager::DestoryHolders("", root);
  second->Show();
  loop.Step(0.1);
  EXPECT_EQ(States(), "S") << "the one that is on its way out is not shown again";

  // This template has neither an identity nor particles, so States() cannot see it and the
  // holder's children are counted instead.
  shelf->templates["bare"] = ReadTemplate("object Bare\n  Transform");
  auto third = AddHolder("autoLoad: false", "bare");
  third->Play();
  EXPECT_EQ(third->GetTransform()->GetChildCount(), 0) << "what nothing could reach again does not stay";
}

TEST_F(EffectsTest, AHolderLoadsByItselfAsItsSettingsSay) {
  AddEffect("late", "_activeDelayed: true\n    _timeForActive: 1");
  struct {
    const char *fields, *address, *seconds;  // the state after each of them
    float height;
  } cases[] = {
      {"autoLoad: true\n    delayTime: -1", "late", "SSS", 0},
      {"autoLoad: true\n    delayTime: -1\n    _isLoadAsync: true", "late", "SSS", 0},
      {"autoLoad: true", "late", "HSS", 1},
      {"autoLoad: true\n    delayTime: 1\n    _isSyncLayer: true", "fx/spark.template", "-SS", 1},
      {"_isProload: true", "late", "---", 0},
  };
  // Each letter is the state after one more second, a dash meaning no effect. With no delay set,
  // late arrives at 0.5 and becomes active 1 second later, at 1.5: HSS. A delay of -1 skips that
  // wait and leaves the height at 0. With a delay of 1, the spark arrives at 1.5: -SS. The
  // preloading row counts its load but spawns nothing.
  for (auto& c : cases) {
    root = New<SceneObject>();
    shelf->loads = 0;
    auto holder = AddHolder(c.fields, c.address);
    std::string seen;
    for (int i = 0; i < 3; ++i) loop.Pass(1), seen += States().empty() ? "-" : States();
    EXPECT_EQ(seen, c.seconds) << c.fields;
    EXPECT_EQ(shelf->loads, 1);
    if (!First()) continue;
    EXPECT_EQ(First()->GetTransform()->GetLocalPosition().y, c.height);
    EXPECT_EQ(First()->GetSceneObject()->GetLayer(), holder->GetIsSyncLayer() ? 7 : 0);
  }
  auto doomed = AddHolder("autoLoad: true\n    delayTime: 1");
  loop.Pass(0.5);
  doomed->DestroyImmediate();
  loop.Pass(2);
  // The 1 is the load of the last row above. The doomed holder was destroyed halfway through its
  // delay and must add none.
  EXPECT_EQ(shelf->loads, 1);
}

TEST_F(EffectsTest, WhatIsAskedOfAHolderWhileItLoadsIsDoneOnArrival) {
  using Act = void (*)(EffectHolder&);
  const std::pair<Act, const char*> cases[] = {
      {[](EffectHolder& holder) { holder.Hide(); }, "H"},
      {[](EffectHolder& holder) { holder.Hide(), holder.Play(), holder.Show(); }, "P"},
      {[](EffectHolder& holder) { holder.Play(), holder.Hide(), holder.Stop(); }, "H"},
      {[](EffectHolder& holder) { EffectManager::DestoryHolders("", holder.GetSceneObject()); }, ""}};
  // Both settings load for half a second, so the calls at 0.2 come before the arrival and the
  // check at 1.2 after it. Show does not turn an earlier Play into a mere show, and Stop does not
  // bring back what Hide has hidden.
  for (const char* fields : {"autoLoad: true", "autoLoad: true\n    delayTime: -1\n    _isLoadAsync: true"}) {
    for (const auto& [act, expected] : cases) {
      root = New<SceneObject>();
      auto holder = AddHolder(fields);
      loop.Pass(0.2);
      act(*holder);
      loop.Pass(1);
      EXPECT_EQ(States(), expected) << fields;
    }
  }
  // A game's own start may come before that of the holder.
  for (const char* delay : {"0", "-1", "-1\n    _isLoadAsync: true"}) {
    root = New<SceneObject>();
    auto holder = AddHolder(std::string("autoLoad: true\n    delayTime: ") + delay);
    // The loop has not passed since the holder was made, so the wish to hide is there before its
    // own load begins and must outlast it.
    EffectManager::PreloadHolders("", root);
    holder->Hide();
    loop.Pass(1);
    EXPECT_EQ(States(), "H") << delay;
  }
  AddEffect("late", "_activeDelayed: true\n    _timeForActive: 1");
  root = New<SceneObject>();
  auto holder = AddHolder("autoLoad: true", "late");
  // Late arrives at 0.5 and would become active at 1.5. Hidden at 0.7, it must not be shown by
  // that timer.
  loop.Pass(0.7);
  holder->Hide();
  loop.Pass(2);
  EXPECT_EQ(States(), "H") << "hidden between its arrival and its moment";
}

TEST_F(EffectsTest, AnAddressBeforeTheStartBringsOneEffectAndADestroyedHouseHoldsNone) {
  AddEffect("fx/other.template");
  for (const char* fields : {"autoLoad: true", "autoLoad: true\n    delayTime: -1"}) {
    root = New<SceneObject>();
    // The address changes before the loop first passes, so a spark must not appear beside the
    // other effect.
    AddHolder(fields)->SetAddress("fx/other.template");
    loop.Pass(2);
    EXPECT_EQ(States(), "S") << fields;
    // The copied house has a holder that loads by itself and already contains an effect. A single
    // S means that it does not end up with two.
    root = rt::Copy(root);
    loop.Pass(2);
    EXPECT_EQ(States(), "S") << "a copy, " << fields;
    EffectManager::HideHolders("", root);
    root = rt::Copy(root);
    loop.Pass(2);
    EXPECT_EQ(States(), "S") << "a copy of a hidden one, " << fields;
  }
  auto house = New<SceneObject>();
  // The reference outlives the house and then points to a destroyed transform. Ending the holders
  // of the dead house must not reach those under root, and both loads into it must give nothing.
  const Ref<rt::Transform> place = house->GetTransform();
  house->DestroyImmediate();
  EffectManager::DestoryHolders("", house);
  loop.Step(0.1);
  EXPECT_EQ(States(), "S");
  EXPECT_FALSE(EffectManager::Load("fx/spark.template", place));
  EXPECT_FALSE(EffectManager::LoadIdentity("fx/spark.template", place, false));
}

TEST_F(EffectsTest, AnotherAddressReplacesTheEffectThatIsStillOnItsWayToo) {
  AddEffect("fx/other.template");
  // The holder waits until 1 and loads until 1.5, so 0.5 and 1.2 fall into one phase each. Two
  // more seconds are enough for a complete new wait and load.
  for (const float seconds : {0.5f, 1.2f}) {  // while it waits, and while it loads
    root = New<SceneObject>();
    auto holder = AddHolder("autoLoad: true\n    delayTime: 1");
    loop.Pass(seconds);
    holder->SetAddress("fx/other.template");
    loop.Pass(2);
    EXPECT_EQ(States(), "S") << seconds;
    EXPECT_EQ(First()->address, "fx/other.template");
  }
}

TEST_F(EffectsTest, AnIdentityEndsItselfAfterEachActivation) {
  AddEffect("brief", "autoDisableActive: true\n    delayTimeActive: 2");
  auto holder = AddHolder("autoLoad: false", "brief");
  holder->Show();
  std::string heard;
  // Each listener writes down the state at its moment: S before the effect is hidden, H after it.
  First()->OnWillDisable.Add([&](Ref<SceneObject>) { heard += States(); });
  First()->OnDisableOver.Add([&](Ref<SceneObject>) { heard += States(); });
  loop.Pass(1.5);
  // Switching the component off and on at 1.5 starts its 2 seconds again, so nothing has ended at
  // 3.0 and the end comes at 3.5.
  First()->SetEnabled(false);
  First()->SetEnabled(true);
  loop.Pass(1.5);
  EXPECT_EQ(heard, "");
  loop.Pass(1);
  holder->Show();
  loop.Pass(2.5);
  EXPECT_EQ(heard, "SHSH");

  AddEffect("once", "autoDestroy: true\n    autoDisable: true\n    delayTime: 1");
  auto instance = EffectManager::Load("once", nullptr);
  loop.Pass(0.9);
  EXPECT_TRUE(instance);
  // The end is due at 1 second. The reference still holds at 0.9 and tests false at 1.2, once the
  // object is destroyed.
  loop.Pass(0.3);
  EXPECT_FALSE(instance);
}

TEST_F(EffectsTest, AStateReportsItsPlayEventsAndAMaterialTurnsTransparent) {
  auto clip = New<rt::AnimationClip>();
  clip->SetName("wave");
  clip->length = 2;
  clip->events = {{0, "Play"}, {0.5f, "Play"}};
  auto animator = AddHolder("autoLoad: false")->GetSceneObject()->AddComponent<rt::Animator>();
  animator->controller = New<rt::AnimatorController>();
  animator->controller->states = {{"Wave", clip}};
  animator->controller->listeners = {{"", New<EffectBehaviour>()}};
  // Five steps make 1.25 seconds, past both events but short of the clip's 2, so each is reported
  // once. The second event, at 0.5 of 2 seconds, is logged as 0.25, and under the clip's name
  // wave, not the state's name Wave.
  for (int i = 0; i < 5; ++i) loop.Step(0.25);
  EXPECT_EQ(log.Lines(rt::LogType::Log),
            (std::vector<std::string>{"OnStateEnter: wave 0", "OnStateUpdate: wave 0.25"}));

  // A material has to go to the transparent shader of its own family, so both families are tried.
  for (auto [lit, transparent] :
       {std::pair{"Lit/Simple", "Lit/Transparent"}, {"Corvane/Lit", "Corvane/Lit Transparent"}}) {
    auto material = New<rt::Material>(rt::Shader::Find(lit));
    MaterialExtension::SetStandardMaterialToTransparentMode(*material);
    EXPECT_EQ(material->GetShader(), rt::Shader::Find(transparent));
    EXPECT_EQ(material->GetInt("_DstBlend"), 10);
  }
}

}  // namespace
}  // namespace App::Main
