#include "services/analytics/Analytics.h"

#include <functional>

#include "engine/core/Log.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/natives/RouteAsync.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::Product {
namespace {

using Zaziv::DidavUrezi;
using Zaziv::DizerUzevudu;

class AnalyticsTest : public testing::Test {
 protected:
  AnalyticsTest() { rt::HostApp::Set(host); }
  ~AnalyticsTest() override {
    Analytics::DisableAnalyticsV1 = false;
    DidavUrezi::IsPreview = false;
    DizerUzevudu::MessageReceiver = nullptr;
    rt::HostApp::Set(nullptr);
  }
  // What has reached the host since the last time, "route?arguments" each.
  std::vector<std::string> Take() {
    Zaziv::Natives::RouteAsync::Destory();
    std::vector<std::string> sent;
    for (const auto& call : host->GetCalls()) sent.push_back(call.route + "?" + call.arguments);
    host->ClearCalls();
    return sent;
  }

  rt::LogCapture log;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
};

TEST_F(AnalyticsTest, SendsWhatTheHostExpects) {
  auto zephra = Analytics::GetZephra();
  auto second = Analytics::GetZephraV2();
  auto qastel = Analytics::GetQastel();
  auto umeng = Analytics::GetUmeng();
  const rt::DateTime moment = rt::DateTime::FromUnixSeconds(1700000000);
  rt::OrderedMap<std::string, int> map = {{"a", 1}};
  const std::vector<std::pair<std::function<void()>, std::string>> cases = {
      {[&] { zephra->Event("a"); }, R"(analysis/zephraRecordEvent?{"var1":"a"})"},
      {[&] { zephra->Event("a", ""); }, R"(analysis/zephraRecordEvent?{"var1":"a","var2":""})"},
      {[&] { zephra->Event("a", "b", "c", "d"); }, R"(analysis/zephraRecordEvent?{"var1":"a","var2":"b","var3":"c"})"},
      {[&] { zephra->StartEvent("a", ""); }, R"(analysis/zephraStartEvent?{"var1":"a"})"},
      {[&] { zephra->EndEvent("a", "", "c"); }, R"(analysis/zephraEndEvent?{"var1":"a","var3":"c"})"},
      {[&] { zephra->StartTrackMapAnd("a", "{}", "b"); },
       R"(analysis/zephraStartTrackMap?{"var1":"a","var2":"b","json":"{}"})"},
      {[&] { zephra->ActivateView("hall", "cat"); },
       R"(analysis/viewActivating?{"screenName":"hall","spriteName":"cat"})"},
      {[&] { second->Record("a"); }, R"(analysis/zephraRecordEvent?{"var1":"a"})"},
      {[&] { second->Record({}); }, R"(analysis/zephraRecordEvent?{"var1":null})"},
      {[&] { second->Record(R"(say "a")", "1", "", "2"); },
       R"(analysis/zephraRecordEvent?{"var1":"say \"a\"","code1":"1","code2":"2"})"},
      {[&] { second->Start("a", "", "", "", "", true); },
       R"(analysis/zephraStartEvent?{"var1":"a","autoRecordEnterBackground":"true"})"},
      {[&] { qastel->Record("e"); }, R"(analysis/qastelRecordEvent?{"eventName":"e"})"},
      {[&] {
         qastel->Record("e", {{"size", 5}, {"ok", true}, {"no", nullptr}}, "", "p");
       },
       R"(analysis/qastelRecordEvent?{"eventName":"e","customMap":{"size":"5","ok":"True","no":""},"pageCode":"p"})"},
      {[&] {
         qastel->Record("e", map);
         map.clear();
       },
       R"(analysis/qastelRecordEvent?{"eventName":"e","customMap":{"a":1}})"},
      {[&] { qastel->RecordMore("e", {}, "s", "", "a", moment, rt::TimeSpan::FromMilliseconds(2.9)); },
       R"(analysis/qastelRecordEvent?{"eventName":"e","sectionCode":"s","areaCode":"a","createTime":1700000000000,"playTime":2})"},
      {[&] { umeng->Event("e", "text"); }, R"(analysis/umengSendEvent?{"eventName":"e","desc":"text"})"},
      {[&] { umeng->Event("abc", true); },
       R"(analysis/umengSendEvent?{"eventName":"900150983cd24fb0d6963f7d28e17f72"})"},
      {[&] { umeng->Event("", true); }, R"(analysis/umengSendEvent?{"eventName":""})"},
      {[&] {
         umeng->Event("e", UmengAnalytics::Data{{"k", "v"}});
       },
       R"(analysis/umengSendEventWithMap?{"eventName":"e","key":"k","value":"v"})"},
      {[&] { umeng->EventBegin("e", "k"); }, R"(analysis/umengOnEventBegin?{"eventName":"e","key":"k","value":null})"},
      {[&] { umeng->EventDuration("e", 500); },
       R"(analysis/umengDuration?{"eventName":"e","eventDescription":"null","duration":500})"},
      {[&] { umeng->PageEnd("p"); }, R"(analysis/umengEndPage?{"pageName":"p"})"},
  };
  for (const auto& [send, expected] : cases) {
    send();
    EXPECT_EQ(Take(), std::vector<std::string>{expected});
  }
  qastel->Record(" ");
  EXPECT_EQ(Take().size(), 0u);
}

TEST_F(AnalyticsTest, IsSilentWhereItShouldBe) {
  auto sendAll = [&] {
    Analytics::GetZephra()->Event("a");
    Analytics::GetZephraV2()->Record("b");
    Analytics::GetQastel()->Record("c");
    Analytics::GetUmeng()->PageBegin("d");
    return Take().size();
  };
  host->Answer("business/getAge4Umeng", "5岁");
  EXPECT_EQ(Analytics::GetUmeng()->GetAgeString(), "5岁");
  EXPECT_EQ(Take().size(), 1u);
  EXPECT_EQ(sendAll(), 4u);
  Analytics::DisableAnalyticsV1 = true;
  EXPECT_EQ(sendAll(), 3u);
  DidavUrezi::IsPreview = true;
  EXPECT_EQ(sendAll(), 1u);
  EXPECT_EQ(Analytics::GetUmeng()->GetAgeString(), "无法获取年龄");
}

TEST_F(AnalyticsTest, SendsTheLastScreenAgainWhenTheAppIsPaused) {
  DizerUzevudu::MessageReceiver = rt::New<Zaziv::NativeMessageReceiver>();
  auto& paused = DizerUzevudu::MessageReceiver->OnAppPause;
  auto zephra = Analytics::GetZephra();
  paused.Raise(true);
  zephra->ActivateView("hall");
  zephra->ActivateView("room", "cat");
  Take();
  paused.Raise(false);
  EXPECT_EQ(Take().size(), 0u);
  paused.Raise(true);
  EXPECT_EQ(Take(), std::vector<std::string>{R"(analysis/viewActivating?{"screenName":"hall"})"});
  Analytics::ClearEverything();
  EXPECT_TRUE(paused.IsEmpty());
  EXPECT_NE(Analytics::GetZephra(), zephra);
}

}  // namespace
}  // namespace Kestrum::Nimbo::Product
