/*
 * Sends messages as the host would and checks which handlers they reach, in what order, and what a
 * bad one leaves behind. A message enters through ScriptedHost or straight through InvokeCallback,
 * and each handler appends its mark to one shared string, so a single comparison proves both the
 * choice of handlers and their order. The fixture sets up the native handler and the callback
 * tables before each test. Handlers capture the fixture or locals of a test, so they must not be
 * called after these are gone.
 */
#include "engine/core/Describe.h"
#include "engine/device/Screen.h"
#include "engine/modules/ModuleLoader.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/union/DizerUzevudu.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Zaziv::Core3D {
namespace {

using Callbacks = NativeCallbackInterface;
using rt::ScriptedHost;

struct HostCallbacks : testing::Test {
  HostCallbacks() {
    DizerUzevudu::InitNativeHandler();
    Callbacks::Initialize();
  }
  ~HostCallbacks() override { rt::SceneManager::Reset(); }
  // Calls the bridge object's method of that name, as the host does.
  static void Call(const char* name, const char* data = "") {
    ScriptedHost::Send("NativePluginEventHandler", name, data);
  }
  Callbacks::MessageHandler Write(const char* name) {
    return [this, name](const NativeMessage&) { calls += name; };
  }
  // Appends the name, the parameters as text and a space: "T.A:" with "p" gives "T.A:p ".
  // Parameters that are no string add nothing.
  Callbacks::Handler WriteParams(const char* name) {
    return Callbacks::JsonHandler([this, name](const rt::Ref<Brio::KSJsonObject>& params) {
      calls += name + params->AsString().value_or("") + " ";
    });
  }
  rt::LogCapture log;
  rt::TestLoop loop;
  std::string calls;
};

TEST_F(HostCallbacks, ByNameReachTheirHandlers) {
  // A call to the bridge object's LoginCallback arrives under the type "CommonCallback" with the
  // method name as its action.
  Callbacks::AddHandlerAOT("CommonCallback", "LoginCallback",
                           [this](const NativeMessage& message) { calls += "login " + message.params + " "; });
  Callbacks::SetNativeHandler("VERIFY_CALLBACK", [this](const std::string& data) { calls += "verify " + data + " "; });
  // The exception must end in the log and not in the host's call; the count of 1 below also shows
  // that the unheard reward callback raises none.
  Callbacks::SetNativeHandler("OnBackPress", [](const std::string&) { throw rt::Exception("no"); });
  Call("LoginCallback", "7");
  Call("VERIFY_CALLBACK", "ok");
  Call("OnBackPress");
  Call("REWARD_CALLBACK_CLOSE_NAME", "nobody listens");
  EXPECT_EQ(calls, "login 7 verify ok ");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);

  // What the receiver's own handlers do not take comes here as well.
  Callbacks::AddHandler("Game", "tap", Write("tap "));
  // The object name serves as the type and the method name as the action.
  ScriptedHost::SendMessage("Game", "tap", "");
  EXPECT_EQ(calls, "login 7 verify ok tap ");
  // Both payloads carry private data, which must stay out of the log even though the messages
  // themselves are handled.
  Call("UpdateBabyInfoData", R"({"babyID":"4711"})");
  Call("SetupPasswordCallback", R"({"password":"4711"})");
  EXPECT_FALSE(log.Contains("4711"));

  Callbacks::ClearEverything();
  ScriptedHost::SendMessage("Game", "tap", "");
  Callbacks::SetNativeHandler("VERIFY_CALLBACK", nullptr);
  EXPECT_EQ(calls, "login 7 verify ok tap ");
}

TEST_F(HostCallbacks, LetGoOfAGameThatIsMarkedDead) {
  rt::Ref<rt::Module> guest = rt::ModuleLoader::Load(ReadGame("guest"));
  // Start is private to the guest, so it is invoked by name through its type.
  rt::Type::Invoke(*guest->FindType("Guest.AppBehaviour")->Make(), "Start");
  ScriptedHost::SendMessage("Game", "tap", "1");
  // The mark alone must silence the guest's handler, as the guest never removes it.
  SecureActionUtils::SetDead(guest->GetHash(), true);
  ScriptedHost::SendMessage("Game", "tap", "2");
  EXPECT_TRUE(log.Contains("guest: 1"));
  EXPECT_FALSE(log.Contains("guest: 2"));
  // No holders means that the callback tables keep nothing of the guest alive after the unload.
  EXPECT_EQ(rt::ModuleLoader::Unload(guest)->holders, std::vector<std::string>());
  // There is nothing to compare here: the message must simply not run into code that is gone.
  ScriptedHost::SendMessage("Game", "tap", "3");
}

TEST_F(HostCallbacks, AllThirtySixAreThere) {
  int callbacks = 0;
  // Members of other kinds are passed over, and inherited ones are not in the list.
  for (const rt::Member& member : NativeMessageHandler::StaticType().GetOwnMembers())
    callbacks += member.kind == rt::MemberKind::Method;
  EXPECT_EQ(callbacks, 36);
}

TEST_F(HostCallbacks, FoldingTheScreenChangesTheResolution) {
  rt::Screen& screen = rt::Screen::Get();
  // Sends one fold message and returns the resolution that it leaves.
  auto fold = [&](const char* data) {
    Call("FOLD_SCREEN_CHANGE", data);
    return std::pair(screen.width, screen.height);
  };
  screen.SetResolution(1920, 1080, true);
  // The larger side becomes the width and the fraction is dropped: 900.5 by 1600 gives 1600 by
  // 900.
  EXPECT_EQ(fold(R"({"x":900.5,"y":1600})"), std::pair(1600, 900));
  // The same message may also come as two numbers with a bar between them.
  EXPECT_EQ(fold("2000|1000"), std::pair(2000, 1000));
  // No number, an array, text for numbers, a missing y and an empty string each keep 2000 by 1000
  // and log exactly one exception.
  for (const char* bad : {"wide", "[1,2]", R"({"x":"a","y":"b"})", R"({"x":800})", ""}) {
    log.Clear();
    EXPECT_EQ(fold(bad), std::pair(2000, 1000)) << bad;
    EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u) << bad;
  }
}

TEST_F(HostCallbacks, GoThroughThreeTables) {
  EXPECT_TRUE(Callbacks::AddHandlerAOT("T", "A", Write("aot ")));
  // Kept in a variable because the same delegate is offered twice: the second offer is refused, so
  // "again " appears once.
  auto again = Write("again ");
  EXPECT_TRUE(Callbacks::AddHandlerAOT("T", "A", again));
  EXPECT_FALSE(Callbacks::AddHandlerAOT("T", "A", again));
  EXPECT_FALSE(Callbacks::AddHandlerAOT("T", "A", nullptr));
  // Whatever becomes of this throwing handler, those that follow must still be called.
  Callbacks::AddHandler("T", "A", [](const NativeMessage&) { throw rt::Exception("no"); });
  Callbacks::AddHandler("T", "A", Write("hot "));
  // Registered from the most general key to the most exact, the reverse of the order in which they
  // are expected to be called.
  Callbacks::RegisterHandler("*", "*", WriteParams("*.*:"));
  Callbacks::RegisterHandler("*", "A", WriteParams("*.A:"));
  Callbacks::RegisterHandler("T", "*", WriteParams("T.*:"));
  Callbacks::RegisterHandler("T", "A", WriteParams("T.A:"));
  Callbacks::RegisterHandler(
      "T", "A", Callbacks::MessageJsonHandler([this](const NativeMessage& message, const rt::Ref<Brio::KSJsonObject>&) {
        calls += message.action + " ";
      }));
  Callbacks::InvokeCallback({.actionType = "T", .action = "A", .params = "p"});
  // The order is the AOT table, then AddHandler's table, then the registered ones: T.A in order of
  // registration, T.*, *.A and *.* last.
  EXPECT_EQ(calls, "aot again hot T.A:p A T.*:p *.A:p *.*:p ");

  calls.clear();
  // The mark does not silence the registered handlers or the AOT ones, as the two results below
  // show.
  SecureActionUtils::SetDead(rt::Module::Platform().GetHash(), true);
  EXPECT_FALSE(Callbacks::RemoveHandlers("T", "B"));
  // A blank action matches no handler with an exact action, only the two whose action is a star.
  Callbacks::InvokeCallback({.actionType = "T", .action = " ", .params = "p"});
  EXPECT_EQ(calls, "T.*:p *.*:p ");
  calls.clear();
  Callbacks::ClearHandlers();
  Callbacks::InvokeCallback({.actionType = "T", .action = "A"});
  // ClearHandlers empties the other two tables but leaves the AOT handlers in place.
  EXPECT_EQ(calls, "aot again ");
}

TEST_F(HostCallbacks, MayChangeTheTablesWhileTheyAreCalled) {
  auto old = WriteParams("old"), late = WriteParams("late");
  // The handler added here must wait for a later message, so "new " is missing from the first
  // result.
  Callbacks::AddHandlerAOT("T", "A", [&](const NativeMessage&) { Callbacks::AddHandlerAOT("T", "A", Write("new ")); });
  Callbacks::RegisterHandler("T", "A", Callbacks::JsonHandler([&](const rt::Ref<Brio::KSJsonObject>&) {
                               Callbacks::UnRegisterHandler("T", "*", old);
                               Callbacks::RegisterHandler("T", "*", late);
                             }));
  Callbacks::RegisterHandler("T", "*", old);
  // A second registration of the same handler is accepted and called again, hence "old old ".
  Callbacks::RegisterHandler("T", "*", old);
  Callbacks::InvokeCallback({.actionType = "T", .action = "A"});
  // The message finishes with the handlers it began with, although T.* was changed halfway
  // through.
  EXPECT_EQ(calls, "old old ");
  calls.clear();
  Callbacks::InvokeCallback({.actionType = "T", .action = "B"});
  // One removal took away both registrations of old, and late has taken their place.
  EXPECT_EQ(calls, "late ");

  // One that came during a message can leave before the next.
  for (const rt::Action<>& leave : {rt::Action<>([&] { Callbacks::UnRegisterHandler("T", "C", late); }),
                                    rt::Action<>(&Callbacks::ClearHandlers)}) {
    Callbacks::RegisterHandler("T", "B", Callbacks::JsonHandler([&](const rt::Ref<Brio::KSJsonObject>&) {
                                 Callbacks::RegisterHandler("T", "C", late);
                               }));
    // Without this, late would answer C through the star and hide whether its registration under C
    // is gone.
    Callbacks::UnRegisterHandler("T", "*", late);
    Callbacks::InvokeCallback({.actionType = "T", .action = "B"});
    leave();
    calls.clear();
    Callbacks::InvokeCallback({.actionType = "T", .action = "C"});
    EXPECT_EQ(calls, "");
  }

  // An empty action and an empty handler are refused at registration, not when a message comes.
  EXPECT_THROW(Callbacks::RegisterHandler("T", "", old), rt::ArgumentNullException);
  EXPECT_THROW(Callbacks::RegisterHandler("T", "A", Callbacks::JsonHandler()), rt::ArgumentNullException);

  // A message that answers itself without end is stopped, one that clears everything leaves nothing broken.
  Callbacks::ClearHandlers();
  int depth = 0;
  Callbacks::RegisterHandler("T", "loop", Callbacks::JsonHandler([&](const rt::Ref<Brio::KSJsonObject>&) {
                               ++depth;
                               Callbacks::InvokeCallback({.actionType = "T", .action = "loop"});
                             }));
  Callbacks::InvokeCallback({.actionType = "T", .action = "loop"});
  // The handler runs 255 times, nested in itself, before the next call is stopped; the table still
  // works afterwards.
  EXPECT_EQ(depth, 255);
  Callbacks::RegisterHandler("T", "end", Callbacks::JsonHandler([](auto&) { Callbacks::ClearEverything(); }));
  Callbacks::InvokeCallback({.actionType = "T", .action = "end"});
  calls.clear();
  Callbacks::RegisterHandler("T", "A", late);
  Callbacks::InvokeCallback({.actionType = "T", .action = "A"});
  // No "new " comes first, so ClearEverything has emptied the AOT table too, and the tables accept
  // handlers again.
  EXPECT_EQ(calls, "late ");
}

}  // namespace
}  // namespace Kestrum::Zaziv::Core3D
