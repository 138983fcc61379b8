#include "engine/core/Log.h"
#include "engine/device/Device.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "stand-ins/PackStore.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

namespace gad_test {
namespace {

using Kestrum::Zaziv::Natives::RoutingProtocol;
using rt::PackStore;

class PackStoreTest : public testing::Test {
 protected:
  PackStoreTest() {
    rt::HostApp::Set(app);
    store->Offer("s1.pond-x", pack);
  }
  ~PackStoreTest() override {
    rt::HostApp::Set(nullptr);
    rt::Device::Get() = {};
  }
  // "state progress errorCode", after the order.
  std::string Ask(const std::string& order = "getFullDownloadInfo", const std::string& key = "s1_pond_x") {
    const std::string answer = RoutingProtocol::Invoke("kestrum://bundle/" + order, {{"key", key}}).data.value();
    auto read = [&](const char* name) { return rt::ScriptedHost::ReadArgument(answer, name); };
    if (read("state") != "-1") EXPECT_EQ(read("totalSize"), "5");
    return read("state") + " " + read("progress") + " " + read("errorCode");
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempFolder folder;
  const PackStore::Pack pack{{{"a.txt", {1, 2}}, {"res#lang_en/b.txt", {3, 4, 5}}}, 4, true};
  const rt::Ref<rt::ScriptedHost> app = rt::New<rt::ScriptedHost>();
  const rt::Ref<PackStore> store = rt::New<PackStore>(folder / "store", *app);
};

TEST_F(PackStoreTest, APackArrivesInItsTimeAndLiesThereUntilItIsCancelled) {
  EXPECT_EQ(Ask("startDownload", "../other"), "-1 0 0");
  loop.Pass(1);
  EXPECT_EQ(Ask(), "1 0 0");
  Ask("startDownload");
  loop.Pass(1);
  EXPECT_EQ(Ask(), "3 25 0");
  Ask("pauseDownload");
  loop.Pass(5);
  EXPECT_EQ(Ask(), "4 25 0");
  Ask("startDownload");
  loop.Pass(2);
  EXPECT_EQ(Ask(), "3 75 0");
  EXPECT_EQ(store->GetResourceRoot("s1.pond-x"), "");
  loop.Pass(2);
  EXPECT_EQ(Ask(), "5 100 0");
  const std::string root = store->GetResourceRoot("s1.pond-x");
  EXPECT_EQ(rt::File::ReadAllBytes(root + "/res_lang_en/b.txt"), pack.files[1].bytes);
  EXPECT_EQ(Ask("cancelDownload"), "4 0 0");
  EXPECT_FALSE(rt::Directory::Exists(root));
}

TEST_F(PackStoreTest, ItWaitsForWifiAndFailsOnDemand) {
  rt::NetworkReachability& network = rt::Device::Get().reachability;
  store->Fail("s1.pond-x", -10);
  network = rt::NetworkReachability::Carrier;
  Ask("startDownload");
  loop.Pass(9);
  EXPECT_EQ(Ask(), "7 0 0");
  network = rt::NetworkReachability::None;
  EXPECT_EQ(Ask(), "4 0 -6");
  network = rt::NetworkReachability::Local;
  Ask("startDownload");
  loop.Pass(9);
  EXPECT_EQ(Ask(), "4 50 -10");
  Ask("startDownload");
  loop.Pass(2.1);
  EXPECT_EQ(Ask(), "5 100 0");
}

}  // namespace
}  // namespace gad_test
