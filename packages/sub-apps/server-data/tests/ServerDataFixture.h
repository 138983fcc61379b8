/*
 * Stands in for a sub-app's host in tests: each base/getRequest call is noted in `asked` and
 * answered from `replies`, and the answer comes back as a native plugin event. A test fills
 * `replies` before the code under test asks, then reads `asked` to see what went out.
 */
#pragma once
#include "engine/device/Device.h"
#include "engine/tasks/Threads.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DizerUzevudu.h"
#include "services/product/ProductGlobal.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/sys/Perf.h"
#include "stand-ins/ScriptedHost.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/tests/SubAppFolders.h"
#include "tests/support/HttpServer.h"

namespace test {

struct Phone : Device {
  RT_LOCAL_OBJECT(Phone, Device)
  std::string GetLastLanguage() override { return lastLanguage; }
  int32_t GetFreeDiskSpace() override { return freeMegabytes; }
  std::string lastLanguage = "en";
  int32_t freeMegabytes = 1000;
};

// An app whose host asks the business server for it: `replies` has the answers' data by the last part of the address,
// and an answer of "" is a refusal.
class ServerDataFixture : public SubAppFolders {
 protected:
  ServerDataFixture() {
    rt::HostApp::Set(host);
    host->AnswerWith("base/getRequest", [this](const std::string& request) {
      const std::string url = rt::ScriptedHost::ReadArgument(request, "url");
      asked.emplace_back(url, rt::ScriptedHost::ReadArgument(request, "get_params"));
      // The key is what follows the last slash: ".../a/list" looks up "list". Without a slash,
      // rfind gives npos and npos + 1 is 0, so the whole address is the key. An address with no
      // prepared reply gets an empty string from operator[] and is therefore refused.
      return Reply(request, replies[url.substr(url.rfind('/') + 1)]);
    });
    Kestrum::Zaziv::DizerUzevudu::InitNativeHandler();
    Kestrum::Zaziv::Core3D::CoreObject::Initialize();
    ZQV::Impl::ModuleSteps::AddStarts();
    ZQV::Sys::SetInstance(rt::Ref<ZQV::Sys::IInfo>(phone));
    Kestrum::Nimbo::Product::ProductGlobal::Initialize();
    App::Main::SubAppDataHelper::ForceUseX4();
    rt::Device::Get().reachability = rt::NetworkReachability::Local;
  }
  // The cleanup comes first, while the scripted host is still installed.
  ~ServerDataFixture() override {
    ZQV::Impl::Cleaner::Execute();
    rt::HostApp::Set(nullptr);
  }
  // Brings the business server's answer to a request.
  static std::optional<std::string> Reply(const std::string& request, const std::string& data) {
    const std::string answer =
        data.empty() ? R"({"resultCode":"500","resultMessage":"no"})" : R"({"status":1,"data":)" + data + "}";
    // The caller's key becomes the field that holds the answer: key 7 and data [1] give
    // {"7":{"status":1,"data":[1]}}.
    const std::string message = "{\"" + rt::ScriptedHost::ReadArgument(request, "callback_key") + "\":" + answer + "}";
    rt::PostToMainThread(
        [message] { rt::ScriptedHost::Send("NativePluginEventHandler", "SERVER_DATA_EXCHANGE_CALLBACK", message); });
    return "";
  }

  rt::Ref<Phone> phone = rt::New<Phone>();
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  std::map<std::string, std::string> replies;
  std::vector<std::pair<std::string, std::string>> asked;  // addresses and parameters
};

}  // namespace test
