#include "services/analytics/ZephraAnalytics.h"

#include "engine/core/Describe.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/natives/RouteAsync.h"
#include "services/analytics/Analytics.h"

namespace Kestrum::Nimbo::Product {

RT_CLASS(ZephraAnalytics, RT_BASES(rt::IDisposable));

using Zaziv::DizerUzevudu;
using Zaziv::Natives::RouteArguments;

namespace {
bool IsSilent() { return Analytics::DisableAnalyticsV1 || Zaziv::DidavUrezi::IsPreview; }

void Send(const char* route, const RouteArguments& arguments) {
  if (!IsSilent()) Zaziv::Natives::RouteAsync::Send(std::string("kestrum://analysis/") + route, arguments);
}

RouteArguments ValueMap(const std::string& var1, const std::string& var2, const std::string& var3) {
  RouteArguments::Record values;
  values["var1"] = var1;
  if (!var2.empty()) values["var2"] = var2;
  if (!var3.empty()) values["var3"] = var3;
  return RouteArguments(std::move(values));
}
}  // namespace

ZephraAnalytics::ZephraAnalytics() {
  if (!IsSilent() && DizerUzevudu::MessageReceiver)
    DizerUzevudu::MessageReceiver->OnAppPause.Add({rt::WeakRef(this), &ZephraAnalytics::OnAppPause});
}

void ZephraAnalytics::Dispose() {
  if (DizerUzevudu::MessageReceiver)
    DizerUzevudu::MessageReceiver->OnAppPause.Remove({rt::WeakRef(this), &ZephraAnalytics::OnAppPause});
}

void ZephraAnalytics::Event(const std::string& var1, const Text& var2, const Text& var3, const Text&) {
  if (!var2)
    Send("zephraRecordEvent", {{"var1", var1}});
  else if (!var3)
    Send("zephraRecordEvent", {{"var1", var1}, {"var2", *var2}});
  else
    Send("zephraRecordEvent", {{"var1", var1}, {"var2", *var2}, {"var3", *var3}});
}

void ZephraAnalytics::StartTrackMapAnd(const std::string& var1, const std::string& json, const std::string& var2) {
  if (var2.empty())
    Send("zephraStartTrackMap", {{"var1", var1}, {"json", json}});
  else
    Send("zephraStartTrackMap", {{"var1", var1}, {"var2", var2}, {"json", json}});
}
void ZephraAnalytics::StartEvent(const std::string& var1, const std::string& var2, const std::string& var3) {
  Send("zephraStartEvent", ValueMap(var1, var2, var3));
}
void ZephraAnalytics::EndEvent(const std::string& var1, const std::string& var2, const std::string& var3) {
  Send("zephraEndEvent", ValueMap(var1, var2, var3));
}

void ZephraAnalytics::ActivateView(const std::string& screenName, const std::string& spriteName) {
  if (IsSilent()) return;
  if (!spriteName.empty()) return Send("viewActivating", {{"screenName", screenName}, {"spriteName", spriteName}});
  m_LastScreenName = screenName;
  Send("viewActivating", {{"screenName", screenName}});
}
void ZephraAnalytics::SubmitActivateViewAgain() {
  if (!m_LastScreenName.empty()) ActivateView(std::string(m_LastScreenName));
}
void ZephraAnalytics::OnAppPause(bool pause) {
  if (pause) SubmitActivateViewAgain();
}

}  // namespace Kestrum::Nimbo::Product
