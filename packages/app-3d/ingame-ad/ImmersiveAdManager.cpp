/*
 * Keeps a pool of in-game adverts loaded ahead, hands them to games through caster queries and
 * messages, and records what becomes of them. Init reads the host's configuration, then
 * StartNetwork prepares the network and registers the rest of the queries, messages and scene
 * middlewares. PreloadNextAd orders an advert, and OnLoaded or OnFailed takes the answer; a
 * success orders the next one. The functions share `state`, whose adPool is null before Init gets
 * that far and after ClearEverything, so late callbacks check it first.
 */
#include "app-3d/ingame-ad/ImmersiveAdManager.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/device/Application.h"
#include "engine/render/Camera.h"
#include "engine/scene/KeepForApp.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Json.h"
#include "engine/tween/Tweens.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/cast/Cast.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "services/zqv/scene/PlainMiddleware.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace Kestrum::Engine::IngameAd {

using Brio::KSJsonObject;
using Nimbo::SubAppSys::SubAppMan;
using Nimbo::SubAppSys::SubAppSystem;
using ::ZQV::Cast;
using ::ZQV::Cheat;
using ::ZQV::Log;
using ::ZQV::Sys;
using Manager = ImmersiveAdManager;
using Phase = ::ZQV::Scene::MiddlewareProcessPhase;

namespace {

using Advert = rt::Ref<rt::InGameAd>;
using Loader = rt::Ref<rt::InGameAdLoader>;

// What the manager remembers between calls. The first Init sets isTryInit whatever comes of it;
// isInitSdk follows only when both network steps have ended, and by then adPool and caster are set
// too.
struct State {
  bool isTryInit = false, isSupported = false, isInitSdk = false;
  bool isSwitchedOn = false;  // by the host's configuration, for all games
  // The switch in force now. SetIsCanShowAd may change it for a while; gameReset brings back
  // isSwitchedOn.
  bool isCanShowAd = false;
  bool isNeedTipAdImpression = false;  // an advert that counts as seen swells for a moment
  std::string unitId;
  rt::InGameAdKind adType = rt::InGameAdKind::Display3D;
  std::string mobileVersion;
  rt::Ref<ImmersiveAdPool> adPool;
  bool hasNoFill = false;  // so the last load has ended: scene switches start no other
  rt::Ref<Cast::ICaster> caster;
  rt::Ref<MainThreadDispatcher> dispatcher;
} state;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  state = {};
  // This lives outside `state`, so emptying that does not put it back.
  ImmersiveAdPool::POOL_SIZE = 3;
});
const rt::StateReset gameReset([] { state.isCanShowAd = state.isSwitchedOn; });

// Adds the common fields to those of the event and sends them together; an event field of the same
// name would be overwritten. Session, sub-app and version may each be missing: the scene is then
// an empty box, the other two the text "null".
void Record(rt::OrderedMap<std::string, rt::Box> record = {}) {
  const auto session = ::ZQV::Scene::GetCurrentSession();
  const auto subApp = SubAppSystem::IsCurrentValid() ? SubAppSystem::GetCurrentSubApp() : nullptr;
  const auto version = subApp ? subApp->GetVersionInfo() : nullptr;
  record["mobileVersion"] = state.mobileVersion;
  record["immersiveVersion"] = "9.0.0";
  record["unitId"] = state.unitId;
  record["adType"] = std::string(rt::EnumName(state.adType));
  record["scene"] = session ? rt::Box(session->GetTargetScene()) : rt::Box();
  record["subAppId"] = subApp ? subApp->GetAppId() : "null";
  record["subAppVer"] = version ? version->GetVersion() : "null";
  record["ver"] = rt::Application::Get().version;
  record["lang"] = Sys::GetInfo()->GetLanguage();
  record["region"] = Sys::GetInfo()->GetRegion();
  record["supported"] = state.isSupported ? "true" : "false";
  record["perf"] = int32_t(Sys::GetPerf()->GetOverall());
  Nimbo::Product::Analytics::GetQastel()->Record(Manager::NIMBO_IN_GAME_AD_INFO, record);
}

// Takes an advert either directly in the box or wrapped in a KSJsonObject, the form in which
// Processor answers. The result may be null, so callers check it.
Advert ToAdvert(const rt::Box& value) {
  const auto json = rt::Cast<KSJsonObject>(value.GetObject());
  return rt::Cast<rt::InGameAd>((json ? json->GetRaw() : value).GetObject());
}

// Answers a query with what a static function returns, called anew for each query. The request
// itself is ignored.
template <auto answer>
class Processor : public rt::Object, public Cast::IQueryProcessor {
  RT_LOCAL_OBJECT(Processor, Cast::IQueryProcessor)
  bool IsAsync() const override { return false; }
  rt::Ref<Cast::Answer> Process(const rt::Ref<KSJsonObject>&, const rt::CancelToken&) override {
    // Success is true even when the function returned null, as GetImmersiveAd does with no advert
    // loaded, so the asker has to check the result as well.
    return rt::New<Cast::Answer>(rt::New<Cast::AnswerResult>(true, rt::New<KSJsonObject>(answer())));
  }
};
using ImmersiveAdCanShowProcessor = Processor<&Manager::IsCanShowAd>;
using ImmersiveAdGetProcessor = Processor<&Manager::GetImmersiveAd>;

// Runs when a scene switch is complete, after UnloadImmersiveAd has released the old scene's
// adverts, so that the order is for the new scene.
class PreloadImmersiveAd : public ::ZQV::PlainMiddleware<Phase::Complete> {
  RT_LOCAL_OBJECT(PreloadImmersiveAd, ::ZQV::Scene::ISwitchSceneMiddleware)
  void Process(const Session&) override { Manager::ChangeScenePreload(); }
};
class UnloadImmersiveAd : public ::ZQV::PlainMiddleware<Phase::BeforeUnloadPrevious> {
  RT_LOCAL_OBJECT(UnloadImmersiveAd, ::ZQV::Scene::ISwitchSceneMiddleware)
  void Process(const Session&) override { Manager::ChangeSceneUnload(); }
};

// What the host app's configuration leaves out stays as it is here, and the switch on.
void ReadRemoteConfig() {
  rt::Ref<KSJsonObject> answer;
  const bool isAnswered =
      ::ZQV::Request::Route("kestrum://business/getConfig", answer, {{"key", Manager::IMMERSIVE_AD_CONFIG}});
  rt::Ref<Brio::KSJsonDictionary> config;
  if (!isAnswered || !answer) {
    Log::Warning("ImmersiveAdManager:没有找到配置文件，使用本地配置");
  } else {
    // The answer is either a string that holds JSON or the JSON object itself; in the second case
    // `text` is null.
    const std::string* text = answer->GetRaw().TryGet<std::string>();
    Log::Info("ImmersiveAdManager:后台配置数据为----" + (text ? *text : answer->ToString()));
    if (text && text->empty()) {
      Log::Info("ImmersiveAdManager:后台配置为空？？，使用本地配置");
    } else {
      const auto json = text ? Brio::KSJson::DeserializeSafeMode(*text) : answer;
      config = json ? json->AsDictionary() : nullptr;
      if (!config) Log::Warning("ImmersiveAdManager:二级页面广告配置解析失败");
    }
  }
  // A key whose value is a null reference counts as missing, so the local setting stays.
  auto has = [&](const char* key) { return config && config->contains(key) && config->at(key); };
  // The right side is reached only if the key is there, so a null config is not followed. A
  // "switch" of false gives false.
  state.isSwitchedOn = !has("switch") || config->at("switch")->To<bool>();
  Manager::SetIsCanShowAd(state.isSwitchedOn);
  if (has("admob_id")) state.unitId = config->at("admob_id")->AsString().value_or(state.unitId);
  if (config) {
    Log::Info(rt::Format("ImmersiveAdManager:后台配置数据为----IsCanShowAd:{0}--_unitId:{1}", state.isCanShowAd,
                         state.unitId));
  }
}

// Reads the test devices from the sub-app's immersiveAd.json. No path for it means an empty list.
std::vector<std::string> ReadTestDevices() {
  const auto data = SubAppMan::GetData(Zaziv::Core3D::AppCfg3D::Default->GetAppId(), true);
  const std::string path = data->GetBetterPerfFilePathSync("immersiveAd.json").value_or("");
  if (path.empty()) {
    Log::Warning("ImmersiveAdManager:获取沉浸式广告项目配置信息失败，路径为：" + path);
    return {};
  }
  const std::string text = ::ZQV::FiDi::ReadAllText(path);
  Log::Info("ImmersiveAdManager:获取沉浸式广告项目配置：" + text);
  return rt::FromJson<ImmersiveAdConfig>(text).testDevices;
}

// Either wait may outlast ClearEverything, and even reach into a new Init. The pool from the start
// is therefore compared with the current one: null or another pool means that this start is out of
// date and must not touch `state`.
rt::Task<> StartNetwork(rt::Ref<rt::AdNetwork> network, rt::Ref<ImmersiveAdPool> pool) {
  co_await network->Initialize();
  if (state.adPool != pool) co_return;  // the app has ended meanwhile
  Log::Info("ImmersiveAdManager:The advert network is initialised.");
  co_await network->InitializeInGameAds();
  if (state.adPool != pool) co_return;
  // Must be set before the PreloadNextAd below, which returns at once without it.
  state.isInitSdk = true;
  Log::Info("ImmersiveAdManager:In-game adverts are initialised.");
  ::ZQV::Scene::AddDefaultMiddlewares({rt::New<PreloadImmersiveAd>(), rt::New<UnloadImmersiveAd>()});
  // Fetching, showing and destroying are offered only now that they can work. Whether adverts can
  // show is answered from Init on.
  state.caster->AddQueryProcessor(Manager::IMMERSIVE_AD_GET, rt::New<ImmersiveAdGetProcessor>());
  state.caster->Add(Manager::IMMERSIVE_AD_SHOW, &Manager::ShowAd);
  state.caster->Add(Manager::IMMERSIVE_AD_DESTROY, &Manager::DestroyAd);
  Manager::PreloadNextAd();
  Cheat::GetGroup(Cheat::GROUP_NIMBO)
      ->AddCheats({Cheat::Entry::Button("沉浸式广告池信息", [] { state.adPool->LogAdPoolStatus(); }),
                   Cheat::Entry::Button("沉浸式广告加载测试", &Manager::TestLoadAdvertising),
                   Cheat::Entry::BoolField("开关有效性测试", state.isNeedTipAdImpression,
                                           [](bool on) { state.isNeedTipAdImpression = on; })});
}

// The event does not say which order it answers, so the advert goes to the entry that is loading
// now. With no such entry nothing would own the advert, and its object is destroyed.
void OnLoaded(const Advert& advert) {
  const auto entry = state.adPool ? state.adPool->GetLoadingAd() : nullptr;
  if (state.adPool) Log::Info("ImmersiveAdManager:Immersive in-game display ad loaded.");
  state.hasNoFill = false;
  // A scene switch, or the app's end, has dropped the order.
  if (!entry) return rt::Destroy(advert->GetSceneObject());
  entry->isLoading = false;
  Record({{"loadAd", "suceess"}});
  entry->inGameAd = advert;
  // It may be the late answer to an order that a scene switch has dropped.
  entry->loader = advert->GetLoader();
  rt::KeepForApp(advert->GetSceneObject());
  // Each success orders the next advert, so a chain once started runs until the pool gives no
  // entry, a load fails or the switch goes off.
  Manager::PreloadNextAd();
}

// Gives the entry back and orders nothing new, so that failures do not run in a loop. A later
// scene switch or GetImmersiveAd makes the next try.
void OnFailed(const rt::AdError& error) {
  if (!state.adPool) return;
  Log::Info(rt::Format("ImmersiveAdManager:Immersive in-game display ad failed to load: {0}---{1}", error.message,
                       error.code));
  // Another kind of error clears the flag, so the next scene switch tries again.
  state.hasNoFill = error.code == rt::AdError::kNoFill;
  const auto entry = state.adPool->GetLoadingAd();
  if (!entry) return;
  entry->isLoading = false;
  Record({{"loadAd", "failed"}, {"failedReason", error.message}, {"failedCode", error.code}});
  state.adPool->Release(entry);
}

// The second tween waits out the first: a scale of 1 grows to 1.2 by time 2 and is back at 1 by
// 2.5. The old scale is read before either starts, and the links tie both to the advert's object.
void Swell(const Advert& advert) {
  if (!advert) return;
  const auto transform = advert->GetTransform();
  const rt::Vector3 scale = transform->GetLocalScale();
  rt::Tweens::Scale(transform, scale * 1.2f, 2)->SetEase(rt::Ease::InOutBounce)->SetLink(advert->GetSceneObject());
  rt::Tweens::Scale(transform, scale, 0.5f)->SetDelay(2)->SetLink(advert->GetSceneObject());
}

void OnImpression(const Loader& sender) {
  if (!state.adPool) return;
  Log::Info(rt::Format("ImmersiveAdManager:沉浸式广告有效展示---sender:{0},args{1}", sender, ""));
  Record({{"adImpression", "suceess"}});
  // The pool is searched only while the cheat is on. The swell goes through the dispatcher and so
  // starts on the main thread, a frame later.
  if (const auto entry = state.isNeedTipAdImpression ? state.adPool->GetImmersiveAdData(sender) : nullptr)
    MainThreadDispatcher::GetInstance()->ExecuteOnMainThread([advert = entry->inGameAd] { Swell(advert); });
}

void OnClicked(const Loader& sender) {
  if (!state.adPool) return;
  Log::Info(rt::Format("ImmersiveAdManager:沉浸式广告被点击---sender:{0},args{1}", sender, ""));
  Record({{"clickAd", "suceess"}});
}

// The parameters are held by value so that they outlast the caller during the wait. The dispatcher
// is tested only afterwards, since ClearEverything may have destroyed its object meanwhile.
rt::Task<> RunNextFrame(rt::Ref<MainThreadDispatcher> dispatcher, rt::Action<> action) {
  co_await rt::NextFrame();
  if (dispatcher) action();
}

}  // namespace

// Only the first call counts, even if it ends early, until ClearEverything resets the mark. The
// can-show query is registered before the checks, so a game on another platform or channel still
// gets an answer: false, the starting value. On a device without support isCanShowAd may be true,
// but isInitSdk stays false and GetImmersiveAd returns null.
void Manager::Init(const std::string& unitID, rt::InGameAdKind immersiveInGameAdType, int32_t poolSize) {
  if (std::exchange(state.isTryInit, true)) return;
  state.caster = Cast::Get("Daemon");
  state.caster->AddQueryProcessor(IMMERSIVE_AD_CAN_SHOW, rt::New<ImmersiveAdCanShowProcessor>());
  const auto info = Sys::GetInfo();
  if (!info->IsAndroidPlatform() || !info->GetChannelInfo()->IsForeignChannel() || info->GetChannel() != "A005")
    return Log::Warning("ImmersiveAdManager:非谷歌渠道，暂不支持");

  const rt::Ref<rt::AdNetwork> network = rt::AdNetwork::Get();
  state.mobileVersion = network ? network->GetVersion() : "";
  state.unitId = unitID;
  state.adType = immersiveInGameAdType;
  state.adPool = rt::New<ImmersiveAdPool>();
  state.adPool->Init(poolSize);
  // Comes after unitId is set, because the configuration may replace it, and before the
  // IsCanShowAd check, whose value it decides.
  ReadRemoteConfig();
  // No network counts as no support; the device is still recorded, with an empty mobileVersion.
  state.isSupported = network && network->SupportsInGameAds();
  if (!state.isSupported) {
    Log::Info("ImmersiveAdManager:设备不支持沉浸式广告");
    return Record();
  }
  if (!IsCanShowAd()) return;
  // Naming test devices must not take the mark for children away.
  network->configuration.isChildDirected = true;
  if (info->IsDebugBuild() || info->IsReleaseDebug())
    rt::Guarded([&] { network->configuration.testDevices = ReadTestDevices(); });
  StartNetwork(network, state.adPool).Forget();
}

// Empties `state` first and cleans up from the copy, so a callback that arrives during the cleanup
// finds no pool and leaves. It also clears isTryInit, after which Init can run again.
void Manager::ClearEverything() {
  const State last = std::exchange(state, {});
  if (last.adPool) last.adPool->Clear();
  if (last.dispatcher) last.dispatcher->GetSceneObject()->DestroyImmediate();
}

bool Manager::IsCanShowAd() {
  Log::Info(rt::Format("ImmersiveAdManager:是否支持沉浸式广告：{0}", state.isCanShowAd));
  return state.isCanShowAd;
}

void Manager::SetIsCanShowAd(bool value) {
  Log::Info(rt::Format("ImmersiveAdManager:设置是否支持沉浸式广告：{0}", value));
  state.isCanShowAd = value;
}

// Asking does not mark the advert as shown; ShowAd does that. If no load is under way one is
// started, even when the result is null, so asking again later may succeed.
Advert Manager::GetImmersiveAd() {
  if (!IsCanShowAd() || !state.isInitSdk) return nullptr;
  const auto entry = state.adPool->GetLoadedAd();
  const Advert advert = entry ? entry->inGameAd : nullptr;
  Log::Info(rt::Format("ImmersiveAdManager:获取已加载但未播放的广告:{0}", advert));
  if (!state.adPool->HasPreloadingAd()) {
    Log::Info("ImmersiveAdManager:无正在加载的广告，开始预加载新广告");
    // The advert just handed out still belongs to the pool and may fill it, so this order sets the
    // limit aside.
    PreloadNextAd(true);
  }
  return advert;
}

// Orders one advert. Nothing happens while the switch is off, before the network is ready, or when
// the pool gives no entry.
void Manager::PreloadNextAd(bool ignoreFull) {
  if (!IsCanShowAd() || !state.isInitSdk) return;
  const auto entry = state.adPool->Get(state.unitId, state.adType, ignoreFull);
  if (!entry) return;
  // Set before Load, because OnLoaded and OnFailed find their entry by this mark.
  entry->isLoading = true;
  Log::Warning(rt::Format("ImmersiveAdManager:  ---unitid:{0}--adType:{1}", state.unitId, state.adType));
  entry->loader = rt::New<rt::InGameAdLoader>(rt::AdRequest{state.unitId, state.adType, {{1, 1}, {6, 5}}});
  // The handlers are in place before Load, so that no answer is missed.
  entry->loader->Loaded.Add(&OnLoaded);
  entry->loader->Impression.Add(&OnImpression);
  entry->loader->Failed.Add(&OnFailed);
  entry->loader->Clicked.Add(&OnClicked);
  entry->loader->Load();
}

// Shows an advert that the pool finds by instance. Without a match the request is recorded with
// "showAd" as "false" and goes no further.
void Manager::ShowAd(const rt::Box& value) {
  if (!IsCanShowAd() || !state.adPool) return;
  rt::Ref<ImmersiveAdData> entry;
  if (const Advert advert = ToAdvert(value)) {
    Log::Info(rt::Format("ImmersiveAdManager:查找广告实例匹配且未播放的广告数据:{0}", advert));
    entry = state.adPool->GetAdByInstance(advert);
  }
  Record({{"showAd", entry ? "true" : "false"}});
  if (!entry) return;
  Log::Info(rt::Format("ImmersiveAdManager:广告展示数据:{0}", entry));
  entry->MarkAsShown();
  entry->inGameAd->Show();
}

// Finds the entry by the advert's loader, which is why OnLoaded stores the loader that delivered
// it. The switch is not asked, so adverts can be given back after it goes off.
void Manager::DestroyAd(const rt::Box& value) {
  const Advert advert = ToAdvert(value);
  if (!advert || !state.adPool) return;
  if (const auto entry = state.adPool->GetImmersiveAdData(advert->GetLoader())) state.adPool->Release(entry);
}

// Also drops an order still under way; OnLoaded deals with its late answer.
void Manager::ChangeSceneUnload() {
  if (IsCanShowAd() && state.isInitSdk) state.adPool->ReleaseAll();
}

// After a no-fill this waits until a load succeeds or fails in another way. GetImmersiveAd does
// not look at the flag and may still order.
void Manager::ChangeScenePreload() {
  if (!state.hasNoFill) PreloadNextAd();
}

// Takes the same way as a game, through the caster: asks whether adverts can show, fetches one,
// places it and sends the show message. With none loaded it ends quietly, though the query may
// have started a load for the next press.
void Manager::TestLoadAdvertising() {
  if (!state.caster) return;
  const auto canShow = state.caster->Query(IMMERSIVE_AD_CAN_SHOW);
  if (!canShow->GetSuccess() || !canShow->GetResult()->AsBool()) return;
  const auto answer = state.caster->Query(IMMERSIVE_AD_GET);
  const Advert advert = answer->GetSuccess() ? ToAdvert(answer->GetResult()) : nullptr;
  if (!advert) return;
  Log::Info(advert);
  const auto transform = advert->GetTransform();
  transform->SetParent(rt::New<rt::SceneObject>("测试广告")->GetTransform());
  // Local values are relative to the parent, so they are reset after SetParent.
  transform->SetLocalPosition({});
  transform->SetLocalRotation(rt::Quaternion::Identity());
  transform->SetLocalScale(rt::Vector3::One());
  state.caster->Send(IMMERSIVE_AD_SHOW, advert);
  advert->SetCamera(rt::Camera::GetMain());
}

// Made at first use and kept in `state`, so ClearEverything can destroy it and a later call makes
// a new one.
rt::Ref<MainThreadDispatcher> MainThreadDispatcher::GetInstance() {
  if (!state.dispatcher) {
    auto object = rt::New<rt::SceneObject>("IngameAdMainThreadDispatcher");
    rt::KeepForApp(object);
    state.dispatcher = object->AddComponent<MainThreadDispatcher>();
  }
  return state.dispatcher;
}

// Takes two steps: over to the main thread, then on to the next frame. The lambda holds a
// reference to the dispatcher, not a bare `this`, while it waits.
void MainThreadDispatcher::ExecuteOnMainThread(rt::Action<> action) {
  rt::PostToMainThread([self = rt::Ref(this), action] { RunNextFrame(self, action).Forget(); });
}

// ReadTestDevices fills this field from JSON, so its name has to match the key in the file.
RT_CLASS(ImmersiveAdConfig, RT_FIELD(testDevices));
RT_CLASS(MainThreadDispatcher, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Engine::IngameAd
