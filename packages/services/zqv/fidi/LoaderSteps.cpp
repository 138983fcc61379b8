/*
 * Copies a package file in one of two ways, each on the calling thread. The web request goes
 * first; when it reports an error, its Copy() returns a package reader step with the same token
 * and paths, which the caller has to run.
 */
#include "services/zqv/fidi/LoaderSteps.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/net/WebRequest.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "foundation/union/package-reader/PathHelper.h"

namespace ZQV::Defaults {

RT_CLASS(ILoaderStep);

using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using ::Kestrum::Zaziv::PackageReader::PathHelper;

rt::Ref<ILoaderStep> WebRequestCacheStep::Copy() {
  const std::string address = PathHelper::ToWebRequestUrl(PackageAssetsLoader::GetInfoOrThrow(_fromPath).readPath);
  auto request = rt::New<rt::WebRequest>(address, "GET", rt::New<rt::DownloadFile>(_toPath));
  request->Send();
  rt::CancelRegistration cancelled = _token.Register({request, &rt::WebRequest::Abort});
  request->SleepUntilDone();
  cancelled.Unregister();
  if (request->GetError().empty()) return nullptr;
  rt::LogError("无法使用WebRequest拷贝StreamingAssets:" + _fromPath + "\n" + address + "\n" + request->GetError());
  return rt::New<PackageReaderCacheStep>(_token, _fromPath, _toPath);
}

rt::Ref<ILoaderStep> PackageReaderCacheStep::Copy() {
  // A request that the token aborted leads here too. The check has to come before the copy, since
  // CopyOut() is given no token.
  _token.ThrowIfCancelled();
  PackageAssetsLoader::CopyOut(_fromPath, _toPath);
  return nullptr;
}

}  // namespace ZQV::Defaults
