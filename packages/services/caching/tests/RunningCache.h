#pragma once
#include "engine/crypto/Bytes.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services/caching/CacheItemKinds.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/fidi/FiDi.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace test {

// The URL cache with the services under it, and a server.
class RunningCache : public testing::Test {
 protected:
  using NimboCaching = ::Kestrum::Nimbo::Caching::NimboCaching;

  RunningCache() {
    rt::SceneManager::Reset();
    ZQV::Impl::ModuleSteps::AddStarts();
    ::Kestrum::Zaziv::DidavUrezi::SetAppConfig(rt::New<::Kestrum::Zaziv::AppConfig>());
    ZQV::FiDi::Initialize();
    ::Kestrum::Zaziv::Core3D::CoreObject::Initialize();
    Restart();
  }
  ~RunningCache() override {
    ::Kestrum::Zaziv::Core3D::CoreToken::ClearEverything();
    loop.Pass(0.2);
    NimboCaching::ClearEverything();
    ZQV::Impl::Cleaner::Execute();
    ZQV::Bootstrapper::ClearEverything();
    ::Kestrum::Zaziv::Core3D::CoreTimer::ClearEverything();
    ::Kestrum::Zaziv::Core3D::CoreObject::ClearEverything();
    ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader::ClearEverything();
    ::Kestrum::Zaziv::DidavUrezi::SetAppConfig(nullptr);
    rt::SceneManager::Reset();
  }

  // Restarts the cache as in the app's next run: only what is on the disk is left.
  static void Restart() {
    ::Kestrum::Zaziv::Core3D::CoreToken::Initialize();
    NimboCaching::ClearEverything();
    NimboCaching::Intiailize(rt::New<::Kestrum::Nimbo::Caching::DefaultCacheItemFactory>());
  }
  // Returns the address under which the server now gives that content.
  std::string Serve(const std::string& path, rt::ByteView content) {
    server.Answer(path, {.body = std::string(content.begin(), content.end())});
    return server.GetUrl(path);
  }
  // Lets time pass also while a transfer hangs.
  template <class F>
  bool PassUntil(F isOver) {
    for (int step = 0; step < 1000 && !isOver(); ++step) {
      rt::detail::WaitForPost(0.01);
      loop.Step(0.05);
    }
    return isOver();
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  TempAppFolders folders;
  HttpServer server;
};

}  // namespace test
