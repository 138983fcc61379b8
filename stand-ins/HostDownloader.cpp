/*
 * Answers the host's download routes by running real web requests and describing them as JSON.
 * Install ties each route to a method; the orders add, pause or remove entries of one list, and
 * the info routes look an entry up. An entry's state is worked out anew at each question from its
 * request, its pause flag and its fault, so a fault can make a finished transfer look slow or
 * stuck.
 */
#include "stand-ins/HostDownloader.h"

#include "engine/core/text/Number.h"
#include "engine/files/File.h"
#include "engine/tasks/Time.h"
#include "engine/text/Json.h"

namespace rt {

Ref<HostDownloader> HostDownloader::Install(ScriptedHost& host) {
  auto self = New<HostDownloader>();
  auto order = [&](const std::string& route, void (HostDownloader::*obey)(const std::string&)) {
    // The inner lambda copies self and the method because it outlives this call; the copied
    // reference also keeps the downloader alive while the route exists.
    host.AnswerWith(route, [self, obey](const std::string& arguments) {
      (self.Get()->*obey)(arguments);
      return std::nullopt;
    });
  };
  for (const char* start : {"download/startDownload", "file/downloadFile"}) order(start, &HostDownloader::Start);
  for (const std::string by : {"ByUrl", "ByFilePath"}) {
    order("download/pause" + by, &HostDownloader::Pause);
    order("download/cancel" + by, &HostDownloader::Cancel);
    host.AnswerWith("download/getDownloadInfo" + by, [self](const std::string& arguments) {
      const Download* download = self->Find(arguments);
      // An unknown download and a silent one look the same to the caller: both give an empty text.
      return download && !download->fault.isSilent ? download->Describe() : "";
    });
  }
  order("file/cancelDownloadFile", &HostDownloader::Cancel);
  return self;
}

HostDownloader::~HostDownloader() {
  for (const Download& download : _downloads) {
    if (download.request) download.request->Abort();
  }
}

int HostDownloader::GetRunningCount() const {
  // A download held back by a silent or never-starting fault without an error code counts as
  // Starting until it is paused or cancelled.
  return int(std::ranges::count_if(_downloads, [](const Download& download) {
    return download.GetState() == Starting || download.GetState() == Downloading;
  }));
}

HostDownloader::Download* HostDownloader::Find(const std::string& arguments) {
  // An address with a port comes as a "filePath".
  std::string name = ScriptedHost::ReadArgument(arguments, "url");
  if (name.empty()) name = ScriptedHost::ReadArgument(arguments, "filePath");
  auto latestFirst = std::find_if(_downloads.rbegin(), _downloads.rend(),
                                  [&](const Download& each) { return each.url == name || each.filePath == name; });
  // Points into the vector, so it holds only until an entry is added or removed.
  return latestFirst == _downloads.rend() ? nullptr : &*latestFirst;
}

void HostDownloader::Start(const std::string& arguments) {
  // Returns before a queued fault is used up.
  if (arguments.empty()) return;
  Download download{ScriptedHost::ReadArgument(arguments, "url"), ScriptedHost::ReadArgument(arguments, "filePath"),
                    _faults.empty() ? Fault() : _faults.front(), Time::GetRealTime()};
  if (!_faults.empty()) _faults.erase(_faults.begin());
  // Ends an earlier download of the same name before the new request can write to the same file.
  // After the push it would remove the new entry instead.
  Cancel(arguments);
  if (!download.fault.isSilent && !download.fault.neverStarts && !download.fault.error)
    download.request = New<WebRequest>(download.url, "GET", New<DownloadFile>(download.filePath))->Send();
  _downloads.push_back(std::move(download));
}

void HostDownloader::Pause(const std::string& arguments) {
  Download* download = Find(arguments);
  // A complete download stays complete, but a failed one turns into a paused one.
  if (!download || download->GetState() == Succeeded) return;
  download->isPaused = true;
  if (download->request) download->request->Abort();
}

void HostDownloader::Cancel(const std::string& arguments) {
  Download* download = Find(arguments);
  if (!download) return;
  // The request ends before its file is deleted.
  if (download->request) download->request->Abort();
  if (ScriptedHost::ReadArgument(arguments, "deleteFile") == "true") File::Delete(download->filePath);
  _downloads.erase(_downloads.begin() + (download - _downloads.data()));
}

int64_t HostDownloader::Download::GetBytes() const {
  int64_t bytes = request ? request->GetDownloadedBytes() : 0;
  // Caps what is told, not what is fetched: at 1000 bytes per second, 2.5 seconds after the start,
  // at most 2500 bytes are reported.
  if (fault.bytesPerSecond > 0)
    bytes = std::min(bytes, int64_t((Time::GetRealTime() - began) * double(fault.bytesPerSecond)));
  return fault.stallAfter < 0 ? bytes : std::min(bytes, fault.stallAfter);
}

HostDownloader::State HostDownloader::Download::GetState() const {
  if (isPaused) return Paused;
  // Without a request nothing changes any more: the entry has failed if its fault has a code, and
  // otherwise keeps starting.
  if (!request) return fault.error ? Failed : Starting;
  const WebResult result = request->GetResult();
  if (result == WebResult::InProgress) return request->GetResponseCode() == 0 ? Starting : Downloading;
  if (result != WebResult::Success) return Failed;
  // A finished request still counts as downloading while the fault hides bytes. With 5000 bytes at
  // 1000 per second it succeeds after five seconds; with stallAfter below the size it never does.
  return GetBytes() == request->GetDownloadedBytes() ? Succeeded : Downloading;
}

std::string HostDownloader::Download::Describe() const {
  const State state = GetState();
  const int64_t bytes = GetBytes();
  const int64_t total =
      request ? TryParse<int64_t>(request->GetResponseHeader("Content-Length").value_or("")).value_or(0) : 0;
  int errorCode = fault.error.value_or(0);
  if (state == Failed && request) {
    const bool isRefused = request->GetResult() == WebResult::ProtocolError;
    // A refusal passes on the server's own status, such as 404. Without a request the fault's code
    // from above stays.
    errorCode = isRefused ? request->GetResponseCode() : request->HasTimedOut() ? 408 : -1005;
  }
  // Success shows 100 even if the server stated no length. Otherwise the division rounds down, so
  // 1999 of 2000 bytes give 99.
  const int64_t progress = state == Succeeded ? 100 : total > 0 ? bytes * 100 / total : 0;
  return ToJson(OrderedMap<std::string, Box>{{"id", url},
                                             {"filePath", filePath},
                                             {"url", url},
                                             {"progress", progress},
                                             {"soFarBytes", bytes},
                                             {"totalBytes", total},
                                             {"downloadState", int(state)},
                                             {"errorCode", errorCode}});
}

}  // namespace rt
