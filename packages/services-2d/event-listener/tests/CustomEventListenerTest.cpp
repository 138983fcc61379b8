#include <gtest/gtest.h>

#include "engine/lua/LuaEnvironment.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "tests/support/LogCapture.h"

namespace Kestrum::Modules::EventListener {
namespace {

using Bus = CustomEventListener;

struct EventBus : testing::Test {
  Bus::Handler Note(std::string name) {
    return [this, name](const Bus::EventData& data) { heard += name + data.value_or("-") + " "; };
  }
  std::string heard;
  rt::LogCapture log;
};

TEST_F(EventBus, LocalHandlersComeFirstAndDoublesGoTogether) {
  Bus::Handler twice = Note("t");
  Bus::AddEventListener("e", Note("g"), true);
  Bus::AddEventListener("e", twice, false);
  Bus::AddEventListener("e", twice, false);
  Bus::AddEventListener("Other", "e", Note("o"));
  Bus::DispatchEvent("e", std::nullopt);
  EXPECT_EQ(heard, "t- t- g- ");
  EXPECT_TRUE(log.Contains("DispatchEvent e, eventData:null"));

  Bus::RemoveEventListener("e", twice, false);
  EXPECT_FALSE(Bus::HasEventListener("Local", "e"));
  Bus::RemoveEventListener("e", nullptr, true);
  EXPECT_TRUE(Bus::HasEventListener("e"));
  rt::New<Bus>()->ClearGroupHandlers("Other");
  EXPECT_FALSE(Bus::HasEventListener("e"));
}

TEST_F(EventBus, ADispatchCallsThoseItBeganWithUntilOneThrows) {
  Bus::AddEventListener(
      "e", [](const Bus::EventData&) { Bus::Clear(false); }, false);
  Bus::AddEventListener("e", Note("l"), false);
  Bus::AddEventListener(
      "e", [](const Bus::EventData&) { throw rt::IOException(); }, false);
  Bus::AddEventListener("e", Note("g"), true);
  EXPECT_THROW(Bus::DispatchEvent("e", "1"), rt::IOException);
  Bus::DispatchEvent("e", "2");
  EXPECT_EQ(heard, "l1 g2 ");
}

TEST_F(EventBus, APartialResetKeepsTheProtectedGroups) {
  const std::string groups[] = {"Local", "Global", "CommonAction", "Mine"};
  for (const std::string& group : groups) Bus::AddEventListener(group, "e", Note(group));
  rt::New<Bus>()->AddGlobal("Mine");
  rt::New<Bus>()->RemoveGlobal("Global");
  Bus::Clear(false);
  for (const std::string& group : groups) Bus::DispatchEvent(group, "e", "");
  EXPECT_EQ(heard, "CommonAction Mine ");
  Bus::Clear(true);
  EXPECT_FALSE(Bus::HasEventListener("e"));
}

TEST_F(EventBus, AScriptsHandlerEndsWithItsEnvironment) {
  for (int game = 0; game < 2; ++game) {
    const auto lua = rt::New<rt::LuaEnvironment>();
    lua->DoString(R"(
      local bus = Kestrum.Modules.EventListener.CustomEventListener
      heard = 0
      if not bus.HasEventListener('e') then bus.AddEventListener('e', function() heard = heard + 1 end, true) end)");
    Bus::DispatchEvent("e", "");
    EXPECT_EQ(lua->GetGlobals()->Get<int>("heard"), 1);
    lua->Dispose();
    EXPECT_FALSE(Bus::HasEventListener("Global", "e"));
  }
  Bus::Clear(true);
}

}  // namespace
}  // namespace Kestrum::Modules::EventListener
