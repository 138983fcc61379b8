/*
 * Runs whole downloads against a simulated store and host, and checks the files, errors and
 * analytics records that result. The fixture switches delivery on, lets FindInstalledPack ask the
 * store, adds a Module that notes completed ids and offers the pack s1.pond. The tests then move
 * the loop on, by a given time or through Finish, which waits for a download's outcome.
 */
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "foundation/union/natives/RouteAsync.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/request/Request.h"
#include "stand-ins/PackStore.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"
#include "sub-apps/server-data/tests/ServerDataFixture.h"

namespace gad_test {
namespace {

using rt::New;
using Tovu::E3D::GoogleGAD::GoogleAssetDelivery;
using Tovu::E3D::GoogleGAD::GoogleAssetDeliveryModule;
using Download = rt::Ref<Tovu::E3D::GoogleGAD::GoogleAssetDownloadInfo>;

struct Module : rt::Object, Tovu::E3D::GoogleGAD::IGoogleAssetDeliveryModule {
  RT_LOCAL_OBJECT(Module, IGoogleAssetDeliveryModule)
  explicit Module(int32_t priority, std::string folder = "") : priority(priority), folder(std::move(folder)) {}
  int32_t GetPriority() const override { return priority; }
  bool CanHandle(const std::string& id) const override { return id != "stray"; }
  std::string GetTargetDirectory(const std::string& id) override { return folder + "/" + id; }
  rt::Task<> OnPackageDownloadComplete(std::string id, rt::CancelToken) override {
    // The flag clears itself, so only the next completion fails and the retry after it can
    // succeed.
    if (std::exchange(fails, false)) throw rt::IOException("no room");
    completed.push_back(id);
    co_return;
  }
  int32_t priority;
  std::string folder;
  bool fails = false;
  std::vector<std::string> completed;
};

class DeliveryTest : public test::ServerDataFixture {
 protected:
  DeliveryTest() {
    rt::BuildConstants::Get().hasAssetDelivery = true;
    // The delegate is static and can outlast the fixture, so it holds its own reference to the
    // store instead of using this.
    GoogleAssetDelivery::FindInstalledPack = [store = store](const std::string& id) {
      return store->GetResourceRoot(id);
    };
    GoogleAssetDeliveryModule::AddModule(module);
    Offer("s1.pond");
  }
  void Offer(const std::string& id, double seconds = 4.5) {
    const std::string top = GoogleAssetDelivery::ConvertId(id);
    // The two files have 1 and 2 bytes, a total of 3. They lie in a folder of the pack's own name,
    // so the download's step into such an inner folder is covered as well.
    store->Offer(id, {{{top + "/a.txt", {'a'}}, {top + "/res#lang_en/b.txt", {'b', 'b'}}}, seconds, true});
    GoogleAssetDelivery::AssetsInfo.push_back({id, "1.0.0", "on-demand"});
  }
  // The error's message, or "done".
  std::string Finish(const Download& download) {
    EXPECT_TRUE(loop.RunUntil([&] { return download->IsDone(); }, 6000));
    // A download can be done before Run has wound up, and one more step gives it time to.
    loop.Step();
    return download->GetException() ? rt::MessageOf(download->GetException()) : "done";
  }
  std::string LastRecord() {
    Kestrum::Zaziv::Natives::RouteAsync::Destory();
    // The record is JSON inside a text. Without the backslashes its members can be searched for as
    // plain text.
    return rt::Replace(host->GetCalls("analysis/qastelRecordEvent").back(), "\\", "");
  }

  const rt::Ref<rt::PackStore> store = New<rt::PackStore>(Folder() / "cache/store", *host);
  const rt::Ref<Module> module = New<Module>(0, Data("packs"));
};

TEST_F(DeliveryTest, APackArrivesOnceHoweverManyAskForIt) {
  // The download has to replace this file, so the check below expects "a" and not "older".
  Folder().Write("data/packs/s1.pond/a.txt", "older");
  const Download download = GoogleAssetDelivery::StartDownload("s1.pond");
  // Both ids have the same store form, so they share one download.
  EXPECT_TRUE(GoogleAssetDelivery::StartDownload("s1_pond") == download);
  // The download is running already, so this must not order the pack again.
  download->Start({});
  int completions = 0;
  download->OnComplete.Add([&] { ++completions; });
  loop.Pass(3);
  // The order goes out at 0.5 s and the host is first asked 2 s after it, at 2.5 s. The next look
  // comes at 3.5 s, so the progress is still 2 / 4.5, or 0.44.
  EXPECT_NEAR(download->GetProgress(), 0.44, 0.02);
  EXPECT_EQ(Finish(download), "done");
  EXPECT_EQ(completions, 1);
  EXPECT_EQ(host->GetCalls("bundle/startDownload").size(), 1u);
  EXPECT_EQ(Text("packs/s1.pond/a.txt") + Text("packs/s1.pond/res#lang_en/b.txt"), "abb");
  EXPECT_EQ(module->completed, std::vector<std::string>{"s1.pond"});
  // This asks about the store's copy, which is removed once the files have been moved.
  EXPECT_FALSE(GoogleAssetDelivery::IsInstalled("s1.pond"));
  // The host is asked about 2, 3, 4 and 5 s after the order. The pack takes 4.5 s, so the last
  // look finds it complete, and a little over 5 s is rounded up to 6.
  EXPECT_NE(
      LastRecord().find(R"("id":"s1.pond","bundleType":"on-demand","totalSize":3,"duration":6,"eventType":"SUCCESS")"),
      std::string::npos)
      << LastRecord();
}

TEST_F(DeliveryTest, EveryFailureIsToldAndTheNextDownloadSucceeds) {
  rt::NetworkReachability& network = rt::Device::Get().reachability;
  // This only builds the action. The host's answer is changed when the loop below calls it.
  auto answer = [&](const char* data) { return [this, data] { host->Answer("bundle/getFullDownloadInfo", data); }; };
  // Each case pairs something that goes wrong with the message it must lead to. In the last one
  // the progress rises once to 9 and then stands still until the time is up.
  const std::pair<std::function<void()>, std::string> cases[] = {
      {[&] { store->Fail("s1.pond", -10); }, "[InternalError] -10"},
      {[&] { network = rt::NetworkReachability::None; }, "[NetworkError] 网络被关闭"},
      {[&] { network = rt::NetworkReachability::Carrier; }, "等待wifi下载"},
      {[&] { module->fails = true; }, "no room"},
      {[&] { host->Fail("bundle/getFullDownloadInfo", 0); }, "[InternalError] 下载信息路由请求失败"},
      {answer("[1]"), "[InternalError] 无法解析路由数据：[1]"},
      {answer(R"({"state":3})"), "[InternalError] -1"},
      {answer(R"("{\"state\":-1,\"errorCode\":0}")"), "[InternalError] 不支持的下载"},
      {answer(R"({"state":-7,"errorCode":0})"), "[InternalError] 不支持的下载"},
      {answer(R"({"state":4,"errorCode":0})"), "[ContentIncomplete] The store has ended the download."},
      {answer(R"({"state":5,"errorCode":0})"), "[StorageIOError] GAD下载好的包找不到资源路径"},
      {answer(R"({"state":3,"progress":9,"errorCode":0})"), "[Timeout] The operation was canceled."},
  };
  for (const auto& [spoil, message] : cases) {
    spoil();
    EXPECT_EQ(Finish(GoogleAssetDelivery::StartDownload("s1.pond")), message);
    EXPECT_NE(LastRecord().find(R"("eventType":"ERROR")"), std::string::npos) << message;
    network = rt::NetworkReachability::Local;
    store->AnswerRoutes(*host);
    // With the network and the routes restored, a failure must leave nothing that blocks the next
    // try. After "no room" the store's pack has already been emptied, so it has to be dropped and
    // fetched again.
    EXPECT_EQ(Finish(GoogleAssetDelivery::StartDownload("s1.pond")), "done") << message;
  }
}

TEST_F(DeliveryTest, APackThatWasMovedOnlyInPartIsFetchedAnew) {
  // A file has the name of a folder that the pack needs, so b.txt can't be moved, while a.txt may
  // already be gone from the store.
  Folder().Write("data/packs/s1.pond/res#lang_en", "a file in the way");
  EXPECT_NE(Finish(GoogleAssetDelivery::StartDownload("s1.pond")), "done");
  rt::Directory::Delete(Data("packs/s1.pond"));  // as the next start does with a broken game
  EXPECT_EQ(Finish(GoogleAssetDelivery::StartDownload("s1.pond")), "done");
  // Both files are there only if the pack was fetched again, not if its remainder was used.
  EXPECT_EQ(rt::Directory::GetFiles(Data("packs/s1.pond"), "*", rt::Directory::Search::AllBelow).size(), 2u);
}

TEST_F(DeliveryTest, ItCanBeStoppedOrCancelledAtAnyTimeAndAskedForAgainAtOnce) {
  // The first two times lie before the order at 0.5 s, the third between the order and the first
  // look at 2.5 s, and the last after that look.
  for (double seconds : {0.0, 0.3, 1.0, 3.0}) {
    for (bool byToken : {false, true}) {
      auto source = New<rt::CancelSource>();
      const Download download = GoogleAssetDelivery::StartDownload("s1.pond", source->GetToken());
      loop.Pass(seconds);
      byToken ? source->Cancel() : download->Stop();
      // Stop ends the download within the call, but a cancelled token takes effect only when the
      // polling wakes up.
      if (byToken) loop.Step();
      EXPECT_TRUE(download->IsDone() && ZQV::IsCancelledDownload(download->GetException())) << seconds;
      // This is asked for before the first download has wound up. The two must not disturb each
      // other, and the first must still send its record.
      const Download next = GoogleAssetDelivery::StartDownload("s1.pond");
      loop.Step();
      EXPECT_NE(LastRecord().find(R"("eventType":"CANCEL")"), std::string::npos);
      EXPECT_EQ(Finish(next), "done");
    }
  }
}

TEST_F(DeliveryTest, ModulesAndSwitchesDecideWhatCanBeHad) {
  const auto first = New<Module>(5), second = New<Module>(9), third = New<Module>(5);
  // Priorities 5, 9 and 5 join the fixture's 0 and give 9, 5, 5, 0, with equal ones in the order
  // of adding. The second adding of the first module is ignored.
  for (const auto& added : {first, second, third, first}) GoogleAssetDeliveryModule::AddModule(added);
  EXPECT_TRUE(GoogleAssetDeliveryModule::GetModules() ==
              (std::vector<GoogleAssetDeliveryModule::Module>{second, first, third, module}));
  EXPECT_EQ(GoogleAssetDelivery::ConvertId("app.10012-x好"), "app_10012_x好");
  EXPECT_THROW(GoogleAssetDelivery::StartDownload("stray"), rt::ArgumentException);
  // A module takes this id, but the store has no such pack. The result is a failed download,
  // whereas an id without a module throws.
  EXPECT_EQ(Finish(GoogleAssetDelivery::StartDownload("s2.x")),
            "[OptionNotSupported] 子包：s2_x不支持使用GoogleAssetDelivery下载");
  // The list has the store's form of the id, and the question below uses the other one. Only the
  // channel set next makes the answer true.
  GoogleAssetDelivery::InstallTimeAssetsInfo = {{"s1_pond", "1", "install-time"}};
  EXPECT_FALSE(GoogleAssetDelivery::IsInstallDownload("s1.pond"));
  phone->channel = "A005";
  EXPECT_TRUE(GoogleAssetDelivery::IsInstallDownload("s1.pond"));
  GoogleAssetDelivery::SetForceDownloadByGAD(true);
  rt::BuildConstants::Get().hasAssetDelivery = false;
  // The forced mode was switched on above, yet it counts for nothing while delivery is off.
  EXPECT_FALSE(GoogleAssetDelivery::CanDownload("s1.pond") || GoogleAssetDelivery::GetForceDownloadByGAD());
}

TEST_F(DeliveryTest, TheScriptInstallsWhatTheStoreHasFetchedByItself) {
  // No module takes "stray", which is queued first, so this also shows that a failing pack doesn't
  // hold up the next.
  for (const char* id : {"stray", "s2.cove"}) {
    // With no time to take, the packs are complete at once. Ordering them by route, past
    // StartDownload, makes them look fetched by the store itself.
    Offer(id, 0);
    for (const char* order : {"startDownload", "getFullDownloadInfo"})
      ZQV::Request::Route(std::string("bundle/") + order, {{"key", GoogleAssetDelivery::ConvertId(id)}});
  }
  loop.Run(GoogleAssetDelivery::CreateScript());
  ASSERT_TRUE(loop.RunUntil([&] { return !module->completed.empty(); }));
  // Five more timer steps would reveal a second installation of the same pack.
  loop.Pass(5);
  EXPECT_EQ(module->completed, std::vector<std::string>{"s2.cove"});
  EXPECT_TRUE(log.Contains("CheckGADInstalled failed from id: stray"));
}

}  // namespace
}  // namespace gad_test
