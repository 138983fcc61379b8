/*
 * Tests how the scripted host reads arguments, and how it records extra methods and checks the
 * calling thread.
 */
#include <thread>

#include "engine/core/Exception.h"
#include "stand-ins/ScriptedHost.h"

namespace rt {
namespace {

using Lines = std::vector<std::string>;

TEST(ScriptedHost, ReadsArgumentsAsTextsAndAsValuesAlike) {
  // "place" is missing from the first text and null in the second; both must read as "".
  for (const char* arguments : {R"({"kind":"3","isForce":"True"})", R"({"kind":3,"isForce":true,"place":null})"}) {
    EXPECT_EQ(ScriptedHost::ReadArgument(arguments, "kind"), "3");
    EXPECT_EQ(ScriptedHost::ReadArgument(arguments, "isForce"), "True");
    EXPECT_EQ(ScriptedHost::ReadArgument(arguments, "place"), "");
  }
}

TEST(ScriptedHost, RecordsOtherMethodsAndRefusesThreadsThatAreNotAttached) {
  auto host = New<ScriptedHost>();
  // No answer is set yet, so the call fails as for a method that the app lacks.
  EXPECT_THROW(host->CallStatic(ScriptedHost::kClass, "isTablet", {}), MissingMemberException);
  host->AnswerMethod("isTablet", [](const std::vector<Box>& arguments) { return arguments[0].Get<int>() >= 7; });
  auto isTablet = [&] { return host->CallStatic(ScriptedHost::kClass, "isTablet", {10}).Get<bool>(); };
  // The main thread needs no attaching, so the check takes a second thread. It is joined before
  // the records are read.
  std::thread([&] {
    EXPECT_THROW(isTablet(), InvalidOperationException);
    host->AttachThread();
    EXPECT_TRUE(isTablet());
    host->DetachThread();
    EXPECT_THROW(isTablet(), InvalidOperationException);
  }).join();
  // The two refused calls leave no trace; only the one made while attached is recorded.
  EXPECT_EQ(host->GetCalls("isTablet"), Lines{"[10]"});
  EXPECT_FALSE(host->GetCalls().at(0).isMainThread);
}

}  // namespace
}  // namespace rt
