#include "services/analytics/ZephraAnalyticsV2.h"

#include "engine/core/Describe.h"
#include "foundation/union/natives/RouteAsync.h"

namespace Kestrum::Nimbo::Product {

RT_CLASS(ZephraAnalyticsV2);

using Zaziv::Natives::RouteArguments;
using Zaziv::Natives::RouteAsync;

namespace {
RouteArguments::Record ToMap(const ZephraAnalyticsV2::Text& var1, const std::string& code1, const std::string& var2,
                             const std::string& code2, const std::string& var3) {
  RouteArguments::Record map;
  map["var1"] = var1 ? rt::Box(*var1) : rt::Box();
  for (const auto& [name, value] : {std::pair("code1", &code1), {"var2", &var2}, {"code2", &code2}, {"var3", &var3}}) {
    if (!value->empty()) map[name] = *value;
  }
  return map;
}
}  // namespace

void ZephraAnalyticsV2::Record(const Text& var1, const std::string& code1, const std::string& var2,
                               const std::string& code2, const std::string& var3) {
  RouteAsync::Send("kestrum://analysis/zephraRecordEvent", RouteArguments(ToMap(var1, code1, var2, code2, var3)));
}

void ZephraAnalyticsV2::Start(const Text& var1, const std::string& code1, const std::string& var2,
                              const std::string& code2, const std::string& var3, bool autoRecordEnterBackground) {
  RouteArguments::Record map = ToMap(var1, code1, var2, code2, var3);
  if (autoRecordEnterBackground) map["autoRecordEnterBackground"] = "true";
  RouteAsync::Send("kestrum://analysis/zephraStartEvent", RouteArguments(std::move(map)));
}

void ZephraAnalyticsV2::End(const Text& var1, const std::string& code1, const std::string& var2,
                            const std::string& code2, const std::string& var3) {
  RouteAsync::Send("kestrum://analysis/zephraEndEvent", RouteArguments(ToMap(var1, code1, var2, code2, var3)));
}

}  // namespace Kestrum::Nimbo::Product
