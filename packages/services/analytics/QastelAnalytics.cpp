/*
 * Turns a named event into a route for the host app, leaving out the optional fields that are
 * empty or zero.
 */
#include "services/analytics/QastelAnalytics.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/RouteAsync.h"

namespace Kestrum::Nimbo::Product {

RT_CLASS(QastelAnalytics);

using Zaziv::Natives::RouteArguments;

// An empty list leaves the box empty, so RecordMore sends no customMap at all.
QastelAnalytics::CustomMap::CustomMap(std::initializer_list<std::pair<std::string, rt::Box>> values) {
  if (values.size() != 0) _map = RouteArguments(values).ToTexts();
}

void QastelAnalytics::RecordMore(const std::string& eventName, const CustomMap& customMap,
                                 const std::string& sectionCode, const std::string& pageCode,
                                 const std::string& areaCode, rt::DateTime createTime, rt::TimeSpan playTime) {
  // Events from a preview or with a blank name are dropped silently.
  if (Zaziv::DidavUrezi::IsPreview || rt::IsBlank(eventName)) return;
  RouteArguments::Record event;
  event["eventName"] = eventName;
  if (!customMap.GetMap().IsEmpty()) event["customMap"] = customMap.GetMap();
  if (!sectionCode.empty()) event["sectionCode"] = sectionCode;
  if (!pageCode.empty()) event["pageCode"] = pageCode;
  if (!areaCode.empty()) event["areaCode"] = areaCode;
  if (createTime.GetTicks() != 0) event["createTime"] = ToTimeStampMill(createTime);
  // Sent as whole milliseconds: 1.5 seconds becomes 1500, and a span shorter than one millisecond
  // is sent as 0 rather than left out.
  if (playTime.GetTicks() != 0) event["playTime"] = playTime.GetTicks() / rt::TimeSpan::kMillisecond;
  Zaziv::Natives::RouteAsync::Send("kestrum://analysis/qastelRecordEvent", RouteArguments(std::move(event)));
}

}  // namespace Kestrum::Nimbo::Product
