#include "engine/assets/Assets.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/files/File.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Image.h"
#include "engine/graphics/TextureTools.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/tasks/Waits.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/tests/Named.h"
#include "games-2d/lua/LuaConfig.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/lua/LuaScriptLoaderUtility.h"
#include "games-2d/lua/LuaScriptManager.h"
#include "games-2d/lua/LuaTools.h"
#include "games-2d/lua/loaders/LuaLoaders.h"
#include "games-2d/lua/views/LuaBehaviour.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AssertLoader.h"
#include "services-2d/assets/CatalogKit.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/util/IYieldableAndAwaitable.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Framework::Luas {
namespace {

using Modules::Addressable::AysncLoaderManger;
using Modules::EventListener::CustomEventListener;
using Views::LuaBehaviour;
using namespace Views::Variables;

class LuaGame : public testing::Test {
 protected:
  LuaGame() {
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    App::Global::isBundle = true;
    App::RunningModule::CurrentModuleKey = "farm's";
    Put("GameEngine.Framework.LuaScripts.Init",
        "seen = {} function note(...) seen[#seen + 1] = table.concat({...}, ' ') end note('framework') "
        "function Update(delta, unscaled) frames = (frames or 0) + 1 if frames == 2 then error('slipped') end end");
    Put("GameEngine.Modules.Public.Init", "note('modules')");
    Put("GameEngine.Framework.LuaScripts.GameBase", R"(
      GameBase = {}
      function GameBase.Start(key) note('start', key) end
      function GameBase.Dispose() note('dispose') last = table.concat(seen, ',') end
      function GameBase.OnSceneLoaded(scene, mode) note('loaded', scene.name, mode) end
      function GameBase.OnApplicationPause(paused) note('paused', tostring(paused)) end)");
  }
  ~LuaGame() override {
    rt::SceneManager::Reset();
    rt::Assets::TearDown();
  }
  // As a bundle's script that was loaded ahead.
  static void Put(std::string name, const std::string& text) {
    std::replace(name.begin(), name.end(), '.', '/');
    AysncLoaderManger::GetInstance()->AddLuaCache("Assets/" + name + ".lua.bytes",
                                                  rt::New<rt::TextAsset>(rt::Bytes(text.begin(), text.end())));
  }
  static std::string Run(const std::string& text) {
    const auto results = LuaManager::GetInstance()->GetLuaEnvInstance()->DoString(text, "test");
    return results.empty() ? "" : results[0].ToString();
  }
  static std::string Seen() { return Run("local all = table.concat(seen, ',') seen = {} return all"); }

  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::LogCapture log;
};

TEST_F(LuaGame, BootsInOrderAndHearsOfItsSurroundings) {
  auto lua = LuaManager::GetInstance();
  EXPECT_EQ(Seen(), "framework,modules,start farm's");
  EXPECT_TRUE(LuaManager::GetIsInit() && lua->GetHasGameStart());

  rt::SceneManager::CreateScene("yard");
  rt::SceneManager::LoadScene("__Empty__");
  rt::Application::SetPaused(true);
  rt::Application::SetPaused(false);
  loop.Step();
  EXPECT_EQ(Seen(), "loaded __Empty__ 0,paused true,paused false");
  loop.Step();
  loop.Step();
  EXPECT_EQ(Run("return frames"), "3") << "an error stops no later frame";
  EXPECT_TRUE(log.Contains("slipped"));

  lua->OnInit();
  EXPECT_EQ(Seen(), "") << "the scripts are loaded, and the game runs";
  const rt::Ref<rt::LuaEnvironment> first = lua->GetLuaEnvInstance();
  const auto globals = first->GetGlobals();
  const auto host = rt::New<rt::ScriptedHost>();
  rt::HostApp::Set(host);
  const auto held = globals->Get<rt::Action<>>("note");
  Run("Kestrum.Framework.Luas.CoroutineRunner.Instance:YieldAndCallback(rt.WaitForSeconds(60), function() end)");
  auto both = lua->DisposeAsync();
  loop.Run(lua->DisposeAsync());
  loop.Run(both);
  rt::HostApp::Set(nullptr);
  EXPECT_TRUE(first->IsDisposed());
  const auto events = host->GetCalls("analysis/zephraRecordEvent");
  ASSERT_EQ(events.size(), 1);
  EXPECT_TRUE(events[0].starts_with(R"({"var1":"LUA_FUNCTIONS_HELD","var2":")") &&
              events[0].find("Init") != events[0].npos);
  EXPECT_EQ(events[0].find("test:"), events[0].npos) << "nobody waits any more";
  EXPECT_FALSE(lua->GetLuaEnvInstance());

  lua->Restart(nullptr);
  EXPECT_EQ(Seen(), "framework,modules,start farm's");
  EXPECT_TRUE(globals->Get("seen").IsEmpty());
}

TEST_F(LuaGame, AFailingScriptIsLoggedWithItsPlaceAndTheBootGoesOn) {
  Put("GameEngine.Modules.Public.Broken", "local function deep() missing.call() end\ndeep()");
  auto lua = LuaManager::GetInstance();
  lua->LoadScript("GameEngine.Modules.Public.Broken", "Broken");
  EXPECT_TRUE(log.Contains("GameEngine/Modules/Public/Broken.lua.bytes:1:"));
  EXPECT_TRUE(log.Contains("stack traceback"));
  lua->LoadScript("'); os.exit(", "x");
  EXPECT_EQ(Run("return 1"), "1");
  Put("MainGame.Home.LuaScripts.ModuleInit", "note('home')");
  Seen();
  lua->LoadModule("Home");
  lua->LoadModule("Home");
  EXPECT_EQ(Seen(), "home,home");
}

TEST_F(LuaGame, AFoldedScreenIsToldToTheGame) {
  LuaManager::GetInstance();
  ::Kestrum::App::Info::SetScreenSize({1280, 720});
  std::string sizes;
  CustomEventListener::AddEventListener(
      "FOLD_SCREEN_CHANGE_COMPLETE", [&](const std::optional<std::string>& data) { sizes += *data; }, false);
  rt::Screen::Get().width = 900;
  rt::Screen::Get().height = 700;
  rt::Application::SetPaused(true);
  rt::Application::SetPaused(false);
  loop.Step();
  loop.Step();
  EXPECT_EQ(sizes, R"({"x":900,"y":700})");
  CustomEventListener::DispatchEvent("CommonCallback", "ScreenUpdate",
                                     R"({"params":"{\"screenWidth\":1000,\"screenHeight\":800}"})");
  loop.Step();
  loop.Step();
  EXPECT_EQ(sizes, R"({"x":900,"y":700}{"x":1000,"y":800})");
  CustomEventListener::DispatchEvent("CommonCallback", "NetState", R"({"params":"wifi"})");
  EXPECT_EQ(::Kestrum::App::Info::NetState, "wifi");
}

TEST_F(LuaGame, AComponentLivesInItsClass) {
  Put("MainGame.Card", R"(
    local Card = {}
    function Card.newWith(class, card) card.size = card.size * 2 return setmetatable(card, {__index = class}) end
    for _, name in ipairs({'awake', 'onEnable', 'start', 'onDisable', 'onDestroy'}) do
      Card[name] = function(card) note(card.name, name, card.size, card.sceneObject.name) end
    end
    return Card)");
  LuaManager::GetInstance();
  Seen();
  auto object = rt::New<rt::SceneObject>("ace");
  object->SetActive(false);
  auto card = object->AddComponent<LuaBehaviour>();
  card->script = rt::New<Views::ScriptReference>();
  card->script->SetFilename("MainGame.Card");
  card->variables = rt::New<VariableArray>();
  auto size = rt::New<Variable>();
  size->name = " size ";
  size->variableType = VariableType::Integer;
  size->SetValue(4);
  card->variables->variables = {size};
  object->SetActive(true);
  loop.Step();
  EXPECT_EQ(Seen(), "Card awake 8 ace,Card onEnable 8 ace,Card start 8 ace");
  object->SetActive(false);
  object->SetActive(true);
  card->ReSetLua("");
  loop.Step();
  EXPECT_EQ(Seen(),
            "Card onDisable 8 ace,Card onEnable 8 ace,Card onDisable 8 ace,Card onDestroy 8 ace,Card awake 8 ace,"
            "Card onEnable 8 ace,Card start 8 ace");
  EXPECT_EQ(
      Run("return rt.SceneObject.Find('ace'):GetComponent(Kestrum.Framework.Luas.Views.LuaBehaviour):GetFileName()"),
      "MainGame.Card");

  // A class that hides its object as it awakes starts when it is shown; its errors stop no later step.
  Put("MainGame.Shy", R"(
    return {newWith = function() end, awake = function(shy) shy.sceneObject:SetActive(false) error('slipped') end,
      onEnable = function() note('seen') end, start = function() note('started') end})");
  card->ReSetLua("MainGame.Shy");
  EXPECT_EQ(Seen(), "Card onDisable 8 ace,Card onDestroy 8 ace");
  EXPECT_TRUE(log.Contains("slipped"));
  object->SetActive(true);
  EXPECT_EQ(Seen(), "seen,started");

  // One that is written in the scene sees the globals, as a module does.
  const std::string text = R"(return {newWith = function(class, card) return setmetatable(card, {__index = class}) end,
      awake = function(card) note('text', card.sceneObject.name) end})";
  card->script->type = Views::ScriptReferenceType::TextAsset;
  card->script->text = rt::New<rt::TextAsset>(rt::Bytes(text.begin(), text.end()));
  card->ReSetLua("");
  EXPECT_EQ(Seen(), "text ace");
  card->script->type = Views::ScriptReferenceType::Filename;

  // A component that is gone is let go of, with its table.
  const rt::WeakRef gone = rt::New<rt::SceneObject>("gone")->AddComponent<LuaBehaviour>();
  gone.Lock()->ReSetLua("MainGame.Shy");
  rt::DestroyImmediate(gone.Lock()->GetSceneObject());
  LuaManager::GetInstance()->GetLuaEnvInstance()->CollectGarbage();
  LuaManager::GetInstance()->GetLuaEnvInstance()->Tick();
  LuaManager::GetInstance()->GetLuaEnvInstance()->CollectGarbage();
  EXPECT_FALSE(gone.IsAlive());

  // The component outlives its environment.
  LuaManager::GetInstance()->Dispose();
  rt::DestroyImmediate(object);
  EXPECT_FALSE(card->GetLuaTable());

  Put("MainGame.Wrong", "return 5");
  LuaManager::GetInstance()->Restart(nullptr);
  auto wrong = rt::New<rt::SceneObject>("two")->AddComponent<LuaBehaviour>();
  EXPECT_NO_THROW(wrong->Initialize());
  wrong->script = rt::New<Views::ScriptReference>();
  wrong->script->SetFilename("MainGame.Wrong");
  EXPECT_THROW(wrong->Initialize(), rt::Exception);
}

TEST_F(LuaGame, AuthorsNameTheClassAndItsVariables) {
  Put("MainGame.Lamp", R"(
    return {newWith = function() end, start = function(lamp)
      note(lamp.power, lamp.bulb.name, lamp.steps.Count, lamp.steps[1], lamp.path, lamp.place.y) end})");
  LuaManager::GetInstance();
  Seen();
  const rt::ContentText text(R"(
object Lamp
  Kestrum.Framework.Luas.Views.LuaBehaviour
    script: {filename: "MainGame.Lamp"}
    variables:
      variables:
        - {name: "power" dataValue: "BQAAAA==" variableType: Integer}
        - {name: "place" value: "1 2.5 3" variableType: Vector3}
        - {name: "bulb" objectValue: &bulb variableType: SceneObject}
    ksVariableses:
      kSVariableses:
        - {name: "steps" values: ["a" "b"] variableType: String}
  Kestrum.Framework.Luas.Views.LuaBehaviour
  object Bulb &bulb
)",
                             "lamp.template");
  const rt::Ref<rt::SceneObject> lamp = rt::SceneReader(text, nullptr).ReadObjects()[0];
  rt::Copy(lamp);
  rt::DestroyImmediate(lamp);
  loop.Step();
  EXPECT_EQ(Seen(), "5 Bulb 2 b MainGame.Lamp 2.5");
  EXPECT_TRUE(log.Lines(rt::LogType::Exception).empty()) << "a component without a script does nothing";
}

class Download : public rt::Object, public ::Kestrum::App::Util::IYieldableAndAwaitable {
  RT_LOCAL_OBJECT(Download, ::Kestrum::App::Util::IYieldableAndAwaitable)
  void AddComplete(rt::Action<>) override {}
  void RemoveComplete(const rt::Action<>&) override {}
  bool IsDone() const override { return isDone; }
  bool isDone = false;
};

TEST_F(LuaGame, ScriptsWaitForWhatRoutinesWaitFor) {
  LuaManager::GetInstance();
  const auto download = rt::New<Download>();
  bool isTold = false;
  CoroutineRunner::GetInstance()->YieldAndCallback(download, [&] { isTold = true; });
  Run("local r = Kestrum.Framework.Luas.CoroutineRunner.Instance "
      "r:YieldAndCallback(Kestrum.Framework.Luas.LuaManager.ReCacheLua(), function() cached = true end) "
      "r:YieldAndCallback(rt.WaitForSeconds(0.5), function() over = true end) r:YieldAndCallback(5, function() five = "
      "true end)");
  loop.Pass(0.4);
  EXPECT_EQ(Run("return over"), "");
  EXPECT_EQ(Run("return five and cached"), "True");
  EXPECT_FALSE(isTold);
  download->isDone = true;
  loop.Pass(0.2);
  EXPECT_TRUE(isTold);
  EXPECT_EQ(Run("return over"), "True");

  // A restart leaves nothing of the environment before.
  Run("Kestrum.Framework.Luas.CoroutineRunner.Instance:YieldAndCallback(rt.WaitForSeconds(9), function() end)");
  LuaManager::GetInstance()->Restart(nullptr);
  EXPECT_FALSE(log.Contains("still held"));
}

TEST_F(LuaGame, LoadersFindScriptsByTheirRules) {
  using namespace Loaders;
  EXPECT_EQ(rt::New<CacheLoader>("Assets", ".lua.bytes")->GetFullname("A.B.C"), "Assets/A/B/C.lua.bytes");
  EXPECT_EQ(rt::New<CacheLoader>("my.scripts\\x", ".lua")->GetFullname("X"), "my/scripts/x/X.lua");
  EXPECT_EQ(rt::New<CacheLoader>("", ".lua")->GetFullname("A.B"), "A/B.lua");

  app.Write("scripts/Marked.lua",
            "\xEF\xBB\xBF"
            "return 1");
  app.Write("scripts/Only.lua", "\xEF\xBB\xBF");
  auto files = rt::New<FileLoader>(app / "scripts", ".lua");
  auto load = [](LoaderBase& loader, std::string name) {
    const Script script = loader.Load(name);
    return name + "=" + (script ? std::string(script->begin(), script->end()) : "none");
  };
  // A dot in the folder would become a slash.
  ASSERT_EQ((app / "scripts").find('.'), std::string::npos);
  EXPECT_EQ(load(*files, "Marked"), app / "scripts/Marked.lua" + std::string("=return 1"));
  EXPECT_EQ(load(*files, "Only"), app / "scripts/Only.lua" + std::string("="));
  EXPECT_EQ(load(*files, "MainGame.None"), "MainGame.None=none");
  EXPECT_TRUE(log.Contains("can't found  MainGame.None"));

  using Security::XXTEA;
  const auto secret = XXTEA::Encrypt("return 2", "a key that is longer than sixteen");
  EXPECT_EQ(XXTEA::DecryptToString(secret, "a key that is lo"), "return 2");
  auto cipher = rt::New<Base::Security::Cryptography::XxteaCryptograph>();
  const rt::Bytes own = cipher->Encrypt("return 3");
  Put("MainGame.Secret", std::string(own.begin(), own.end()));
  auto cache = rt::New<CacheLoader>("Assets");
  auto decoder = rt::New<DecodableLoader>(*cache, cipher);
  EXPECT_EQ(load(*decoder, "MainGame.Secret"), "Assets/MainGame/Secret.lua.bytes=return 3");
  EXPECT_EQ(load(*decoder, "MainGame.None"), "Assets/MainGame/None.lua.bytes=none");
}

TEST_F(LuaGame, ABundlesScriptsAreReadIntoAGroupAndByAddress) {
  app.Write("content/Assets/Farm/Map.txt",
            "Assets/Farm/LuaScripts/One.lua.bytes\r\n\r\n\r\nAssets/Farm/LuaScripts/Two.lua.bytes\r\n");
  for (const char* name : {"One", "Two"})
    app.Write("content/Assets/Farm/LuaBundle/LuaScripts/" + std::string(name) + ".lua.bytes",
              std::string("return '") + name + "'");
  app.Write("content/Assets/Farm/Plain.lua.bytes", "return 'plain'");
  // The scripts' bundle needs another one.
  app.Write("content/Assets/Farm/Sun.template", "object Sun\n  SpriteRenderer\n    sprite: @\"pictures/sun.png\"\n");
  rt::WritePng({4, 4, std::vector<rt::Color32>(16)}, app.Write("content/pictures/sun.png", ""));
  ASSERT_TRUE(PackModule("farm", app / "content", app / "data/farm"));
  Zaziv::PackageReader::PackageAssetsLoader::Initialize();
  ::Kestrum::App::SubAppManageUtil::CheckInit();
  Modules::Addressable::CatalogKit::Initialize();
  loop.Run(Modules::Addressable::CatalogKit::LoadCatalogAsync(app / "data/farm/catalog_ab.json", "farm"));

  auto scripts = LuaScriptManager::GetInstance();
  const std::string map = "Assets/Farm/Map.txt";
  loop.Run(LuaScriptLoaderUtility::CacheLuaByAssetsMap(map, "one by one"));
  loop.Run(LuaScriptLoaderUtility::CacheLuaByAssetsMapAsync(map, "together"));
  loop.Run(LuaScriptLoaderUtility::CacheLuaByAssetsMap("Assets/None.txt", "none"));
  for (const char* group : {"one by one", "together"}) {
    const auto two = scripts->GetLuaCache("Farm.LuaScripts.Two", group);
    ASSERT_TRUE(two) << group;
    EXPECT_EQ(std::string(two->begin(), two->end()), "return 'Two'");
  }
  EXPECT_EQ(scripts->GroupIdKeys().size(), 2u);

  LuaManager::GetInstance();
  EXPECT_EQ(Run("return require('Farm.Plain')"), "plain");
  AysncLoaderManger::GetInstance()->Initialize().MoveNext();
  loop.Run(LuaManager::CacheLuas(map, nullptr));
}

TEST(LuaScriptGroups, KeepTheirScriptsUntilTheyAreCleared) {
  auto scripts = LuaScriptManager::GetInstance();
  scripts->AddLuaCache("a", {1}, "A");
  EXPECT_FALSE(scripts->CreatLuaGroup("A", true)->IsKeep);
  scripts->CreatLuaGroup("B", true);
  scripts->AddLuaCache("a", {2}, "B");
  EXPECT_EQ(scripts->GetLuaCache("a"), rt::Bytes{1});
  EXPECT_EQ(scripts->GetLuaCache("a", "B"), rt::Bytes{2});
  EXPECT_FALSE(scripts->GetLuaCache("a", "C"));
  scripts->ClearLuaCacheGroup(false);
  EXPECT_EQ(scripts->GroupIdKeys(), std::vector<std::string>{"B"});
  scripts->RemoveLuaCache("a");
  EXPECT_TRUE(scripts->HasGroupIds("B") && !scripts->GetLuaCache("a"));
  scripts->Dispose();
  EXPECT_TRUE(scripts->GroupIdKeys().empty());
}

TEST(LuaVariables, KeepTheirValuesAsText) {
  EXPECT_EQ(DataConverter::GetString(true) + DataConverter::GetString(false), "AQ==AA==");
  EXPECT_EQ(DataConverter::GetString(1), "AQAAAA==");
  EXPECT_EQ(DataConverter::ToInt32("AQ=="), 0);
  EXPECT_EQ(DataConverter::ToColor(DataConverter::GetString(rt::Vector2{1, 2})), rt::Color::White());
  EXPECT_EQ(DataConverter::ToString("?"), "");
  EXPECT_EQ(
      DataConverter::ToAssetReference(DataConverter::GetString(DataConverter::ToAssetReference("YWI=")))->m_AssetGUID,
      "ab");

  const std::pair<VariableType, rt::Box> values[] = {{VariableType::Boolean, true},
                                                     {VariableType::Integer, -5},
                                                     {VariableType::Float, 1.5f},
                                                     {VariableType::String, "中"},
                                                     {VariableType::Color, rt::Color{1, 0, 0.5f, 1}},
                                                     {VariableType::Vector2, rt::Vector2{1, 2}},
                                                     {VariableType::Vector3, rt::Vector3{1, 2, 3}},
                                                     {VariableType::Vector4, rt::Vector4{1, 2, 3, 4}}};
  auto variable = rt::New<Variable>();
  auto list = rt::New<KSVariables>();
  for (const auto& [type, value] : values) {
    variable->variableType = list->variableType = type;
    variable->SetValue(value);
    EXPECT_EQ(variable->GetValue(), value) << rt::EnumName(type);
    EXPECT_EQ(&variable->GetValueType(), value.GetType());
    list->SetValue({value, value});
    EXPECT_EQ(list->GetValue(), (std::vector<rt::Box>{value, value}));
    EXPECT_EQ(list->GetSize(), 2);
    EXPECT_THROW(variable->SetValue(rt::Box(int64_t(1))), rt::InvalidCastException);
  }
  // What authors write; a mistake of theirs is not passed over in silence.
  rt::LogCapture log;
  for (const auto& [type, text, value] : {std::tuple(VariableType::Boolean, "true", rt::Box(true)),
                                          {VariableType::Integer, "-3", -3},
                                          {VariableType::Color, "1 0 0.5 1", rt::Color{1, 0, 0.5f, 1}},
                                          {VariableType::Float, "2,5", 0.0f}}) {
    EXPECT_FALSE(log.Contains("is no"));
    variable->variableType = type;
    variable->value = text;
    EXPECT_EQ(variable->GetValue(), value) << text;
  }
  EXPECT_TRUE(log.Contains("is no Single: 2,5"));
  variable->variableType = VariableType::SceneObject;
  EXPECT_THROW(variable->SetValue(rt::New<rt::TextAsset>(rt::Bytes())), rt::InvalidCastException);
  list->variableType = VariableType::AssetReference;
  EXPECT_THROW(list->GetValue(), rt::NotSupportedException);
}

TEST(LuaDebug, ListsWhatLiesInAValue) {
  auto text = [](const rt::Box& value) {
    std::string all;
    for (const auto& info : LuaDebug::LuaDebugTool::getUserDataInfo(value))
      all += info.name + ":" + info.valueType + ":" + info.valueStr + (info.isValue ? "+ " : " ");
    return all;
  };
  EXPECT_EQ(text(std::array<int, 2>{7, 8}), "[0]:String:7 [1]:String:8 ");
  EXPECT_EQ(text(std::vector<int>{7}), "[0]:Int32:7 ");
  EXPECT_EQ(text(std::vector<int>()), "");
  EXPECT_EQ(text(rt::Vector2{1, 2}), "x:Single:1 y:Single:2 ");
  EXPECT_THROW(text({}), rt::ArgumentNullException);
  EXPECT_THROW(text(std::vector<rt::Box>{rt::Box()}), rt::NullReferenceException);
}

TEST(LuaMipMaps, StreamFromTheFirstFrameOn) {
  rt::TestLoop loop;
  auto streaming = test::Add(rt::New<rt::SceneObject>("maps"), "Kestrum.Framework.Luas.MipMapStreaming");
  test::Write(streaming, "maxLevel", 1);
  test::Write(streaming, "masterLevel", 3);
  loop.Step();
  EXPECT_TRUE(rt::TextureSettings::Get().streamsMipMaps);
  EXPECT_EQ(rt::TextureSettings::Get().masterTextureLimit, 3);
  rt::DestroyImmediate(streaming->GetSceneObject());
  EXPECT_EQ(rt::TextureSettings::Get().masterTextureLimit, 1);
  rt::SceneManager::Reset();
}

TEST(ScreenPostProcessing, AScriptReworksThePicture) {
  rt::TestLoop loop;
  rt::GraphicsDevice& device = rt::GraphicsDevice::Get();  // cameras draw once there is one
  rt::Screen::Get() = {.width = 8, .height = 4};
  auto target = rt::New<rt::RenderTexture>(8, 4);
  auto camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
  camera->SetTargetTexture(target);
  camera->SetBackgroundColor({0, 0, 1, 1});
  auto effect = test::Add(camera->GetSceneObject(), "Kestrum.Framework.Luas.ScreenPostProcessingEffects");
  auto look = [&] {
    loop.Step();
    const rt::Color color = device.ReadColors(target, {0, 0, 1, 1})[0];
    return fmt::format("{} {} {}", color.r, color.g, color.b);
  };
  EXPECT_EQ(look(), "0 0 1");
  const auto swap = rt::New<rt::Material>(rt::Shader::Parse(R"(
shader "Test/Swap"
pass "Draw"
cull Off
vertex:
void main() { gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
uniform sampler2D _MainTex;
out vec4 color;
void main() { color = texelFetch(_MainTex, ivec2(gl_FragCoord.xy), 0).bgra; }
)",
                                                            "test"));
  const auto lua = rt::New<rt::LuaEnvironment>();
  lua->GetGlobals()->Set("swap", swap);
  rt::Box box = lua->DoString(R"(
      return {onRenderImage = function(self, source, destination)
        if self.isOn then destination:Blit(source, swap) end
      end})",
                              "test")[0];
  rt::Type::Invoke(*effect, "Init", {&box, 1});
  const auto script = box.Get<rt::Ref<rt::LuaTable>>();
  EXPECT_EQ(look(), "0 0 1");
  script->Set("isOn", true);
  EXPECT_EQ(look(), "1 0 0");
  rt::SceneManager::Reset();
  rt::Screen::Get() = {};
}

}  // namespace
}  // namespace Kestrum::Framework::Luas
