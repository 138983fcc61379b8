#include "app-3d/app-services/SceneLoadReporter.h"
#include "app-3d/hotfix-core/localization/LocalizationManager.h"
#include "app-3d/hotfix-core/table/Finder.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/render/RenderContext.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/ks-brio/GlobalObject.h"
#include "foundation/ks-brio/UnsafeGlobalTimer.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/ksjson/KSJsonParser.h"
#include "foundation/ksjson/KSJsonSerializer.h"
#include "foundation/plainkit/Logger.h"
#include "foundation/union/DizerUzevudu.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/EventCaster.h"
#include "rendering/corvane/image-processing/ImageProcessorGroup.h"
#include "saving/keelmoor/KmIdConverter.h"
#include "saving/stowbin-hybrid/scene-objects/DataLibrary.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "services/zqv/EaseEvaluatorManager.h"
#include "services/zqv/aud/Aud.h"
#include "services/zqv/cast/Cast.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/scene/Scene.h"
#include "services/zqv/temp-data/TempData.h"
#include "sub-apps/asset-toolkit/AssetKitTelemetry.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/time/Yielder.h"
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

// A game that hands something of its own to all who keep things, and takes nothing back.
namespace Hotfix_keeper {

using rt::New;

struct Player {
  RT_RECORD(Player)
  int stars = 0;
};
enum class Colour { Red, Green };
RT_ENUM(Colour, Red, Green)

class Room : public Ferrowick::SScene {
  RT_OBJECT(Room)
};
class Listener : public rt::Object {
  RT_OBJECT(Listener)
  void Hear() {}
};
class Ghost : public rt::Behaviour {
  RT_OBJECT(Ghost)
  void OnDestroyed() override { rt::Log("a ghost goes"); }
};

// The parts that games may bring.
class Ease : public rt::Object, public ZQV::IEaseEvaluator {
  RT_OBJECT(Ease)
  bool CanEvaluate(const rt::Box&) const override { return false; }
  float Evaluate(const rt::Box&, float, float, float) const override { return 0; }
};
class Converter : public rt::Object, public Kestrum::Brio::IKSJsonValueConverter {
  RT_OBJECT(Converter)
  bool Convertable(const rt::Type& type) override { return &type == &rt::TypeOf<float>(); }
  rt::Box Convert(const rt::Type&, const rt::Box&) override { return 1.0f; }
};
class Writer : public rt::Object, public Kestrum::Brio::IKSJsonSerializerHandler {
  RT_OBJECT(Writer)
  bool CanHandle(const rt::Box&) override { return false; }
  const rt::Type& GetSerializeType(const rt::Box&) override { return rt::TypeOf<int>(); }
};
class Texts : public rt::Object, public App::Main::ILocalizable {
  RT_OBJECT(Texts)
  const std::string& GetDebugName() const override { return name; }
  std::string GetText(const std::string&, const std::string&) override { return ""; }
  void Dispose() override {}
  std::string name;
};
class Sheets : public rt::Object, public Hotfix::Table::ISheetLoader {
  RT_OBJECT(Sheets)
  std::optional<rt::Bytes> LoadData(const std::string&) override { return {}; }
};
class Library : public rt::Object, public Stowbin::SceneObjectFormatting::IStowbinDataLibrary {
  RT_OBJECT(Library)
  Stowbin::SceneObjectFormatting::DataMap GetData(const std::string&) override { return {}; }
};
class Reporter : public rt::Object, public Kestrum::Nimbo::AssetToolkit::IAssetKitTelemetryReporter {
  RT_OBJECT(Reporter)
  void Report(const Data&) override {}
};
class Printer : public rt::Object, public ZQV::IScreenPrinter {
  RT_OBJECT(Printer)
  void PrintScreen(const ZQV::PrintScreenOptions&) override {}
  void Clear(std::optional<ZQV::PrintScreenType>) override {}
};
class Stage : public rt::Object, public Kestrum::Nimbo::SubAppSys::ISubAppStageHandler {
  RT_OBJECT(Stage)
  using SubApp = Kestrum::Nimbo::SubAppSys::SubApp;
  Kestrum::Nimbo::SubAppSys::SubAppStageValue GetStage() const override {
    return Kestrum::Nimbo::SubAppSys::SubAppStageValue::Destroyed;
  }
  bool IsAsync() const override { return false; }
  void Handle(const rt::Ref<SubApp>&) override {}
  rt::Task<> HandleAsync(rt::Ref<SubApp>, rt::CancelToken) override { co_return; }
};
class Writing : public rt::Object, public rt::LogHandler {
  RT_OBJECT(Writing)
  void LogFormat(rt::LogType type, rt::Object* context, std::string_view format,
                 std::span<const rt::Box> arguments) override {
    before->LogFormat(type, context, format, arguments);
  }
  void LogException(const std::exception_ptr& error, rt::Object* context) override {
    before->LogException(error, context);
  }
  const rt::Ref<rt::LogHandler> before = rt::GetLogHandler();
};
class ColourIds : public Keelmoor::IKmIdConverter<Colour> {
  RT_LOCAL_OBJECT(ColourIds)
  std::string ConvertTo(const Colour&) const override { return "c"; }
  Colour ConvertFrom(std::string_view) const override { return Colour::Red; }
};
class Processor : public rt::Object, public ZQV::Cast::IQueryProcessor {
  RT_OBJECT(Processor)
  bool IsAsync() const override { return true; }
  rt::Ref<ZQV::Cast::Answer> Process(const rt::Ref<Kestrum::Brio::KSJsonObject>&, const rt::CancelToken&) override {
    return New<ZQV::Cast::Answer>();  // which never comes
  }
};
class Effect : public Corvane::Rendering::ImageProcessor {
  RT_OBJECT(Effect)
  ::Ruvik::IImageProcessing& GetImplement() override { throw rt::NotSupportedException(); }
};
class Painter : public rt::Object, public Corvane::EventCaster::IReceiver {
  RT_OBJECT(Painter)
  std::vector<int> GetListenMessages() const override { return {Corvane::Core::Events::RENDER_PIPELINE_CHANGE()}; }
  void ExecuteMessage(int, Corvane::EventCaster::Data) override {}
};
class Curtain : public rt::Object, public ZQV::Scene::ISwitchSceneAnimation {
  RT_OBJECT(Curtain)
  rt::Task<> CurrentToLoadingPhase() override { co_return; }
  rt::Task<> LoadingPhaseComplete() override { co_return; }
  rt::Task<> LoadingToTargetPhase() override { co_return; }
  rt::Task<> TargetPhaseComplete() override { co_return; }
};
class Step : public rt::Object, public ZQV::Scene::ISwitchSceneMiddleware {
  RT_OBJECT(Step)
  ZQV::Scene::MiddlewareProcessPhase GetProcessPhase() const override {
    return ZQV::Scene::MiddlewareProcessPhase::BeforeLoadTarget;
  }
  bool IsAsyncProcess() const override { return false; }
  void Process(const rt::Ref<ZQV::Scene::ISwitchSession>&) override {}
  rt::Task<> ProcessAsync(rt::Ref<ZQV::Scene::ISwitchSession>, rt::CancelToken) override { co_return; }
};
class Songs : public rt::Object, public ZQV::Aud::IAudioLoader {
  RT_OBJECT(Songs)
  rt::Ref<rt::AudioClip> Load(const std::string&, const std::string&, bool) override { return nullptr; }
  rt::Task<rt::Ref<rt::AudioClip>> LoadAsync(std::string, std::string, bool, rt::CancelToken) override {
    co_return nullptr;
  }
  void HandleReleasePolicy(const std::string&, ZQV::Aud::ReleasePolicy) override {}
};
class Waits : public rt::Object, public Ferrowick::ICoroutineResultConverter {
  RT_OBJECT(Waits)
  rt::Ref<Ferrowick::IYielder> Convert(const rt::Box&) override { return nullptr; }
};
// Both refuse nothing.
class Gate : public rt::Object, public Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadableMiddleware {
  RT_OBJECT(Gate)
  bool IsAsyncOperation() const override { return false; }
  std::exception_ptr Downloadable(const Entry&) override { return nullptr; }
  rt::Task<std::exception_ptr> DownloadableAsync(Entry, rt::CancelToken) override { co_return nullptr; }
};
class Watch : public rt::Object, public Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadStageHandler {
  RT_OBJECT(Watch)
  Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadStage GetStage() const override { return {}; }
  std::exception_ptr OnStage(const rt::Ref<Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadEntry>&) override {
    return nullptr;
  }
};
class Cipher : public rt::Object, public ZQV::Save::IEncryptionProvider {
  RT_OBJECT(Cipher)
  void Encrypt(const rt::Ref<rt::Stream>& stream, const std::string& text) override {
    stream->Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    stream->Close();
  }
  std::string Decrypt(const rt::Ref<rt::Stream>& stream) override {
    const auto bytes = stream->ReadToEnd();
    stream->Close();
    return {bytes.begin(), bytes.end()};
  }
  bool IsEncrypted(const rt::Ref<rt::Stream>&) override { return true; }
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box) {
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId),
                                                "scenes/keeper", &Room::StaticType());
    const auto region = ZQV::Save::GetRegions()->Get(appId, "diary");
    rt::Log("the keeper has " + std::to_string(region->GetValue<Player>("player").stars) + " stars");
    region->SetValue("player", Player{3});
    region->SetValue("colour", Colour::Green);
    const auto tree = New<Kestrum::Brio::KSJsonDictionary>();
    tree->insert("player", New<Kestrum::Brio::KSJsonObject>(Player{3}));
    region->SetValue("tree", tree);
    ZQV::Save::GetProvider()->GetEncrpytedRegion(appId, "secret", New<Cipher>())->SetValue("player", Player{3});
    HandOver();
    co_return;
  }
  void Destory() {}

  static void HandOver() {
    using namespace Kestrum;
    using namespace ZQV;
    const auto mine = New<Listener>();
    const rt::Action<> hear(mine, &Listener::Hear);
    // In the engine.
    const auto kept = New<rt::SceneObject>("kept");
    kept->AddComponent<Ghost>();
    rt::SceneManager::KeepAcrossLoads(kept);
    rt::SceneManager::KeepAcrossLoads(New<rt::SceneObject>("kept without code"));
    rt::SceneManager::SceneUnloaded.Add([mine](const rt::Ref<rt::Scene>&) {});
    rt::RenderContext::DrawingPlane.Add([mine](const rt::Camera&, rt::CameraPlane, rt::CommandBuffer&) {});
    // On the app's own objects.
    for (const auto& object :
         {Zaziv::Core3D::CoreObject::GetGO(), Brio::GlobalObject::GetIns(), Zaziv::DizerUzevudu::ObjectHandler})
      object->AddComponent<Ghost>();
    // Lists.
    Zaziv::Core3D::CoreTimer::AddInterval(hear, 1);
    Brio::UnsafeGlobalTimer::AddInterval(mine, hear, 1, false);
    Brio::KSJsonParser::ValueConverters.push_back(New<Converter>());
    Brio::KSJsonSerializer::SerializeHandlers.push_back(New<Writer>());
    Brio::KSJsonSerializer::GetDefaultValue(Player::StaticType());
    EaseEvaluatorManager::Add(New<Ease>());
    Scene::AddDefaultMiddleware(New<Step>());
    Nimbo::SubAppSys::SubAppSystem::AddGlobalStageHandler(New<Stage>());
    Nimbo::SubAppSys::SubAppSystem::GetCurrentSubApp()->AddStageHandler(New<Stage>());
    const auto& downloads = Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadMan::GetCurrent();
    downloads->AddDownloadableMiddleware(New<Gate>());
    downloads->AddStageHandler(New<Watch>());
    Ferrowick::CoroutineResultConverter::converters.push_back(New<Waits>());
    App::Main::SceneLoadReporter::SetAdditionalInfoGetter(
        "mine", Zaziv::Core3D::SecureFunc<rt::Box()>::Create([mine] { return rt::Box(1); }));
    Keelmoor::KmIdConverter::RegisterConverter<Colour>(New<ColourIds>());
    Stowbin::SceneObjectFormatting::StowbinDataLibraryMan::RegisterLibrary("mine", New<Library>());
    Corvane::Rendering::ImageProcessorGroup::Register<Effect>();
    Corvane::Core::GetCaster().Register(New<Painter>());
    Quillfox::SignalBus::ProbeFast("t", mine, [](const Quillfox::SignalTopicInfo&, const rt::Box&) {});
    Cheat::AddCheat(Cheat::Entry::Button("mine", hear));
    // Single places.
    App::Main::LocalizationManager::Init(New<Texts>());
    App::Main::EscapeHandler::SetDefaultHandler(hear);
    Hotfix::Table::Finder::SetSheetLoader(New<Sheets>());
    Nimbo::AssetToolkit::AssetKitTelemetry::SetReporter(New<Reporter>());
    Nimbo::SubAppSys::SubAppSystem::OnLaunchFailed = hear;
    Log::SetScreenPrinter(New<Printer>());
    Scene::SetDefaultSwitchSceneAnimation(New<Curtain>());
    Aud::SetDefaultAudioLoader(New<Songs>());
    Aud::GetChannel("own", true, New<Songs>());
    Plainkit::LogFactory::defaultHandlerCreater = [mine](const std::string&) -> rt::Ref<Plainkit::ILogHandler> {
      return nullptr;
    };
    rt::SetLogHandler(New<Writing>());
    // Values.
    TempData::SetJson("player", Player{3});
    TempData::SetJson("colour", Colour::Green);
    Cast::GetDefault()->Add("k", hear);
    Cast::GetDefault()->AddQueryProcessor("question", New<Processor>());
  }
};

RT_CLASS(Player, RT_FIELD(stars));
RT_CLASS(Room, RT_BASES(Ferrowick::SScene));
RT_CLASS(Listener);
RT_CLASS(Ghost, RT_BASES(rt::Behaviour));
RT_CLASS(Ease, RT_BASES(ZQV::IEaseEvaluator));
RT_CLASS(Converter, RT_BASES(Kestrum::Brio::IKSJsonValueConverter));
RT_CLASS(Writer, RT_BASES(Kestrum::Brio::IKSJsonSerializerHandler));
RT_CLASS(Texts, RT_BASES(App::Main::ILocalizable));
RT_CLASS(Sheets, RT_BASES(Hotfix::Table::ISheetLoader));
RT_CLASS(Library, RT_BASES(Stowbin::SceneObjectFormatting::IStowbinDataLibrary));
RT_CLASS(Reporter, RT_BASES(Kestrum::Nimbo::AssetToolkit::IAssetKitTelemetryReporter));
RT_CLASS(Printer, RT_BASES(ZQV::IScreenPrinter));
RT_CLASS(Stage, RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppStageHandler));
RT_CLASS(Writing, RT_BASES(rt::LogHandler));
RT_CLASS(Processor, RT_BASES(ZQV::Cast::IQueryProcessor));
RT_CLASS(Effect, RT_BASES(Corvane::Rendering::ImageProcessor));
RT_CLASS(Painter, RT_BASES(Corvane::EventCaster::IReceiver));
RT_CLASS(Curtain, RT_BASES(ZQV::Scene::ISwitchSceneAnimation));
RT_CLASS(Step, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));
RT_CLASS(Songs, RT_BASES(ZQV::Aud::IAudioLoader));
RT_CLASS(Waits, RT_BASES(Ferrowick::ICoroutineResultConverter));
RT_CLASS(Gate, RT_BASES(Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadableMiddleware));
RT_CLASS(Watch, RT_BASES(Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadStageHandler));
RT_CLASS(Cipher, RT_BASES(ZQV::Save::IEncryptionProvider));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix_keeper
