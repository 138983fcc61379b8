/*
 * Checks cheat entries alone, then the Cheat calls with automation on, then the same calls with a
 * console that describes itself as text. CheatTest sets the shared static state and cleans it
 * after each test. DebugConsoleTest adds the console image and asks the console for its screen by
 * reflection. The expected screens depend on the text format of Describe in the console.
 */
#include "engine/assets/Resources.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/cheat/internal/AutomationCheatProvider.h"
#include "services/zqv/cheat/internal/DebugConsoleCheatProvider.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace cheat_test {
using ::Kestrum::Zaziv::DidavUrezi;
using rt::New;
using rt::Ref;
using ZQV::Cheat;
using Entry = Cheat::Entry;
using Function = Entry::Function;

TEST(CheatEntry, KnowsItsTypeItsValueAndItsFunctions) {
  EXPECT_FALSE(Entry::IntField("a", 5)->Functions.contains(Function::ValueChangeDelta));
  EXPECT_EQ(Entry::IntField("a", 5, {}, false, 5)->Functions.at(Function::ValueChangeDelta), rt::Box(5));
  // A delta of 1.00001 adds no function, so the check allows for a tiny difference.
  EXPECT_FALSE(Entry::FloatField("a", 5, {}, false, 1.00001f)->Functions.contains(Function::ValueChangeDelta));
  auto number = Entry::FloatField("a", 5)->SetValueChangeDelta(2)->SetRangeLimit(1, 9);
  EXPECT_EQ(number->Functions.at(Function::ValueChangeDelta), rt::Box(2));
  EXPECT_EQ(number->Functions.at(Function::LimitRange).Get<Cheat::FunctionRange>().Max, 9);
  // Only number fields have a range; a text, a flag and a button refuse it.
  for (auto& entry : {Entry::StringField("a", "b"), Entry::BoolField("a", true), Entry::Button("a", [] {})})
    EXPECT_THROW(entry->SetRangeLimit(1, 9), rt::NotSupportedException);
  EXPECT_THROW(Entry::Button("a", nullptr), rt::ArgumentNullException);
}

TEST(CheatEntry, TakesValuesOfItsTypeAlone) {
  std::string heard;
  // Each value is followed by a space, and a boxed true reads "True", which gives "True 7 c "
  // below.
  auto note = [&](auto value) { heard += rt::Box(value).ToString() + " "; };
  auto flag = Entry::BoolField("a", false, rt::Action<bool>(note));
  auto integer = Entry::IntField("a", 1, rt::Action<int32_t>(note));
  auto text = Entry::StringField("a", "b", rt::Action<std::string>(note));
  // Text is not parsed, so "true" and "7" are refused, as is an empty box. These give false,
  // whereas the two calls below throw.
  EXPECT_FALSE(flag->SetValue("true") || flag->SetValue({}) || integer->SetValue("7") || integer->SetValue({}));
  // The float is not cut down to 7.
  EXPECT_THROW(integer->SetValue(7.5f), rt::InvalidCastException);
  EXPECT_THROW(text->SetValue(7), rt::InvalidCastException);
  EXPECT_EQ(heard, "");
  EXPECT_TRUE(flag->SetValue(true) && integer->SetValue(7) && text->SetValue("c"));
  EXPECT_EQ(heard, "True 7 c ");
  EXPECT_EQ(integer->Value, rt::Box(7));
  // Float and list fields refuse even a value of their own kind. The missing callback is not the
  // reason: an int field without one takes 5 in GroupsOfOneNameOnTwoTabsAreTwo.
  EXPECT_FALSE(Entry::FloatField("a", 5)->SetValue(6.0f) || Entry::ListOptionsField("a", "b", {"b"})->SetValue("b"));
  EXPECT_FALSE(flag->Press());
}

class CheatTest : public testing::Test {
 protected:
  // Without the automation flag the calls would reach the empty provider, as
  // ClearingKeepsTheProvidersOwnGroup shows by turning it off.
  void SetUp() override {
    ZQV::Impl::ModuleSteps::AddStarts();
    DidavUrezi::AutomationEnabled = true;
    DidavUrezi::SetAppConfig(New<::Kestrum::Zaziv::AppConfig>());
  }
  void TearDown() override {
    ZQV::Impl::Cleaner::Execute();
    DidavUrezi::AutomationEnabled = false;
  }
  // The lambda copies the name, as it outlives the argument. It also holds the fixture's pointer,
  // so a button must not be pressed once the test is gone.
  Ref<Entry> Note(std::string name) {
    return Entry::Button(name, [this, name] { calls += name + " "; });
  }
  rt::LogCapture log;
  std::string calls;
};

TEST_F(CheatTest, AutomaticTestsPressAndSetByName) {
  EXPECT_FALSE(Cheat::GetGroupNIMBO());
  // Removing the default group is no obstacle: the AddCheats below fills "Default" all the same.
  Cheat::RemoveGroup("Default");
  auto coins = Entry::IntField("Coins", 1);
  Cheat::AddCheats({Note("Reload"), Note("reload"), coins});
  // Entry names match in any case and the first match wins: "RELOAD" fits both buttons, yet only
  // "Reload " is noted. Group names are exact, so "default" finds nothing.
  EXPECT_TRUE(Cheat::Invoke("Default", "RELOAD"));
  EXPECT_FALSE(Cheat::Invoke("default", "Reload"));
  EXPECT_FALSE(Cheat::Invoke("Default", "Coins"));
  EXPECT_FALSE(Cheat::SetValue("Default", "Coins", "5"));
  EXPECT_EQ(coins->Value, rt::Box(1));
  EXPECT_EQ(calls, "Reload ");

  auto extra = Note("Extra");
  Cheat::AddCheatGroup("More", {extra});
  // Now coins is in two groups. RemoveCheats below names no group and takes it out of both, so
  // setting it in "Default" fails too.
  Cheat::GetGroup("More")->InsertCheat(coins, 0);
  EXPECT_TRUE(Cheat::Invoke("More", "Extra"));
  Cheat::RemoveCheats({extra, coins});
  EXPECT_FALSE(Cheat::Invoke("More", "Extra") || Cheat::SetValue("Default", "Coins", 5));
}

TEST_F(CheatTest, ClearingKeepsTheProvidersOwnGroup) {
  for (const char* group : {"Automation", "More", "Default"}) Cheat::AddCheatGroup(group, {Note("Go")});
  // Drops the entries of "More" and "Default", while those of "Automation" stay.
  Cheat::Clear();
  EXPECT_TRUE(Cheat::Invoke("Automation", "Go"));
  EXPECT_FALSE(Cheat::Invoke("More", "Go") || Cheat::Invoke("Default", "Go"));
  // The flag counts at each call, not just at the first: the button pressed a moment ago is no
  // longer found.
  DidavUrezi::AutomationEnabled = false;
  EXPECT_FALSE(Cheat::Invoke("Automation", "Go"));
  EXPECT_TRUE(rt::Is<ZQV::Impl::Cheat::EmptyCheatGroup>(Cheat::GetGroup("Automation")));
}

// With a console that shows itself as text.
class DebugConsoleTest : public CheatTest {
 protected:
  // The console image must be in the app folder before the helper is initialized, so the file is
  // written first.
  void SetUp() override {
    CheatTest::SetUp();
    rt::Application::Get().isDebugBuild = true;
    std::vector<uint8_t> image = ReadGame("console");
    folders.Write("app/base.apk/assets/resources/android/com.kestrum.e3d.debug-console.dll.bytes",
                  {(const char*)image.data(), image.size()});
    rt::Resources::Clear();
    ::Kestrum::Zaziv::DizerUzevudu::InitNativeHandler();
    ::Kestrum::Zaziv::Core3D::DebugConsoleHelper::Initialize();
  }
  void TearDown() override {
    CheatTest::TearDown();
    rt::Resources::Clear();
    rt::Application::Get().isDebugBuild = false;
  }
  // The test knows the console by name only. The operations are static, hence the null object, and
  // they must be listed in the console's RT_CLASS to be found.
  rt::Box Ask(const char* operation, std::vector<rt::Box> arguments = {}) {
    const rt::Type* console = rt::Type::Find("Kestrum.E3D.DebugConsole.DebugConsoleUtils");
    return console->FindMethod(operation)->invoke(nullptr, arguments);
  }
  std::string Screen() { return Ask("Describe").ToString(); }
  rt::TestLoop loop;
  test::TempAppFolders folders;
};

TEST_F(DebugConsoleTest, ShowsEntriesThatPeopleUse) {
  std::string heard;
  // The last argument pins the entry, so Coins shows up in both lists below.
  auto coins = Entry::IntField("Coins", 5, rt::Action<int32_t>([&](int32_t value) { heard += std::to_string(value); }),
                               false, 1, true);
  auto song = Entry::ListOptionsField("Song", "a", {"a", "b"});
  Cheat::AddCheats({coins, song, Note("Reload")});
  Cheat::GetGroupNIMBO()->AddCheat(Entry::BoolField("Log", false));
  // A button has no "=". For a list the current value comes first and the choices follow:
  // "Song=a|a|b" is a, out of a and b.
  EXPECT_EQ(Screen(),
            "Options[Default.Coins=5 Default.Song=a|a|b Default.Reload NIMBO.Log=False ] pinned[Default.Coins=5 ]");

  Ask("Use", {"Coins", 7});
  // The property proxy sees that the value is 7 already and does nothing, so heard ends as "78"
  // and not "778".
  Ask("Use", {"Coins", 7});
  Ask("Use", {"Reload", nullptr});
  // The new value shows on the screen without any refresh, because the console reads the entry
  // through its proxy.
  EXPECT_TRUE(Cheat::SetValue("Default", "coins", 8));
  EXPECT_EQ(heard, "78");
  EXPECT_EQ(calls, "Reload ");
  Cheat::RemoveCheat(song);
  EXPECT_EQ(Screen(), "Options[Default.Coins=8 Default.Reload NIMBO.Log=False ] pinned[Default.Coins=8 ]");
  // Takes the pinned option away too, while the NIMBO group keeps its entries.
  Cheat::Clear();
  EXPECT_FALSE(Cheat::Invoke("Default", "Reload"));
  EXPECT_EQ(Screen(), "Options[NIMBO.Log=False ] pinned[]");

  EXPECT_FALSE(Cheat::IsShown());
  Cheat::Show();
  EXPECT_TRUE(Cheat::IsShown());
  Cheat::Hide();
}

TEST_F(DebugConsoleTest, GroupsOfOneNameOnTwoTabsAreTwo) {
  auto provider = New<ZQV::Impl::Cheat::DebugConsoleCheatProvider>();
  provider->AddCheat("Tools", "Game", Note("Win"));
  provider->AddCheats("Tools", "Game", {Entry::IntField("Coins", 1)});
  // "Game" without a tab is another group than "Game" on "Tools".
  EXPECT_FALSE(provider->Invoke("Game", "Win"));
  EXPECT_TRUE(provider->Invoke("Tools", "Game", "Win"));
  EXPECT_TRUE(provider->SetValue("Tools", "Game", "Coins", 5));
  provider->RemoveCheats("Tools", "Game");
  EXPECT_FALSE(provider->Invoke("Tools", "Game", "Win"));
}

TEST_F(DebugConsoleTest, TabsWaitForThePanelToOpen) {
  auto first = Cheat::GetGroup("Hall", "Doors", true);
  // The sort index belongs to the tab, so the second group of "Hall" starts with 3 as well.
  first->SetSortIndex(3);
  auto second = Cheat::GetGroup("Hall", "Lamps", true);
  EXPECT_EQ(second->GetSortIndex(), 3);
  auto open = Note("Open");
  first->AddCheat(open);
  second->AddCheat(Note("Light"));
  // Closing the panel makes the console forget its tabs. The second round proves that they are
  // added again on each opening, with no entry lost or doubled.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Screen(), "Options[] pinned[]");
    Cheat::Show();
    EXPECT_EQ(Screen(), "Options[] pinned[] Hall@3[Doors.Open Lamps.Light ]");
    Cheat::Hide();
  }
  Cheat::Show();
  // With the panel open a change is seen at once.
  second->AddCheat(Note("Dim"));
  EXPECT_EQ(Screen(), "Options[] pinned[] Hall@3[Doors.Open Lamps.Light Lamps.Dim ]");
  second->Clear();
  EXPECT_EQ(Screen(), "Options[] pinned[] Hall@3[Doors.Open ]");
  // With its last entry gone the tab itself disappears, rather than staying as "Hall@3[]".
  Cheat::RemoveCheat(open);
  EXPECT_EQ(Screen(), "Options[] pinned[]");
  Cheat::Hide();

  // The group reference from the start still works after the tab was removed, and the index 3 is
  // kept. The emptied second group adds nothing.
  first->AddCheat(Note("Knock"));
  Cheat::Show();
  EXPECT_EQ(Screen(), "Options[] pinned[] Hall@3[Doors.Knock ]");
  Cheat::Hide();
}

}  // namespace cheat_test
