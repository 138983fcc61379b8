#include "services/analytics/UmengAnalytics.h"

#include "engine/core/Describe.h"
#include "engine/crypto/Hash.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/RouteAsync.h"
#include "foundation/union/natives/RoutingProtocol.h"

namespace Kestrum::Nimbo::Product {

RT_CLASS(UmengAnalytics);

using Zaziv::DidavUrezi;
using Zaziv::Natives::RouteArguments;

namespace {
void Send(const char* route, const RouteArguments& arguments) {
  if (!DidavUrezi::IsPreview) Zaziv::Natives::RouteAsync::Send(std::string("kestrum://analysis/") + route, arguments);
}

rt::Box OrNone(const UmengAnalytics::Text& text) { return text ? rt::Box(*text) : rt::Box(); }
}  // namespace

void UmengAnalytics::SendEvent(const std::string& name, const Text& desc, const Text& str2) {
  if (!desc)
    Send("umengSendEvent", {{"eventName", name}});
  else if (!str2)
    Send("umengSendEvent", {{"eventName", name}, {"desc", *desc}});
  else
    Send("umengSendEventWithMap", {{"eventName", name}, {"key", *desc}, {"value", *str2}});
}

void UmengAnalytics::EventBegin(const std::string& name, bool toHash, const Text& key, const Text& value) {
  Send("umengOnEventBegin", {{"eventName", TryHash(name, toHash)}, {"key", OrNone(key)}, {"value", OrNone(value)}});
}
void UmengAnalytics::EventEnd(const std::string& eventName, bool toHash, const Text& key, const Text& value) {
  Send("umengOnEventEnd", {{"eventName", TryHash(eventName, toHash)}, {"key", OrNone(key)}, {"value", OrNone(value)}});
}
void UmengAnalytics::EventDuration(const std::string& name, bool toHash, const std::string& desc, int32_t duration) {
  Send("umengDuration", {{"eventName", TryHash(name, toHash)}, {"eventDescription", desc}, {"duration", duration}});
}
void UmengAnalytics::PageBegin(const std::string& name, bool toHash) {
  Send("umengBeginPage", {{"pageName", TryHash(name, toHash)}});
}
void UmengAnalytics::PageEnd(const std::string& name, bool toHash) {
  Send("umengEndPage", {{"pageName", TryHash(name, toHash)}});
}

std::string UmengAnalytics::TryHash(const std::string& text, bool toHash) {
  if (text.empty() || !toHash) return text;
  rt::Hash hash(rt::HashKind::Md5);
  hash.Add(text);
  return rt::ToHex(hash.Finish());
}

std::string UmengAnalytics::GetAgeString() {
  std::optional<std::string> age;
  if (!DidavUrezi::IsPreview) Zaziv::Natives::RoutingProtocol::Route("kestrum://business/getAge4Umeng", age);
  return age && !age->empty() ? *age : "无法获取年龄";
}

}  // namespace Kestrum::Nimbo::Product
