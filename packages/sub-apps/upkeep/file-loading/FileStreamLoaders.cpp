/*
 * Gets a file's content as a stream by trying steps in turn. A step's Begin either does its work
 * at once and returns null, or returns a web request whose result OnRequestEnded handles; what
 * either throws becomes the step's exception. AppMainFileStreamLoader takes the first stream it
 * gets, otherwise asks the finished step for the next one, and reports the last step's exception
 * when none follows.
 */
#include "sub-apps/upkeep/file-loading/FileStreamLoaders.h"

#include "engine/core/Log.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/upkeep/file-loading/AppMainSubAppFileLoadingService.h"

namespace App::Main {

using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using ::Kestrum::Zaziv::PackageReader::PathHelper;
using ::ZQV::FiDi;
using FileLoading = AppMainSubAppFileLoadingService;

void IFileStreamLoader::Finish(std::exception_ptr error) {
  // A handler may drop the last outside reference. The fields are set before the event is raised,
  // so handlers see the finished state.
  rt::Ref<IFileStreamLoader> self(this);
  _exception = std::move(error);
  _isDone = true;
  OnComplete.Raise(self);
  OnComplete.Clear();
}

void IFileStreamLoadingStep::Start() {
  try {
    _request = Begin();
  } catch (...) {
    return Finish(std::current_exception());
  }
  if (!_request) return Finish();
  // Ending the request clears _request, so both calls below use a reference of their own.
  rt::Ref<rt::WebRequest> request = _request;
  request->AddCompleted([self = rt::Ref(this)](const auto&) { self->EndRequest(); });
  request->Send();
}

void IFileStreamLoadingStep::EndRequest() {
  // Whoever could not wait has done it before the request told so.
  auto request = std::exchange(_request, nullptr);
  if (!request) return;
  std::exception_ptr error;
  try {
    OnRequestEnded(request);
  } catch (...) {
    error = std::current_exception();
  }
  // Stands outside the try block, so an exception from a completion handler isn't taken for a
  // failed load.
  Finish(error);
}

void IFileStreamLoadingStep::WaitForCompletion() {
  if (IsDone()) return;
  _request->SleepUntilDone();
  // Ends the request by hand; its own callback later finds _request empty and returns.
  EndRequest();
}

rt::Ref<AppMainFileStreamLoader> AppMainFileStreamLoader::Run(rt::Ref<IFileStreamLoadingStep> step) {
  if (!step) throw rt::ArgumentNullException("step");
  auto loader = rt::New<AppMainFileStreamLoader>();
  loader->_step = std::move(step);
  loader->_step->Start();
  // Steps may already have ended in Start, so the returned loader can be done. Callers must check
  // IsDone before they add a handler.
  loader->GoOn();
  return loader;
}

void AppMainFileStreamLoader::GoOn() {
  // Loops because a following step may finish at once too. If a copy fails and the memory step
  // succeeds, the copy's exception is dropped.
  while (!IsDone() && _step->IsDone()) {
    rt::Ref<IFileStreamLoadingStep> finished = _step;
    if (!finished->GetException() && finished->GetLoadedStream()) {
      _loadedStream = finished->GetLoadedStream();
      return Finish();
    }
    _step = finished->NextStep();
    if (!_step) return Finish(finished->GetException());
    _step->Start();
  }
  if (!IsDone()) _step->OnComplete.Add({this, &AppMainFileStreamLoader::OnStepCompleted});
}

// _step can change during a wait, so a local reference holds the step being waited on and the loop
// then turns to the current one.
void AppMainFileStreamLoader::WaitForCompletion() {
  while (!IsDone()) rt::Ref<IFileStreamLoadingStep>(_step)->WaitForCompletion();
}

rt::Ref<rt::WebRequest> CopyFileStep::Begin() {
  // The first check also clears away an empty leftover before a new copy.
  if (FileLoading::CheckFileExists(_persistantFilePath) || !FileLoading::IsJarFile(_existingFilePath)) {
    OnFileCopied();
    return nullptr;
  }
  FileLoading::LogInfo("正在将文件从\n" + _existingFilePath + "\n拷贝到:\n" + _persistantFilePath);
  FiDi::CreateParentDirectory(_persistantFilePath);
  return rt::New<rt::WebRequest>(PathHelper::ToWebRequestUrl(_existingFilePath), "GET",
                                 rt::New<rt::DownloadFile>(_persistantFilePath));
}

void CopyFileStep::OnRequestEnded(const rt::Ref<rt::WebRequest>& request) {
  if (request->GetResult() != rt::WebResult::Success)
    throw rt::IOException(request->GetError() + "\n" + request->GetUrl());
  // A request may report success and still leave no content on disk.
  if (!FileLoading::CheckFileExists(_persistantFilePath))
    throw rt::IOException("大概率因为空间不足的原因无法完成文件拷贝:\n" + request->GetUrl());
  OnFileCopied();
}

void TryCopyAndReadStep::OnFileCopied() {
  if (FileLoading::CheckFileExists(_persistantFilePath)) _loadedStream = rt::File::OpenRead(_persistantFilePath);
}
rt::Ref<IFileStreamLoadingStep> TryCopyAndReadStep::NextStep() const {
  if (_loadedStream) return nullptr;
  // Reads from the original path, not from the copy that failed.
  return rt::New<LoadIntoMemoryStep>(_existingFilePath);
}

rt::Ref<rt::WebRequest> LoadIntoMemoryStep::Begin() {
  if (FileLoading::IsJarFile(_filePath)) {
    FileLoading::LogInfo("正在将压缩流文件转成内存流: " + _filePath);
    return rt::WebRequest::Get(PathHelper::ToWebRequestUrl(_filePath));
  }
  _loadedStream = rt::File::OpenRead(_filePath);
  return nullptr;
}

void LoadIntoMemoryStep::OnRequestEnded(const rt::Ref<rt::WebRequest>& request) {
  if (request->GetResult() == rt::WebResult::Success) {
    _loadedStream = rt::New<rt::MemoryStream>(request->GetBytes());
    return;
  }
  // The package reader is the last resort; if it throws, EndRequest stores that as the step's
  // failure.
  rt::LogError(request->GetError() + "\n" + request->GetUrl());
  bool isPackaged = false;
  _loadedStream = PackageAssetsLoader::OpenRead(FiDi::NormalizePath(_filePath, isPackaged));
}

}  // namespace App::Main
