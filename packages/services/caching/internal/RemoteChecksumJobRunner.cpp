/*
 * Counts down a list of delayed checks once a frame and starts those that are due, with no more
 * than one under way at a time. When the checksum in the answer to a HEAD request differs from the
 * stored one, the copy and the two files beside it are deleted. Add creates the runner when there
 * is none, and after ClearEverything the next Add starts with an empty list.
 */
#include "services/caching/internal/RemoteChecksumJobRunner.h"

#include <algorithm>

#include "engine/files/File.h"
#include "engine/net/WebRequest.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/core3d/CoreToken.h"
#include "services/caching/CacheItemKinds.h"
#include "services/caching/internal/CacheFiles.h"
#include "services/zqv/dl/common/RemoteFile.h"
#include "services/zqv/sys/Sys.h"

namespace Kestrum::Nimbo::Caching {
namespace {

using ::Kestrum::Zaziv::Core3D::CoreTimer;
using ::Kestrum::Zaziv::Core3D::CoreToken;

struct JobData {
  std::string url, checksum, filePath;
  float timeLeft;
};

rt::Task<> Check(JobData job, rt::CancelToken token) {
  if (IsOffline() || token.IsCancelled()) co_return;
  LogInfo("开始检测缓存哈希：" + job.url);
  const auto request = rt::WebRequest::Head(job.url);
  request->SetTimeout(10);
  co_await request->Send();
  if (request->GetResult() != rt::WebResult::Success || token.IsCancelled()) co_return;
  if (::ZQV::Impl::DL::IsPageInPlaceOfFile(job.filePath, *request)) co_return;
  if (HttpCacheItem::GetChecksum(*request) == job.checksum) co_return;
  LogInfo("检测到哈希改变，删除缓存：" + job.url);
  try {
    // The copy goes first: if it is open elsewhere, the error ends the loop, and its .meta and
    // .chk stay with it.
    for (const char* ending : {"", ".meta", ".chk"}) rt::File::Delete(job.filePath + ending);
  } catch (...) {
    if (!IsSharingViolation(std::current_exception())) throw;
  }
}

class Runner : public rt::Object {
  RT_LOCAL_OBJECT(Runner)

  void Add(JobData job) {
    // Registered only when the list stops being empty; otherwise OnFrame would run several times a
    // frame and count down too fast.
    if (_jobs.empty()) CoreTimer::AddFrameLoop(rt::Ref(this), {rt::WeakRef(this), &Runner::OnFrame});
    _jobs.push_back(std::move(job));
  }

 private:
  void OnFrame() {
    // Unscaled time, so the countdown goes on while the time scale is 0.
    for (JobData& job : _jobs) job.timeLeft -= rt::Time::GetUnscaledDeltaTime();
    const auto due = std::ranges::find_if(_jobs, [](const JobData& job) { return job.timeLeft <= 0; });
    if (due == _jobs.end() || (_currentJob && !_currentJob.IsCompleted())) return;
    // Copied, since erasing makes the iterator invalid.
    const JobData job = *due;
    _jobs.erase(due);
    if (_jobs.empty()) CoreTimer::RemoveAll(rt::Ref(this));
    _currentJob = Check(job, _tokenSrc->GetToken());
  }

  std::vector<JobData> _jobs;
  rt::Task<> _currentJob;
  const rt::Ref<rt::CancelSource> _tokenSrc = CoreToken::Create();
};
rt::Ref<Runner> runner;  // NimboCaching resets it

}  // namespace

void RemoteChecksumJobRunner::Add(std::string url, std::string checksum, std::string filePath, float delay) {
  if (!runner) runner = rt::New<Runner>();
  runner->Add({std::move(url), std::move(checksum), std::move(filePath), delay});
}

void RemoteChecksumJobRunner::ClearEverything() { runner = nullptr; }

bool IsOffline() {
  const auto info = ::ZQV::Sys::GetInfo();
  // Without system info the device counts as online, and the request is tried.
  return info && info->GetNetworkInfo() == ::ZQV::Sys::NetworkInfoValue::Disconnected;
}

}  // namespace Kestrum::Nimbo::Caching
