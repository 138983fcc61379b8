/*
 * Downloads one file of 100 MB from a local server with two downloaders and with plain curl, at
 * full speed, over a slowed line and through a series of faults. Each benchmark first builds a
 * Setting, which writes the file, starts the server and sets up the global state that downloads
 * need. The thread that starts a download also runs the main loop's frames until it is done.
 * Between iterations the target is deleted with the clock paused, so that none finds the file
 * already there.
 */
#include <benchmark/benchmark.h>
#include <curl/curl.h>

#include <random>

#include "benchmarks/Comparisons.h"
#include "engine/core/Log.h"
#include "engine/crypto/Hash.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/CoreToken.h"
#include "services-2d/download/DL.h"
#include "services-2d/download/default/Bootstrapper.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/dl/DL.h"
#include "stand-ins/LocalServer.h"
#include "stand-ins/ScriptedHost.h"

// Downloads to disk against plain curl: the same server, the same file of 100 MB.
namespace {

using ZQV::DL;

constexpr size_t kSize = 100'000'000;
const std::string kFolder = "/tmp/kestrum-bench-download";

// Returns only when the download says that it is done, be it by success or by an error, so callers
// have to look at GetException afterwards.
void RunUntilDone(const auto& download) {
  while (!download.IsDone()) {
    rt::detail::WaitForPost(0.01);
    rt::MainLoop::RunFrame();
  }
}

// A server with the file, and as much of the app as downloads need.
struct Setting {
  std::string target = kFolder + "/client/big";
  std::string md5;
  std::optional<rt::LocalServer> server;

  Setting() {
    // Starts without leftovers of an interrupted run. The file is written before the server
    // starts, and the host is set before the token and the module steps are.
    rt::Directory::Delete(kFolder);
    rt::Directory::Create(kFolder + "/client");
    Change(1);
    server.emplace(kFolder + "/server");
    rt::SetLogToConsole(false);
    rt::HostApp::Set(rt::New<rt::ScriptedHost>());
    Kestrum::Zaziv::Core3D::CoreToken::Initialize();
    ZQV::Impl::ModuleSteps::AddStarts();
  }
  ~Setting() {
    // The server, modules, token and host set up above are all undone, because the library may
    // call a benchmark function several times in one process, and each call builds a new Setting.
    server.reset();
    ZQV::Impl::Cleaner::Execute();
    ZQV::Bootstrapper::ClearEverything();
    Kestrum::Zaziv::Core3D::CoreToken::ClearEverything();
    rt::HostApp::Set(nullptr);
    rt::SetLogToConsole(true);
    rt::Directory::Delete(kFolder);
  }
  // Another version of the file.
  void Change(uint32_t seed) {
    std::string content(kSize, '\0');
    std::mt19937_64 random(seed);
    // Fills eight bytes at a time. 100,000,000 is divisible by 8, so 12,500,000 values cover the
    // file without a rest, and the same seed gives the same file each time.
    for (size_t i = 0; i + 8 <= kSize; i += 8) {
      uint64_t value = random();
      memcpy(&content[i], &value, 8);
    }
    // Follows each change, so IsRight and the options made afterwards refer to the version that
    // the server now has.
    md5 = rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, content));
    rt::Directory::Create(kFolder + "/server");
    rt::File::WriteAllText(kFolder + "/server/big", content);
  }
  std::string GetUrl() const { return server->GetUrl("/big"); }
  // Reads and hashes all 100 MB, so the clock is paused around it, except in RunCurl, where it is
  // the second pass being measured.
  bool IsRight() const { return rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, rt::File::ReadAllBytes(target))) == md5; }

  rt::Ref<DL::IDownloadDetail> Download(rt::Ref<DL::ComplexDownloadOptions> options) const {
    auto detail = DL::DownloadFile(GetUrl(), target, std::move(options));
    RunUntilDone(*detail);
    return detail;
  }
};

// curl passes 1 as the size of an element, so count is the number of bytes. Returning any other
// number would make curl abort the transfer.
size_t WriteBody(char* data, size_t, size_t count, void* file) {
  static_cast<rt::FileStream*>(file)->Write({reinterpret_cast<const uint8_t*>(data), count});
  return count;
}

// With the checksum in a second pass, as a script would do it, or without.
void RunCurl(benchmark::State& state, const Setting& setting) {
  for (auto _ : state) {
    auto file = rt::New<rt::FileStream>(setting.target, rt::FileMode::Create, rt::FileAccess::Write);
    CURL* curl = curl_easy_init();
    // curl copies the address, so the temporary string may go at the end of the line.
    curl_easy_setopt(curl, CURLOPT_URL, setting.GetUrl().c_str());
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, WriteBody);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, file.Get());
    // 262,144 bytes. The option is read as a long from variable arguments, hence the suffix.
    curl_easy_setopt(curl, CURLOPT_BUFFERSIZE, 256L << 10);
    if (curl_easy_perform(curl) != CURLE_OK) state.SkipWithError("curl failed");
    curl_easy_cleanup(curl);
    file->FlushToDisk();  // as ours: what counts as downloaded outlasts a power cut
    file->Close();
    // Only with md5:1 is the file read back, and then within the measured time.
    if (state.range(0) && !setting.IsRight()) state.SkipWithError("the file is wrong");
    state.PauseTiming();
    rt::File::Delete(setting.target);
    state.ResumeTiming();
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kSize));
}
// The temporary Setting lives until RunCurl has returned.
void CurlToDisk(benchmark::State& state) { RunCurl(state, Setting()); }
BENCHMARK(CurlToDisk)->ArgName("md5")->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void DownloadToDisk(benchmark::State& state) {
  Setting setting;
  int threads = static_cast<int>(state.range(1));
  for (auto _ : state) {
    // With md5:1 the downloader is given the expected checksum and checks it as part of the
    // measured work. The benchmark's own check below is not timed and is made in both cases.
    auto options = state.range(0) ? rt::New<DL::ComplexDownloadOptions>("md5", setting.md5, true, threads)
                                  : rt::New<DL::ComplexDownloadOptions>(threads);
    if (auto error = setting.Download(options)->GetException()) state.SkipWithError(rt::MessageOf(error).c_str());
    state.PauseTiming();
    if (!setting.IsRight()) state.SkipWithError("the file is wrong");
    rt::File::Delete(setting.target);
    state.ResumeTiming();
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kSize));
}
// Four runs, one for each pair of arguments. Their names, like "DownloadToDisk/md5:1/parts:3", are
// what the comparisons below refer to.
BENCHMARK(DownloadToDisk)
    ->ArgNames({"md5", "parts"})
    ->ArgsProduct({{0, 1}, {1, 3}})
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

// The older downloader is for slow lines: on this one the file takes more than three seconds.
constexpr rt::LocalFault kSlowLine{.bytesPerSecond = 30'000'000};

void CurlOverASlowLine(benchmark::State& state) {
  Setting setting;
  // At 30,000,000 bytes a second the 100,000,000 bytes take about 3.3 seconds, which is why a
  // single iteration is enough.
  setting.server->Misbehave("/big", kSlowLine);
  RunCurl(state, setting);
}
BENCHMARK(CurlOverASlowLine)
    ->ArgName("md5")
    ->Arg(0)
    ->Arg(1)
    ->UseRealTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

void OlderDownloadOverASlowLine(benchmark::State& state) {
  using OlderDL = Kestrum::DownLoad::DL;
  Setting setting;
  setting.server->Misbehave("/big", kSlowLine);
  // Needed by the older downloader alone, so it is added here and not in Setting.
  Kestrum::App::Util::Bootstrapper::AddBootstrapper("DL", rt::New<Kestrum::DownLoad::Default::Bootstrapper>());
  for (auto _ : state) {
    auto options = rt::New<OlderDL::ComplexDownloadOptions>(state.range(0) ? "md5" : "", setting.md5);
    auto detail = OlderDL::DownloadFile(setting.GetUrl(), setting.target, options);
    RunUntilDone(*detail);
    state.PauseTiming();
    if (detail->GetException() || !setting.IsRight()) state.SkipWithError("the file is wrong");
    rt::File::Delete(setting.target);
    state.ResumeTiming();
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kSize));
}
BENCHMARK(OlderDownloadOverASlowLine)
    ->ArgName("md5")
    ->Arg(0)
    ->Arg(1)
    ->UseRealTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

// Everything that can happen on the way, and the right file in the end.
void DownloadOverABadNetwork(benchmark::State& state) {
  Setting setting;
  uint32_t version = 1;
  for (auto _ : state) {
    // Makes one download, with a fault or without, and tells whether it succeeded. The target
    // stays as the attempt left it, so that the next one can carry on from there.
    auto attempt = [&](std::optional<rt::LocalFault> fault) {
      if (fault) {
        // The first event comes between the question for the file and its transfer.
        auto first = std::make_shared<bool>(true);
        // The flag is shared by pointer, so copies of the listener see the same one. The exchange
        // lets the first event alone set the fault.
        DL::GetManager()->GetOnProgress()->AddListener([&setting, first, fault](rt::Ref<DL::IDownloadDetail>) {
          if (std::exchange(*first, false)) setting.server->Misbehave("/big", *fault, 1);
        });
      }
      auto detail = setting.Download(rt::New<DL::ComplexDownloadOptions>("md5", setting.md5, true));
      // Listener and fault are taken back after each attempt, so that neither reaches into the
      // next.
      DL::GetManager()->GetOnProgress()->RemoveAllListeners();
      setting.server->Behave();
      return !detail->GetException();
    };
    DL::CheckInit();
    // Gathers successes that should not have been: each of the four attempts with a fault has to
    // fail. The operator |= does not stop early, so all of them are made.
    bool early = attempt(rt::LocalFault{.resetAfter = 30'000'000});
    early |= attempt(rt::LocalFault{.status = 500});
    early |= attempt(rt::LocalFault{.resetAfter = 20'000'000, .bytesPerSecond = 200'000'000});
    state.PauseTiming();
    // The server now has a different file while part of the old one may lie on the disk. The
    // attempts that follow expect the new checksum, so the old part must not end up in the result.
    setting.Change(++version);
    state.ResumeTiming();
    early |= attempt(rt::LocalFault{.resetAfter = 60'000'000});
    // Leaves only the requests of the last attempt to be looked at.
    setting.server->ForgetRequests();
    if (early || !attempt({})) state.SkipWithError("it did not go as the network did");
    // That attempt should go on where the one before was cut off: a range like "bytes=60000000-"
    // continues, while one from 0 loads everything again.
    auto range = setting.server->GetRequests("/big").back().headers.Get("Range").value_or("");
    if (range.starts_with("bytes=0-")) state.SkipWithError("it started again");
    state.PauseTiming();
    if (!setting.IsRight()) state.SkipWithError("the file is wrong");
    rt::File::Delete(setting.target);
    state.ResumeTiming();
  }
}
BENCHMARK(DownloadOverABadNetwork)->UseRealTime()->Iterations(3)->Unit(benchmark::kMillisecond);

const Comparisons comparisons{
    {"a download of 100 MB with its checksum", "DownloadToDisk/md5:1/parts:3", "curl", "CurlToDisk/md5:1", 1.1},
    {"the older downloader on a slow line", "OlderDownloadOverASlowLine/md5:0", "curl", "CurlOverASlowLine/md5:0", 1.1},
};

}  // namespace
