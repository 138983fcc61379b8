#include "services-2d/app-data/Info.h"

#include "engine/core/StateReset.h"
#include "engine/device/Screen.h"
#include "engine/lua/LuaExport.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/HostJson.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/host-bridge/NativeProtocol.h"

// Scripts may read where games lie. Whoever could change that could have any folder replaced.
RT_CLASS(Kestrum::App::Info, RT_STATIC_FIELD(Lang), RT_STATIC_FIELD(_IsDebug), RT_STATIC_FIELD(IsDebug),
         RT_STATIC_FIELD(LuaHotFixPath).ReadOnly(), RT_STATIC_FIELD(DeviceRamSize), RT_STATIC_FIELD(NetState),
         RT_STATIC_FIELD(GameStatus), RT_STATIC_FIELD(Language), RT_STATIC_FIELD(IsSubModule),
         RT_STATIC_FIELD(GameBaseRoot).ReadOnly(), RT_STATIC_FIELD(GamePackageType), RT_STATIC_FIELD(LoadGameData),
         RT_STATIC_FIELD(GamePath).ReadOnly(), RT_STATIC_FIELD(GameDataPath).ReadOnly(),
         RT_STATIC_FIELD(CommonDataPath).ReadOnly(), RT_STATIC_FIELD(VersionCode),
         RT_STATIC_FIELD(IsGameDataPath).ReadOnly(), RT_STATIC_FIELD(GameProductInfo), RT_STATIC_FIELD(IsModuleSwich),
         RT_STATIC_FIELD(IsAllowExit), RT_STATIC_FIELD(GameRecordDataPath).ReadOnly(), RT_STATIC_FIELD(IsMix),
         RT_STATIC_FIELD(OnDemandPath).ReadOnly(), RT_METHOD(GetScreenSize), RT_METHOD(SetScreenSize),
         RT_METHOD(IsKSPackage), RT_METHOD(IsRecommendApp), RT_METHOD(GetPackageCode), RT_METHOD(SetPackageCode),
         RT_METHOD(GetGameType), RT_METHOD(SetGameType));
RT_LUA(Kestrum::App::Info);
RT_LUA_ENUM(Kestrum::Zaziv::Natives::GameStatus);
RT_LUA_ENUM(Kestrum::App::EGameType);
RT_LUA_ENUM(Kestrum::App::EGamePackageType);

namespace Kestrum::App {

using Zaziv::DidavUrezi;

namespace {

bool _isInitialize = false;
rt::Vector2 m_screenSize;
std::string _packageCode;
EGameType _gameType = EGameType::None;

const rt::StateReset reset([] {
  Info::ClearEverything();
  m_screenSize = {};
  _gameType = EGameType::None;
  Info::Lang = Info::Language = "en";
  Info::_IsDebug = Info::IsModuleSwich = Info::IsAllowExit = true;
  Info::IsDebug = Info::IsSubModule = Info::IsGameDataPath = Info::IsMix = false;
  Info::LuaHotFixPath = Info::GameBaseRoot = Info::GamePath = Info::GameDataPath = "";
  Info::CommonDataPath = Info::GameRecordDataPath = Info::OnDemandPath = "";
  Info::DeviceRamSize = 0;
  Info::GameStatus = {};
  Info::GamePackageType = EGamePackageType::SinglePackage;
  Info::LoadGameData = nullptr;
});

}  // namespace

std::string EGraftTypeExtensions::ToStringFast(EGraftType graftType) {
  static constexpr const char* kNames[] = {"None",      "GRAFT_VYR",      "GRAFT_PXT",
                                           "GRAFT_DLM", "GRAFT_DLM_TEST", "GRAFT_DLM_TEST_OLD"};
  const int index = static_cast<int>(graftType);
  if (index < 0 || index >= std::ssize(kNames))
    throw rt::ArgumentException("Invalid graft type: " + std::to_string(index));
  return kNames[index];
}

void Info::Initialize() {
  if (_isInitialize) return;
  InitAppConfig();
  const auto config = DidavUrezi::GetAppConfig();
  DeviceRamSize = config->ram;
  IsDebug = config->isDebug;
  Language = config->language;
  _isInitialize = true;
}

void Info::InitAppConfig() {
  if (DidavUrezi::GetAppConfig()) return;
  DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
  std::optional<std::string> answer = Modules::Native::NativeProtocol::GetAppConfig();
  if (!answer) return;
  for (const std::string& json : Zaziv::UnwrapHostJson(*answer)) {
    auto config = rt::New<Zaziv::AppConfig>();
    if (config->Parse(json)) return DidavUrezi::SetAppConfig(config);
  }
}

void Info::ClearEverything() {
  _isInitialize = false;
  GameProductInfo = _packageCode = VersionCode = NetState = "";
}

rt::Vector2 Info::GetScreenSize() {
  const rt::Screen& screen = rt::Screen::Get();
  if (m_screenSize.x == 0 || m_screenSize.y == 0)
    m_screenSize = {static_cast<float>(screen.width), static_cast<float>(screen.height)};
  return m_screenSize;
}
void Info::SetScreenSize(rt::Vector2 value) { m_screenSize = value; }

std::string Info::GetPackageCode() {
  if (_packageCode.empty()) _packageCode = AppConfig::GetApp()->GetString("project_name", "");
  return _packageCode;
}
void Info::SetPackageCode(std::string value) { _packageCode = std::move(value); }

EGameType Info::GetGameType() { return _gameType == EGameType::None ? EGameType::World : _gameType; }
void Info::SetGameType(EGameType value) { _gameType = value; }

}  // namespace Kestrum::App
