/*
 * Small stateless helpers around a download: progress, network state, the temporary folder, and
 * checks on archive lists and unpacked files.
 */
#include "sub-apps/downloads/modules/internal/ModuleSteps.h"

#include <algorithm>

#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/sys/Sys.h"

namespace App::Main::ModuleSteps {

using ::ZQV::DL;

void Report(const ISubAppDownloadModule::Progress& progress, float value) {
  if (progress) progress(value);
}

std::string KeyOf(const KeyResourceModel& file) { return file.Key.empty() ? "_default_" : file.Key; }

bool HasNetwork() { return ::ZQV::Sys::GetInfo()->GetNetworkInfo() != ::ZQV::Sys::NetworkInfoValue::Disconnected; }

std::string TemporaryFolder() { return rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), "dl_temp"); }

Resources WithoutDuplicates(const Resources& files) {
  Resources result;
  for (const auto& file : files) {
    bool known = std::ranges::any_of(result, [&](const auto& other) { return other->FileHash == file->FileHash; });
    // Archives without a hash cannot be compared, so each of them stays: hashes a, "", a, "" give
    // a, "", "".
    if (!known || file->FileHash.empty()) result.push_back(file);
  }
  return result;
}

rt::Task<> CheckFileCount(std::string folder, int32_t unpacked) {
  size_t found = co_await rt::RunOnWorker(
      [folder] { return rt::Directory::GetFiles(folder, "*", rt::Directory::Search::AllBelow).size(); });
  // Extra files are accepted, as the folder may have held some before: with 10 unpacked, 12 found
  // pass and 9 throw. MayRetry in the queue's entry counts this error among those worth another
  // attempt.
  if (found < size_t(unpacked))
    throw DL::DownloadErrorException(DL::ErrorType::FileNumberMismatch, "解压后文件数量不匹配");
}

}  // namespace App::Main::ModuleSteps
