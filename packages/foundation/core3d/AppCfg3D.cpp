/*
 * Builds the configuration of the running 3D app from an id or from the lines of a settings text,
 * then installs it as the shared Default. Launch parameters are applied separately by
 * OnParseParams, which needs Params to be set first. The app id is derived from appCode and
 * appType on first use and then kept, so both must be final before anyone asks for it.
 */
#include "foundation/core3d/AppCfg3D.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/ProductUtils.h"
#include "foundation/union/crash-report/CrashReportHelper.h"

namespace Kestrum::Zaziv::Core3D {

using CrashReport::CrashReportHelper;

void AppCfg3D::InitWithAppId(const std::string& appId) {
  // Thrown before anything changes, so the former Default stays in place.
  if (appId.empty()) throw rt::ArgumentNullException("appId");
  auto config = rt::New<AppCfg3D>();
  size_t point = appId.find('.');
  if (appId.starts_with('e') && point != std::string::npos) {
    // For "eworld.main" the point is at 6, so five characters from index 1 give "world". What
    // follows the point is ignored, and MakeAppId then builds "world.main", without the "e".
    config->appType = rt::Trim(std::string_view(appId).substr(1, point - 1));
    config->appCode = MAIN;
  } else {
    config->appCode = appId;
  }
  CrashReportHelper::PrintLog("[3D] AppCfg3D InitWithAppId. " + config->ToString());
  Default = config;
}

// What stands between the first "=" and the next.
static std::string ReadValue(const std::string& line) {
  // A line without "=" has a single part and yields an empty value.
  std::vector<std::string> parts = rt::Split(line, "=");
  return parts.size() < 2 ? "" : std::string(rt::Trim(parts[1]));
}

void AppCfg3D::InitWithLines(const std::vector<std::string>& lines) {
  if (lines.empty()) throw rt::ArgumentNullException("lines");
  auto config = rt::New<AppCfg3D>();
  for (const std::string& line : lines) {
    // The names are looked for anywhere in the line and the first match decides; when a name
    // occurs on several lines, the last one wins.
    if (line.find("project_code") != std::string::npos)
      config->appType = ReadValue(line);
    else if (line.find("code_name") != std::string::npos)
      config->appCode = ReadValue(line);
    else if (line.find("supported_languages") != std::string::npos)
      config->languages = rt::Split(ReadValue(line), ",");
  }
  CrashReportHelper::PrintLog("[3D] AppCfg3D InitWithLines. " + config->ToString());
  Default = config;
}

void AppCfg3D::OnParseParams() {
  if (!Params) return;
  auto find = [members = Params->AsDictionary()](const char* name) {
    rt::Ref<Brio::KSJsonObject> value;
    if (members && members->contains(name)) value = members->at(name);
    // A missing member gives an empty box, so the reads below find no value and leave the current
    // setting alone.
    return value ? value->GetRaw() : rt::Box();
  };
  rt::Box cheat = find("CheatEnabled"), level = find("LogLevel"), map = find("MapAppId");
  if (auto* enabled = cheat.TryGet<bool>()) DidavUrezi::CheatEnabled = *enabled;
  if (auto* number = level.TryGet<int64_t>()) LogLevel = int(*number);
  if (auto* id = map.TryGet<std::string>()) MapAppId = rt::Trim(*id);
  CrashReportHelper::PrintLog(rt::Format("[3D] CheatEnabled: {0}, LogLevel: {1}, MapAppId: {2}",
                                         DidavUrezi::CheatEnabled, LogLevel, MapAppId.value_or("null")));
}

const std::string& AppCfg3D::GetAppId() {
  // Later changes to appCode or appType no longer show once this is filled.
  if (m_AppId.empty()) m_AppId = MakeAppId();
  return m_AppId;
}

// Without a type the id itself decides, as for an id that begins with "e" but has no point.
bool AppCfg3D::IsMain() { return appType.empty() ? GetAppId().starts_with('e') : appCode == MAIN; }

bool AppCfg3D::IsMainApp(const std::string& appId) {
  // An empty id is logged rather than thrown, and the result is then false.
  if (appId.empty()) rt::LogException(std::make_exception_ptr(rt::ArgumentNullException("appId")));
  return appId.starts_with('e') || appId.ends_with(MAIN);
}

std::string AppCfg3D::ToString() const {
  // Uses MakeAppId rather than GetAppId, so printing a configuration does not fix its id.
  return rt::Format("Is3D: {0}, Platform: {1}, {2}, AppCode: {3}, AppType: {4}, Languages: {5}", Is3D(),
                    ProductUtils::Type, MakeAppId(), appCode, appType, rt::Join(", ", languages));
}

bool AppCfg3D::Is3D() { return rt::BuildConstants::Get().is3D; }
bool AppCfg3D::IsDozari() { return rt::BuildConstants::Get().isDozari; }
bool AppCfg3D::IsStandalone() const { return rt::BuildConstants::Get().isStandalone; }
bool AppCfg3D::IsScience() { return ProductUtils::IsScience(); }
bool AppCfg3D::IsMatrix() { return ProductUtils::IsMatrix(); }
bool AppCfg3D::IsWorld() { return ProductUtils::IsWorld(); }

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  AppCfg3D::Default = nullptr;
  AppCfg3D::RawAppId.clear();
  AppCfg3D::MapAppId.reset();
});

RT_CLASS(AppCfg3D);

}  // namespace Kestrum::Zaziv::Core3D
