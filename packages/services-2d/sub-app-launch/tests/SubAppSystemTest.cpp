/*
 * Tests launching, switching and unloading, the forwarding of questions to the manager, and the
 * reading and writing of version records. Shelf plays both loader and preloader and adds a mark to
 * `steps` when a step ends: "?" for an asynchronous load, "+" for a preload and "-" for a release.
 * Manager collects the operations it notes in `asked`. The SubApps2D fixture plugs in a Shelf
 * without a manager, and its loop drives the tasks to their end.
 */
#include <gtest/gtest.h>

#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "engine/text/Json.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::SubAppSys {
namespace {

using Mode = SubAppLaunchMode;

// Knows every sub-app but "none", and takes a tenth of a second for their resources.
class Shelf : public rt::Object, public ISubAppLoader, public ISubAppResPreloader {
  RT_LOCAL_OBJECT(Shelf, ISubAppLoader, ISubAppResPreloader)
  bool IsAsyncLoader() const override { return isAsync; }
  rt::Ref<SubApp> Load(const std::string& id, Mode mode) override { return LoadByPath(id, "/" + id, mode); }
  rt::Task<rt::Ref<SubApp>> LoadAsync(std::string id, Mode mode) override {
    return LoadAsyncByPath(id, "/" + id, mode);
  }
  rt::Ref<SubApp> LoadByPath(const std::string& id, const std::string& path, Mode mode) override {
    auto args = rt::New<SubAppLaunchArgs>();
    args->SetResourceRoot(path);
    args->SetEntries({rt::New<SubAppEntryData>(), rt::New<SubAppEntryData>()});
    args->GetEntries()[1]->resKey = "main";
    // Differs from the key "main" in letter case, so a startup finds the second entry only if the
    // comparison ignores case. The first entry keeps an empty key.
    args->SetEntryResKey("MAIN");
    return id == "none" ? nullptr : rt::New<SubApp>(id, mode, args, nullptr);
  }
  rt::Task<rt::Ref<SubApp>> LoadAsyncByPath(std::string id, std::string path, Mode mode) override {
    // Noted before the id is looked at, so a load of "none" leaves its mark too.
    co_await Note("?" + id);
    co_return LoadByPath(id, path, mode);
  }
  rt::Task<> Preload(rt::Ref<SubApp> subApp) override { return Note("+" + subApp->GetId()); }
  rt::Task<> UnloadAll(rt::Ref<SubApp> subApp) override { return Note("-" + subApp->GetId()); }
  rt::Task<> Note(std::string step) {
    // Waits on scaled time, so at scale 0 a release would hang unless the sub-app resets the scale
    // first. The mark is added after the wait, and `steps` thus shows the order in which steps
    // end.
    co_await rt::Delay(0.1, rt::Clock::Scaled);
    steps += step;
  }
  bool isAsync = false;
  std::string steps;
};

// Notes what it is asked, and says yes.
class Manager : public rt::Object, public ISubAppManager {
  RT_LOCAL_OBJECT(Manager, ISubAppManager)
  using Text = const std::string&;
  std::string GetProjectCode() override { return ""; }
  std::string GetResourceRoot() override { return "/"; }
  bool GetIsTestMode() override { return false; }
  void SetIsTestMode(bool) override {}
  std::string GetSubAppResourceRoot(Text id) override { return "/" + id; }
  // Makes SubAppSystem fall back to its own default although a manager is present.
  std::optional<std::string> LoadVersion(Text) override { return std::nullopt; }
  // One byte short of 3 MB, to show that the size in MB is rounded down.
  int GetModuleSizeByte(Text) override { return (3 << 20) - 1; }
  // __func__ gives the name of the operation that was really reached, so a question sent to the
  // wrong one shows up in `asked`.
  void Delete(Text id) override { Note(__func__, id); }
  void DeleteTemp(Text id) override { Note(__func__, id); }
  void DeleteByPath(Text path) override { Note(__func__, path); }
  bool IsInstalled(Text id) override { return Note(__func__, id); }
  bool IsInstalledByPath(Text path) override { return Note(__func__, path); }
  // Notes the call first and then answers with the flag, which shows that isToast was passed on.
  bool CheckMD5(Text id, bool isToast) override { return Note(__func__, id) && isToast; }
  bool CheckVersion(Text id, bool isToast) override { return Note(__func__, id) && isToast; }
  bool IsBuildInModule(Text id) override { return Note(__func__, id); }
  bool IsForceValid(Text id) override { return Note(__func__, id); }
  rt::Task<bool> NeedsUpdate(std::string id) override { co_return Note(__func__, id); }
  rt::Task<bool> NeedsUpdateByPath(std::string path) override { co_return Note(__func__, path); }
  rt::Ref<ISubAppDownloadDetail> Download(Text id) override {
    Note(__func__, id);
    return nullptr;
  }
  bool Note(Text operation, Text subject) {
    asked += operation + ":" + subject + " ";
    return true;
  }
  std::string asked;
};

struct SubApps2D : testing::Test {
  SubApps2D() {
    // Assigns the whole shell, so there is no manager until a test sets one.
    SubAppSystem::Configure([this](SubAppSystem::IOCShell& shell) { shell = {shelf, shelf, nullptr}; });
  }
  rt::Ref<SubApp> Launch(std::string id, Mode mode = Mode::Single) {
    return loop.Run(SubAppSystem::LaunchAsync(id, mode));
  }
  // Joins the ids in list order, so one text checks both what is loaded and in which order.
  static std::string Loaded() {
    std::string ids;
    for (const auto& subApp : SubAppSystem::GetLoadedSubApps()) ids += subApp->GetId();
    return ids;
  }
  rt::TestLoop loop;
  rt::Ref<Shelf> shelf = rt::New<Shelf>();
};

TEST_F(SubApps2D, ASwitchUnloadsTheOtherSingleOnesNewestFirst) {
  auto a = Launch("a");
  auto m = Launch("m", Mode::Multiple);
  Launch("b");
  auto c = Launch("c");
  // The loader gives null for this id, so nothing is listed or preloaded, and no mark of it
  // appears in `steps` below.
  EXPECT_FALSE(Launch("none"));
  // The launch has already moved c to Starting, so this call does nothing: `steps` has a single
  // "+c".
  loop.Run(c->StartupAsync());
  EXPECT_EQ(c->entry->resKey, "main");
  EXPECT_EQ(c->GetEntry(" "), c->GetLaunchArgs()->GetEntries()[0]);

  // A Multiple target unloads nothing, so all four stay in the order of their creation.
  loop.Run(SubAppSystem::TrySwitch(m));
  EXPECT_EQ(Loaded(), "ambc");
  // Stops the clock on which Shelf waits. The switch below can end only because the first unload
  // sets the scale back to 1.
  rt::Time::SetTimeScale(0);
  loop.Run(SubAppSystem::TrySwitch(c));
  EXPECT_EQ(rt::Time::GetTimeScale(), 1) << "the time that one has stopped goes on";
  // After the four preloads b goes before a, the newest first. The Multiple m and the target c
  // have no "-" mark.
  EXPECT_EQ(shelf->steps, "+a+m+b+c-b-a");
  EXPECT_EQ(Loaded(), "mc");
  // The first switch to c has unloaded a. The check throws before the current sub-app is changed,
  // so c is still current afterwards.
  EXPECT_THROW(loop.Run(SubAppSystem::TrySwitch(a)), rt::InvalidOperationException);
  EXPECT_EQ(SubAppSystem::GetCurrentSubApp(), c);
}

TEST_F(SubApps2D, ASwitchSurvivesTheListBeingClearedUnderIt) {
  Launch("a");
  Launch("b");
  // Gets as far as the release of b and waits there, with a still to come in its copied list.
  rt::Task<> switching = SubAppSystem::TrySwitch(Launch("c"));
  SubAppSystem::Clear();
  EXPECT_EQ(Loaded(), "");
  loop.Run(switching);
  // Clear does not wait for its releases, so they get time to end before the marks are counted.
  loop.Pass(1);
  // One "+a" and one "-a", the latter from Clear. If the switch did not look at the list again, it
  // would release a once more and the count would be 3.
  EXPECT_EQ(std::ranges::count(shelf->steps, 'a'), 2);
}

TEST_F(SubApps2D, AnOvertakenSwitchLeavesTheTargetOfTheLaterOne) {
  auto a = Launch("a");
  Launch("b");
  // Waits in the release of b while the next switch makes a the current one and unloads c.
  rt::Task<> first = SubAppSystem::TrySwitch(Launch("c"));
  loop.Run(SubAppSystem::TrySwitch(a));
  loop.Run(first);
  // The first switch still meets a in its copied list and leaves it alone because it is now
  // current. Without that check nothing would stay loaded.
  EXPECT_EQ(Loaded(), "a");
}

TEST_F(SubApps2D, EachQuestionReachesItsOwnOperationOfTheManager) {
  auto manager = rt::New<Manager>();
  // Sets just the manager; the Shelf from the fixture stays in place.
  SubAppSystem::Configure([&](SubAppSystem::IOCShell& shell) { shell.subAppManager = manager; });
  SubAppSystem::Delete("a");
  SubAppSystem::DeleteTemp("b");
  SubAppSystem::DeleteByPath("c");
  EXPECT_FALSE(SubAppSystem::Download("d"));
  EXPECT_TRUE(SubAppSystem::IsInstalled("e") && SubAppSystem::IsInstalledByPath("f") &&
              SubAppSystem::CheckMD5("g", true) && !SubAppSystem::CheckVersion("h", false) &&
              SubAppSystem::IsBuildInModule("i") && SubAppSystem::IsForceValid("j") &&
              loop.Run(SubAppSystem::NeedsUpdate("k")) && loop.Run(SubAppSystem::NeedsUpdateByPath("l")));
  EXPECT_EQ(manager->asked,
            "Delete:a DeleteTemp:b DeleteByPath:c Download:d IsInstalled:e IsInstalledByPath:f CheckMD5:g "
            "CheckVersion:h IsBuildInModule:i IsForceValid:j NeedsUpdate:k NeedsUpdateByPath:l ");
  EXPECT_EQ(SubAppSystem::GetSubAppResourceRoot("a"), "/a");
  EXPECT_EQ(SubAppSystem::LoadVersion("a"), "0.0.0");
  // 3145727 bytes divided by 1048576 and rounded down.
  EXPECT_EQ(SubAppSystem::GetModuleSizeMB("a"), 2);
}

TEST_F(SubApps2D, ByPathLeavesBreadcrumbsAndUnloadsByPath) {
  std::string crumbs;
  // Keeps the end of each line from its last space on, so "LaunchAsyncByPath: 111" adds " 111".
  Log::LogManager::GetDefault()->AddCrashReportMessageReceived(
      [&](int, const std::string& line) { crumbs += line.substr(line.rfind(' ')); });
  shelf->isAsync = true;
  loop.Run(SubAppSystem::LaunchAsyncByPath("a", "/x", Mode::Single));
  loop.Run(SubAppSystem::LaunchAsyncByPath("none", "/y", Mode::Single));
  // The second launch gets no sub-app and so leaves 113 in place of 112. This is checked before
  // the unloads because GetSubAppByPath writes a crumb of its own.
  EXPECT_EQ(crumbs, " 111 112 222 111 113 222");
  EXPECT_FALSE(SubAppSystem::UnloadByPath("/y"));
  rt::Task<bool> unloading = SubAppSystem::UnloadAsyncByPath("/x");
  // The release is still waiting, and the sub-app leaves the list only after it.
  EXPECT_EQ(Loaded(), "a");
  EXPECT_TRUE(loop.Run(unloading));
  // The list is empty by now, so the text is `steps` alone: load and preload of a, the load that
  // gave nothing, and the release of a.
  EXPECT_EQ(Loaded() + shelf->steps, "?a+a?none-a");
}

TEST(SubAppSystem2D, WithoutServicesLaunchesFailAndQuestionsGetDefaults) {
  rt::LogCapture log;
  // Returns normally although there is no loader: the exception stays in the task and is logged
  // during the call, without a loop to run it.
  SubAppSystem::Launch("a", Mode::Single);
  EXPECT_TRUE(log.Contains("[ERROR] SubAppSystem - NullReferenceException: 请提前设置好SubAppLoader"));
  EXPECT_EQ(SubAppSystem::LoadVersion("a"), "0.0.0");
  EXPECT_FALSE(SubAppSystem::NeedsUpdate("a").GetResult());
  EXPECT_FALSE(SubAppSystem::Download("a"));
}

TEST(SubAppVersionInfo2D, ReadsBothLayouts) {
  // The expected text is version, revision and lowest main version. The second case has no
  // `revision`, so its `version` is passed over. The empty text gives three empty fields, which
  // leaves just the two spaces.
  for (auto [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
           {R"({"version":"2.1.0","revision":"7","VersionCode":"1.0.0"})", "2.1.0 7 0.0.0"},
           {R"({"version":"2.1.0","VersionCode":"1.0.0","Revision":"3","LowestMainVersion":"9.1"})", "1.0.0 3 9.1"},
           {R"({"KeyHashs":null})", "0.0.0 -1 0.0.0"},
           {"", "  "}}) {
    auto info = SubAppVersionInfo::FromJson(text);
    EXPECT_EQ(info->VersionCode + " " + info->Revision + " " + info->LowestMainVersion, expected);
  }
  // The text breaks off inside a string, which must throw and not pass for an empty record.
  EXPECT_THROW(SubAppVersionInfo::FromJson(R"({"VersionCode":"1.)"), rt::FormatException);
}

TEST(SubAppVersionInfo2D, IsWrittenInOrderAndReadBackAsComplete) {
  // Not complete and forced valid, the opposite of what FromJson gives, so the checks after
  // reading back show that both values in the text are overruled.
  auto info = rt::New<SubAppVersionInfo>("1.2", "", "", true, 0, 1);
  EXPECT_FALSE(info->SetMD5("base", "x"));
  // The second call replaces "x" in place, so the written list has one entry for "base".
  EXPECT_TRUE(info->SetMD5("base", "y"));
  const std::string text = rt::ToJson(info);
  EXPECT_EQ(text,
            R"({"VersionCode":"1.2","LowestMainVersion":"0.0.0","DimensionID":"","Revision":"-1",)"
            R"("IsBuildInModule":true,"IsDownloadDone":0,"KeyHashs":[{"Key":"base","FileHash":"y"}],"ForceValid":1})");
  auto read = SubAppVersionInfo::FromJson(text);
  EXPECT_EQ(read->GetMD5("base") + read->GetMD5("en"), "y");
  EXPECT_TRUE(read->IsDownloadDone && read->IsForceUpdate() && !read->IsForceValid());
  // The same text read by the other function keeps its 0.
  EXPECT_EQ(SubAppVersionInfo::FromJsonWithDownloadState(text)->IsDownloadDone, 0);
}

}  // namespace
}  // namespace Kestrum::SubAppSys
