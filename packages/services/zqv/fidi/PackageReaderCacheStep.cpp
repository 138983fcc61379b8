/*
 * Copies a package file on a worker thread and ends the step with that task's result. Start()
 * launches the copy and a coroutine that waits for it, while ForceCompleteSync() blocks on the
 * same task. Both go to OnStepComplete(), where the claim lets one of them publish.
 */
#include "services/zqv/fidi/PackageReaderCacheStep.h"

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"

namespace ZQV::Defaults {

using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;

namespace {

// The copy appears whole or not at all.
void CopyFile(const std::string& fromPath, const std::string& toPath) {
  rt::Ref<rt::Stream> source = PackageAssetsLoader::OpenRead(fromPath);
  rt::Directory::Create(rt::Path::GetDirectoryName(toPath));
  rt::FileReplacement next(toPath);
  auto target = rt::New<rt::FileStream>(next.GetPath(), rt::FileMode::Create, rt::FileAccess::Write);
  source->CopyTo(*target);
  // Closed before Commit(), so that the file is complete when it takes the target's place.
  target->Close();
  next.Commit();
}

}  // namespace

rt::Ref<PackageReaderCacheStep> PackageReaderCacheStep::Start(rt::CancelToken token, std::string relativePath,
                                                              std::string cachePath) {
  auto step = rt::New<PackageReaderCacheStep>(std::move(token), std::move(relativePath), std::move(cachePath));
  // The lambda has its own copies of the paths and so does not depend on the step's lifetime.
  step->_multiThreadTask =
      rt::RunOnWorker([from = step->_fromPath, to = step->_toPath] { CopyFile(from, to); }, step->_token);
  step->WaitTaskComplete().Forget();
  return step;
}

rt::Task<> PackageReaderCacheStep::WaitTaskComplete() {
  co_await _multiThreadTask.End();
  OnStepComplete();
}

void PackageReaderCacheStep::ForceCompleteSync() {
  _multiThreadTask.Wait();
  OnStepComplete();
  // The coroutine may have claimed the end without having published it yet. Without this wait the
  // caller could return while IsDone() is still false.
  _end.Await();
}

void PackageReaderCacheStep::OnStepComplete() {
  if (_end.TryClaim()) Publish(_multiThreadTask.GetError());
}

}  // namespace ZQV::Defaults
