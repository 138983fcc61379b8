#include "services-2d/util/KSFileUtility.h"

#include "engine/files/File.h"
#include "engine/files/FileAddress.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/util/StringExtensions.h"

namespace Kestrum::App::Util {
namespace {

constexpr std::string_view kPackageMarker = "!/assets/";

void CopyFile(const std::string& from, const std::string& to) {
  rt::FileReplacement next(to);
  rt::File::Copy(from, next.GetPath());
  next.Commit();
}

std::string FindInPackage(const std::string& path) {
  const std::string entry = path.substr(path.find(kPackageMarker) + kPackageMarker.size());
  return StringExtensions::ToUWRUrl(Zaziv::PackageReader::PackageAssetsLoader::GetInfoOrThrow(entry).readPath);
}

void CopyOutOfPackage(const std::string& url, const std::string& from, const std::string& to) {
  rt::FileReplacement next(to);
  try {
    rt::FileAddress(url).OpenRead()->CopyTo(
        *rt::New<rt::FileStream>(next.GetPath(), rt::FileMode::CreateNew, rt::FileAccess::Write));
  } catch (const rt::Exception& error) {
    throw rt::IOException(error.GetMessage() + ", " + url + "\nCopy failed from \"" + from + "\" to \"" + to + "\"",
                          std::current_exception());
  }
  if (!rt::File::Exists(next.GetPath()))
    throw rt::IOException("无法从StreamingAsset路径" + from + "拷贝资源到目标地点：" + to);
  next.Commit();
}

}  // namespace

bool KSFileUtility::IsStreamingAssetPath(std::string_view path) {
  return path.find(kPackageMarker) != std::string_view::npos;
}

void KSFileUtility::CreateDirectory(const std::string& path) {
  if (IsStreamingAssetPath(path + "/")) throw rt::NotSupportedException("StreamingAssets文件夹是只读的");
  rt::Directory::Create(path);
}

rt::Task<> KSFileUtility::CopyOrMoveFile(std::string from, std::string to, bool isCopy, bool isAsync) {
  const bool isPacked = IsStreamingAssetPath(from);
  if (isPacked && !isCopy) throw rt::NotSupportedException("StreamingAssets路径下的资源不支持移动");
  if (const std::string folder = rt::Path::GetDirectoryName(to); !folder.empty()) CreateDirectory(folder);
  // The package's index belongs to the calling thread.
  auto work = [=, url = isPacked ? FindInPackage(from) : ""] {
    if (isPacked)
      CopyOutOfPackage(url, from, to);
    else if (isCopy)
      CopyFile(from, to);
    else
      rt::File::Move(from, to, true);
  };
  if (isAsync)
    co_await rt::RunOnWorker(work);
  else
    work();
}

}  // namespace Kestrum::App::Util
