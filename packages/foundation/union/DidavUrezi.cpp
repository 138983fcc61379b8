/*
 * Holds the state the whole app shares and the calls that change it. A load request enters through
 * HandleGameData, which sets the scene, the language and the child's id, in part by asking the
 * host through RoutingProtocol. The configuration and the game exit source each have a lock of
 * their own, while the other state has none. The rest reads the host's answers on screen and
 * sound, applies them, and resets the collision layers. ClearEverything brings the shared state
 * back to its start values.
 */
#include "foundation/union/DidavUrezi.h"

#include <charconv>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/files/Path.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Physics2D.h"
#include "engine/text/Json.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/ProductUtils.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"

namespace Kestrum::Zaziv {

using CrashReport::CrashReportHelper;
using Natives::RoutingProtocol;

namespace {

// The crash reporter asks for the configuration on whatever thread logs.
std::mutex s_configLock;
// The lock covers this reference, not the fields of the object behind it.
rt::Ref<AppConfig> s_appConfig;
std::string s_babyID;
int s_hasNotch = -1;  // -1: not asked yet

std::mutex s_gameExitTokenLock;
// Call it with s_gameExitTokenLock held, for as long as the returned reference is used:
// EndGameExit replaces what it refers to.
rt::Ref<rt::CancelSource>& GameExitSource() {
  static rt::Ref<rt::CancelSource> source = rt::New<rt::CancelSource>();
  return source;
}

}  // namespace

rt::Ref<AppConfig> DidavUrezi::GetAppConfig() {
  std::lock_guard guard(s_configLock);
  // Returns a counted reference, so the caller's configuration stays alive when another one is
  // set.
  return s_appConfig;
}
void DidavUrezi::SetAppConfig(rt::Ref<AppConfig> config) {
  std::lock_guard guard(s_configLock);
  // The old configuration ends up in the parameter, which outlives the guard, so it is released
  // after the lock is open.
  std::swap(s_appConfig, config);
}

const std::string& DidavUrezi::GetBabyID() { return s_babyID; }
void DidavUrezi::SetBabyID(std::string value) {
  // The host may send the id in quotes: "123" with its quotes becomes 123.
  value = rt::Replace(rt::Trim(value), "\"", "");
  s_babyID = IsValidBabyID(value) ? value : "";
  SetSecretFolder(s_babyID);
}
// It names a folder.
bool DidavUrezi::IsValidBabyID(const std::string& id) {
  // With SupportBabyID off no id is valid, so the flag must be set before SetBabyID, or a good id
  // is stored as "".
  return SupportBabyID && !rt::IsBlank(id) && id != "0" && rt::Path::IsFileName(id);
}

bool DidavUrezi::IsDebugBuild() { return rt::Application::Get().isDebugBuild; }
bool DidavUrezi::IsReleaseDebug() { return GetAppConfig() && GetAppConfig()->isDebug; }

void DidavUrezi::Initialize() {
  // Set before the cheat flag, which depends on it. IsReleaseDebug needs the configuration, so
  // SetAppConfig has to come before this method.
  AutomationEnabled = PackageReader::PackageAssetsLoader::FileExists("automation.json");
  const rt::Application& app = rt::Application::Get();
  // Only ever switches cheats on; a flag that is already set survives a second call.
  if (app.isPlaying && (IsReleaseDebug() || AutomationEnabled || app.isDebugBuild || app.isEditor)) CheatEnabled = true;
  rt::Log(rt::Format("[UN] AutomationEnabled: {0}, CheatEnabled: {1}", AutomationEnabled, CheatEnabled));
}

void DidavUrezi::HandleGameData(const WorldGameData& gameData) {
  // Each game says so for itself: where its saves lie must not hang on the game before.
  SupportBabyID = false;
  // Comes before InitBabyID, which acts on the SupportBabyID read here.
  ParseParams(gameData.params);
  StartScene = gameData.scene;
  GraftType = gameData.graftType;
  // A blank language leaves the configuration's own in place, while Language below takes it as it
  // is.
  if (!rt::IsBlank(gameData.language) && GetAppConfig()) GetAppConfig()->language = gameData.language;
  Language = gameData.language;
  InitBabyID(gameData.babyID);
}

void DidavUrezi::ParseParams(const std::string& params) {
  if (params.empty()) return;
  rt::Log("[UN] ParseParams params: " + HideSecrets(params));
  rt::Guarded([&] {
    auto document = rt::JsonDocument::Parse(params);
    if (!document->GetRoot().IsObject()) throw rt::FormatException("no JSON object");
    // Without a usable value the flag keeps its state, which is false when HandleGameData calls. A
    // text that fails to parse never gets this far and has the same result.
    SupportBabyID = document->GetRoot()["SupportBabyID"].AsBool(SupportBabyID);
  });
}

void DidavUrezi::InitBabyID(const std::string& babyID) {
  // This product supports ids whatever the parameters say, and takes the one in the request. The
  // others ask the host, and only if the parameters switched ids on.
  if (ProductUtils::IsScience()) {
    SupportBabyID = true;
    SetBabyID(babyID);
  } else if (SupportBabyID) {
    SetBabyID(RoutingProtocol::Invoke("kestrum://account/getBabyID").data.value_or(""));
  }
}

bool DidavUrezi::GameExiting() {
  std::lock_guard guard(s_gameExitTokenLock);
  return GameExitSource()->IsCancelled();
}
rt::CancelToken DidavUrezi::GetGameExitToken() {
  std::lock_guard guard(s_gameExitTokenLock);
  return GameExitSource()->GetToken();
}
void DidavUrezi::BeginGameExit() {
  rt::Ref<rt::CancelSource> source;
  {
    std::lock_guard guard(s_gameExitTokenLock);
    // This reference keeps the source alive if EndGameExit replaces it before Cancel has run.
    source = GameExitSource();
  }
  // Outside the lock: callbacks may ask for the token.
  rt::Guarded([&] { source->Cancel(); });
}
void DidavUrezi::EndGameExit() {
  rt::Ref<rt::CancelSource> old;
  {
    std::lock_guard guard(s_gameExitTokenLock);
    // Without a begun exit the source stays, so tokens handed out earlier remain tied to the one
    // that the next BeginGameExit cancels.
    if (!GameExitSource()->IsCancelled()) return;
    // From here on GameExiting is false and new tokens come from a fresh source. The old one is
    // disposed of outside the lock.
    old = std::exchange(GameExitSource(), rt::New<rt::CancelSource>());
  }
  old->Dispose();
}

// Writes a milestone to the crash log and also sends it to the host. The state name is the same
// for all; customInfo tells them apart.
static void SendState(const char* prefix, const std::string& customInfo) {
  CrashReportHelper::PrintLog(prefix + customInfo);
  RoutingProtocol::Invoke("kestrum://util/setGameState", {{"state", "InitFrameWork"}, {"customInfo", customInfo}});
}
void DidavUrezi::SendGameState(const std::string& customInfo) { SendState("[UN] [GS] ", customInfo); }
void DidavUrezi::SendGameState3D(const std::string& customInfo) { SendState("[3D] [GS] ", customInfo); }

void DidavUrezi::TrySetResolution(const std::string& json, int threshold) {
  if (json.empty()) return rt::LogWarning("ScreenUpdate  参数为空");
  std::optional<rt::Vector2Int> size = ReadScreenSize(json);
  if (!size) return rt::LogError("JSON格式错误！ " + json);
  // Forced, so a size beyond the threshold is applied even if its landscape form equals the
  // current one.
  TrySetResolution(size->x, size->y, true, threshold);
}

void DidavUrezi::TrySetResolution(int width, int height, bool forceUpdate, int threshold) {
  rt::Screen& screen = rt::Screen::Get();
  if (width < 1 || height < 1) return;
  // Compares the size as reported, before it is turned to landscape. On a 1280x720 screen with
  // threshold 10, 1285x715 stops here, forced or not, but 720x1280 differs by 560 and goes on.
  if (std::abs(screen.width - width) <= threshold && std::abs(screen.height - height) <= threshold) return;
  // The longer side becomes the width: 720x1280 turns into 1280x720. If the screen has that
  // already, only forceUpdate carries on.
  int targetWidth = std::max(width, height), targetHeight = std::min(width, height);
  if (screen.width == targetWidth && screen.height == targetHeight && !forceUpdate) return;
  // Built before the change, while the screen still has its old size.
  std::string line = rt::Format("Update Resolution, Current: {0}x{1}, Target: {2}x{3}", screen.width, screen.height,
                                targetWidth, targetHeight);
  screen.SetResolution(targetWidth, targetHeight, true);
  CrashReportHelper::PrintLog(line);
}

bool DidavUrezi::HasNotch() {
  // The host is asked once. No answer counts as no notch and is remembered as well, until
  // ClearEverything.
  if (s_hasNotch < 0) s_hasNotch = RoutingProtocol::Invoke("kestrum://util/hasNotch").data == "true";
  return s_hasNotch == 1;
}

int DidavUrezi::GetNotchSize() {
  std::string data(rt::Trim(RoutingProtocol::Invoke("kestrum://util/getNotchSize").data.value_or("")));
  int size = 0;
  auto [end, error] = std::from_chars(data.data(), data.data() + data.size(), size);
  // The whole text must be a number that fits an int: "80" gives 80, while "80px", an empty answer
  // or an overflow gives 0.
  return error == std::errc() && end == data.data() + data.size() ? size : 0;
}

rt::Rect DidavUrezi::GetSafeArea() { return rt::Screen::Get().GetSafeArea(); }

static float ReadVolume(const rt::JsonValue& settings, std::string_view name) {
  const rt::JsonValue& volume = settings[name];
  // Null passes, so a volume may be left out; a text or bool throws and makes the caller try its
  // next candidate.
  if (!volume.IsNull() && !volume.IsNumber()) throw rt::FormatException(std::string(name) + " is no number");
  return float(volume.AsReal());
}

bool DidavUrezi::TryParseSoundSettings(const std::string& json, SoundSettings& settings) {
  // Reset first, so a caller that gets false finds both volumes at 0.
  settings = {};
  if (json.empty()) return false;
  std::exception_ptr error;
  // Tries the candidate texts in turn and takes the first that reads as settings. Each failure
  // replaces the one before, so only the last is logged, and only if none worked.
  for (const std::string& text : UnwrapHostJson(json)) {
    try {
      auto document = rt::JsonDocument::Parse(text);
      if (!document->GetRoot().IsObject()) throw rt::FormatException("no JSON object: " + json);
      // Both volumes are read before the assignment, so a bad second one does not leave settings
      // half filled.
      settings = {ReadVolume(document->GetRoot(), "bgVolume"), ReadVolume(document->GetRoot(), "soundEffectVolume")};
      return true;
    } catch (...) {
      error = std::current_exception();
    }
  }
  rt::LogException(error);
  return false;
}

static void CollideAll(rt::LayerPairs& pairs) {
  for (int a = 0; a < 32; ++a) {
    // Starts at a, as a pair has no order: that makes 32 * 33 / 2 = 528 calls, each layer with
    // itself included.
    for (int b = a; b < 32; ++b) pairs.Set(a, b, true);
  }
}
void DidavUrezi::RsetCollisionMatrix() { CollideAll(rt::Physics::GetLayerPairs()); }
void DidavUrezi::ResetAllCollisionRelations() {
  CollideAll(rt::Physics::GetLayerPairs());
  CollideAll(rt::Physics2D::GetLayerPairs());
}

void DidavUrezi::ClearEverything() {
  SetAppConfig(nullptr);
  // Goes through the setter, so the secret folder is reset along with the id.
  SetBabyID("");
  s_hasNotch = -1;
  SupportBabyID = IsPreview = AutomationEnabled = CheatEnabled = false;
  StartScene.clear();
  GraftType.clear();
  Language.clear();
  BgmVolume = SoundVolume = 1;
  MainThreadId = 0;
  CurrentContext = nullptr;
  ProductUtils::Type = ProductUtils::KSType::unknown;
  // Replaces the exit source only if an exit had begun; otherwise tokens already handed out stay
  // in use.
  EndGameExit();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &DidavUrezi::ClearEverything);

RT_CLASS(SoundSettings, RT_FIELD(bgVolume), RT_FIELD(soundEffectVolume));

}  // namespace Kestrum::Zaziv
