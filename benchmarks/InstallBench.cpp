/*
 * Measures the installation of a sub-app, the separate steps of unpacking, and the check of large
 * installed files, beside the command line tools unzip and md5sum. Content writes the archives
 * into a folder of its own, and App3D sets up a local server, a catalog and the download queue
 * that lead to them. The benchmarks drive the asynchronous work by running frames of the main loop
 * until it is done. Much of the app's state is global, so App3D puts it back when destroyed, and
 * Content must exist before App3D.
 */
#include <benchmark/benchmark.h>

#include <chrono>

#include "benchmarks/Comparisons.h"
#include "engine/core/Log.h"
#include "engine/crypto/Hash.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/ZipWriter.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"
#include "engine/text/Json.h"
#include "engine/unpacking/ArchiveUnpacker.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloaderBase.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/fidi/FiDi.h"
#include "stand-ins/LocalServer.h"
#include "stand-ins/ScriptedHost.h"
#include "sub-apps/downloads/ModularSuperDownloaderFactory.h"
#include "sub-apps/downloads/queue/SubAppSuperDownloadProvider.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/upkeep/SubAppIntegrityCheck.h"

// Installing a sub-app whose archive holds 2,000 files, from the request to the end, against unzip alone.
namespace {

using namespace App::Main;
using Kestrum::Nimbo::SubAppSys::SubAppDownloadMode;
using Kestrum::Nimbo::SubAppSys::SubAppMan;
using Kestrum::Nimbo::SubAppSys::SuperDownload::DownloadOptions;
using Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadMan;
using Kestrum::Zaziv::DidavUrezi;

// Everything is written below this folder, and Content deletes it at both ends, so two runs at the
// same time would disturb each other.
const std::string kFolder = "/tmp/kestrum-bench-install";

// 2,000 files of 8 KB in 40 folders, of which half can be packed away.
void WriteContent(const std::string& path) {
  rt::ZipWriter zip(rt::New<rt::FileStream>(path, rt::FileMode::Create, rt::FileAccess::Write));
  uint32_t random = 1;
  for (int i = 0; i < 2000; ++i) {
    rt::Bytes bytes(8192);
    // Only the first 4096 of the 8192 bytes are filled; the others stay zero and pack away to
    // almost nothing. The top byte of the state is taken because the low bits of such a generator
    // repeat in short cycles. The fixed seed makes the same archive each time.
    for (size_t k = 0; k < bytes.size() / 2; ++k) bytes[k] = uint8_t((random = random * 1664525 + 1013904223) >> 24);
    // File 45 becomes bundles/5/45, so each of the 40 folders gets 50 files.
    zip.Add("bundles/" + std::to_string(i % 40) + "/" + std::to_string(i), bytes);
  }
  zip.Add("catalog.json", rt::ByteView("{}"));
  zip.Finish();
}
// Writes the small second archive. Its version is the same 1.0.0 that App3D gives the catalog
// entry.
void WriteCode(const std::string& path) {
  rt::ZipWriter zip(rt::New<rt::FileStream>(path, rt::FileMode::Create, rt::FileAccess::Write));
  zip.Add("app.version.json", rt::ByteView(R"({"version":"1.0.0"})"));
  for (const char* name : {"app.settings.json", "hotfix.dll.bytes"}) zip.Add(name, rt::ByteView("{}"));
  zip.Finish();
}

// Answers for the data service from memory: requests complete at once, "hall" is the one sub-app
// it knows, and another id gives null.
struct Catalog : rt::Object, ISubAppDataService {
  RT_LOCAL_OBJECT(Catalog, ISubAppDataService)
  bool HasData() override { return true; }
  bool HasServerData() override { return true; }
  bool IsPresetData() override { return false; }
  void Request() override {}
  rt::Task<bool> RequestAsync() override { co_return true; }
  rt::Task<bool> RequestAsync(rt::CancelToken) override { co_return true; }
  rt::Ref<SubAppModel> GetData(const std::string& appId) override { return appId == "hall" ? hall : nullptr; }
  void Terminate() override {}
  rt::Ref<SubAppModel> hall = rt::New<SubAppModel>();
};

// A server with the sub-app, and as much of the app as its installation needs.
struct App3D {
  rt::Ref<SubAppSuperDownloadProvider> queue;
  rt::LocalServer server{kFolder + "/server"};

  // Builds the surroundings from the bottom up: platform settings, the app's configuration, the
  // catalog entry with its addresses on the local server, and last the queue and the factory for
  // its downloaders. Both archives must be on disk already, since Describe reads them.
  App3D() {
    rt::SetLogToConsole(false);
    // With the manual clock the app's time moves just as far as Install and CheckLargeFiles move
    // it, however long the work takes.
    rt::Time::UseManualClock(true);
    rt::HostApp::Set(rt::New<rt::ScriptedHost>());
    rt::BuildConstants::Get().isDozari = false;
    rt::Device::Get().reachability = rt::NetworkReachability::Local;
    Kestrum::Zaziv::Core3D::CoreToken::Initialize();
    Kestrum::Zaziv::Core3D::AppCfg3D::InitWithAppId("eworld.main");
    DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
    Kestrum::Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    ZQV::FiDi::Initialize();
    ZQV::Impl::ModuleSteps::AddStarts();
    auto catalog = rt::New<Catalog>();
    catalog->hall->Id = "hall";
    catalog->hall->VersionCode = "1.0.0";
    catalog->hall->DefaultResource = Describe("default");
    catalog->hall->CodeResource = Describe("code");
    server.Answer("/app.struct.json", {.body = R"({"appId":"hall","resourceType":"normal"})"});
    catalog->hall->StructFileUrls = {server.GetUrl("/app.struct.json")};
    SubAppDataService::SetInstance(catalog);
    queue = rt::New<SubAppSuperDownloadProvider>();
    SubAppSuperDownloadMan::SetCurrent(queue);
    SubAppSuperDownloadMan::SetFactory(rt::New<ModularSuperDownloaderFactory>());
  }
  // Undoes the global settings, for the benchmarks share one process and the next would otherwise
  // start with this catalog, queue and clock.
  ~App3D() {
    SubAppSuperDownloadMan::ClearEverything();
    SubAppDataService::ClearEverything();
    SubAppMan::ClearEverything();
    ZQV::Impl::Cleaner::Execute();
    ZQV::Bootstrapper::ClearEverything();
    Kestrum::Zaziv::PackageReader::PackageAssetsLoader::ClearEverything();
    DidavUrezi::SetAppConfig(nullptr);
    Kestrum::Zaziv::Core3D::AppCfg3D::Default = nullptr;
    Kestrum::Zaziv::Core3D::CoreToken::ClearEverything();
    rt::BuildConstants::Get() = {};
    rt::HostApp::Set(nullptr);
    rt::Time::UseManualClock(false);
    rt::MainLoop::Reset();
    rt::SetLogToConsole(true);
  }

  // Takes size and MD5 from the file itself, so the description agrees with what the server sends,
  // even when WriteContent or WriteCode changes.
  rt::Ref<KeyResourceModel> Describe(const std::string& key) const {
    auto bytes = rt::File::ReadAllBytes(kFolder + "/server/" + key + ".zip");
    return rt::New<KeyResourceModel>(key, rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, bytes)), int64_t(bytes.size()),
                                     std::vector{server.GetUrl("/" + key + ".zip")});
  }
  // Downloads and installs the hall, and returns null on success or else the exception of the
  // entry.
  std::exception_ptr Install() {
    auto entry = queue->AddDownload(DownloadOptions::ForSubApp("hall", false, SubAppDownloadMode::Manual), false);
    while (!entry->IsDone()) {
      // Frames without pauses between them: what counts is the work.
      bool isFree = rt::OutsideWork::GetCount() == 0 || rt::detail::WaitForPost(0.001);
      rt::Time::MoveManualClock(isFree ? 1.0 / 60 : 0);
      rt::MainLoop::RunFrame();
    }
    return entry->GetException();
  }
};

struct Content {
  Content() {
    // Removes what an interrupted run may have left.
    rt::Directory::Delete(kFolder);
    for (const char* folder : {"/server", "/app/assets"}) rt::Directory::Create(kFolder + folder);
    // Points the app's own folders into the benchmark's folder, so that the installation writes
    // there.
    rt::AppFolders::Set(kFolder + "/app", kFolder + "/data", kFolder + "/cache");
    WriteContent(kFolder + "/server/default.zip");
    WriteCode(kFolder + "/server/code.zip");
  }
  ~Content() { rt::Directory::Delete(kFolder); }
};

void InstallSubApp(benchmark::State& state) {
  // The order matters: App3D reads the archives that Content writes, and is destroyed before the
  // folder goes.
  Content content;
  App3D app;
  for (auto _ : state) {
    if (std::exception_ptr error = app.Install()) return state.SkipWithError(rt::ToText(error).c_str());
    state.PauseTiming();
    // Deleted outside the timing, so that each iteration installs anew instead of finding the
    // sub-app there.
    SubAppMan::Delete("hall");
    state.ResumeTiming();
  }
}
// By the wall clock, since part of the work is done on other threads, whose processor time would
// not appear in that of this one.
BENCHMARK(InstallSubApp)->Unit(benchmark::kMillisecond)->UseRealTime();

// The step by which applets are unpacked, with their six threads.
void UnpackApplet(benchmark::State& state) {
  Content content;
  for (auto _ : state) {
    auto archive = rt::Archive::Open(kFolder + "/server/default.zip");
    const rt::Task<> work = rt::New<rt::ArchiveUnpacker>(archive, kFolder + "/unzipped")->Run({}, 6);
    // The unpacking runs on other threads, but what it posts back is handled in the main loop, so
    // frames must run until the task completes.
    while (!work.IsCompleted()) {
      rt::detail::WaitForPost(0.01);
      rt::MainLoop::RunFrame();
    }
    work.GetResult();
    state.PauseTiming();
    rt::Directory::Delete(kFolder + "/unzipped");
    state.ResumeTiming();
  }
}
BENCHMARK(UnpackApplet)->Unit(benchmark::kMillisecond)->UseRealTime();

// The step by which the archives of 2D sub-apps are unpacked.
void Unpack2DSubApp(benchmark::State& state) {
  Content content;
  rt::SetLogToConsole(false);
  const std::string archive = kFolder + "/downloaded.zip", folder = kFolder + "/data/unzipped";
  for (auto _ : state) {
    state.PauseTiming();
    // Each iteration gets an empty target and its own copy of the archive, and so does not depend
    // on what the one before did to them.
    rt::Directory::Delete(folder);
    rt::File::Copy(kFolder + "/server/default.zip", archive);
    state.ResumeTiming();
    const auto work =
        rt::New<Kestrum::App::BundleSubAppDownloaderSingle>("hall", folder)->UnzipFile(archive, folder, 1, "hall");
    while (!work.IsCompleted()) {
      rt::detail::WaitForPost(0.01);
      rt::MainLoop::RunFrame();
    }
    // Failure is reported here as a false result, which must be looked at: otherwise a failed
    // unpacking would count as a fast one.
    if (!work.GetResult()) return state.SkipWithError("the unpacking has failed");
  }
}
BENCHMARK(Unpack2DSubApp)->Unit(benchmark::kMillisecond)->UseRealTime();

void Unzip(benchmark::State& state) {
  Content content;
  const std::string command = "unzip -q " + kFolder + "/server/default.zip -d " + kFolder + "/unzipped";
  for (auto _ : state) {
    if (std::system(command.c_str()) != 0) return state.SkipWithError("unzip has failed");
    state.PauseTiming();
    // Besides keeping the work equal, this is needed because unzip asks before it overwrites a
    // file.
    rt::Directory::Delete(kFolder + "/unzipped");
    state.ResumeTiming();
  }
}
// The work happens in a child process, so only the wall clock sees it.
BENCHMARK(Unzip)->Unit(benchmark::kMillisecond)->UseRealTime();

// Writes 5 files of 100 MB, and returns the manifest that lists them.
std::string WriteLargeFiles(const std::string& folder) {
  // All five files have the same content, so one hash serves for all. The manifest reads
  // {"default": {"large0": md5, ... "large4": md5}}.
  const rt::Bytes bytes(100'000'000, 7);
  rt::OrderedMap<std::string, rt::OrderedMap<std::string, std::string>> manifest;
  const std::string md5 = rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, bytes));
  for (int i = 0; i < 5; ++i) {
    rt::File::WriteAllBytes(folder + "/large" + std::to_string(i), bytes);
    manifest["default"]["large" + std::to_string(i)] = md5;
  }
  return rt::ToJson(manifest);
}

// Checks five large files in an installed sub-app, and notes besides the total the longest frame
// of the main loop. The installation and the writing of the files come before the loop and are not
// timed.
void CheckLargeFiles(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  Content content;
  App3D app;
  if (std::exception_ptr error = app.Install()) return state.SkipWithError(rt::ToText(error).c_str());
  SubAppDataHelper::ForceUseX4();
  SubAppIntegrityCheckProcess::BaseUrl = app.server.GetUrl("/");
  // The manifest is served at the address for version 1.0.0 of the hall, while the files that it
  // lists go straight into the installed folder.
  app.server.Answer("/release/subapp/hall/android/1.0.0/x4/manifest.json",
                    {.body = WriteLargeFiles(SubAppMan::GetData("hall", true)->GetWritableFolder())});
  std::chrono::duration<double, std::milli> longest{};
  for (auto _ : state) {
    const auto check = rt::New<SubAppIntegrityCheckProcess>("hall");
    while (!check->IsDone()) {
      rt::detail::WaitForPost(1.0 / 60);
      // Started after the wait, so that the figure holds the main loop's own work and not the
      // pause between frames.
      const auto start = Clock::now();
      rt::Time::MoveManualClock(1.0 / 60);
      rt::MainLoop::RunFrame();
      // The type is given because the clock's difference has another duration type than the
      // milliseconds kept here.
      longest = std::max<decltype(longest)>(longest, Clock::now() - start);
    }
    if (check->GetException()) return state.SkipWithError(rt::ToText(check->GetException()).c_str());
  }
  // Both are counters because the comparison below looks them up by name; a change of either name
  // must be made there too.
  state.counters["longest frame, ms"] = longest.count();
  state.counters["wanted, ms"] = 33;
}
BENCHMARK(CheckLargeFiles)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

void CheckLargeFilesMd5sum(benchmark::State& state) {
  Content content;
  // The same 500 MB as in CheckLargeFiles, but directly in the folder; the manifest is not needed
  // here.
  WriteLargeFiles(kFolder);
  for (auto _ : state)
    if (std::system(("md5sum " + kFolder + "/large* >/dev/null").c_str()) != 0)
      state.SkipWithError("md5sum has failed");
}
BENCHMARK(CheckLargeFilesMd5sum)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

const Comparisons comparisons{
    {"an applet of 2,000 files unpacked", "UnpackApplet", "unzip", "Unzip", 1},
    {"a 2D game of 2,000 files unpacked", "Unpack2DSubApp", "unzip", "Unzip", 1.3},
    {"500 MB of installed files checked", "CheckLargeFiles", "md5sum", "CheckLargeFilesMd5sum", 1.2},
    {"the longest frame meanwhile", "CheckLargeFiles:longest frame, ms", "33 ms", "CheckLargeFiles:wanted, ms", 1},
};

}  // namespace
