/*
 * Copies or moves one file and picks the route by whether the source path lies inside the
 * application package. A packed source is unpacked by the asset loader, while a plain one is
 * copied through a replacement file or moved. The refusals and the target's folder come first; the
 * remaining work runs in place or on a worker.
 */
#include "services-2d/util/KSFileUtility.h"

#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"

namespace Kestrum::App::Util {

using Zaziv::PackageReader::PackageAssetsLoader;

namespace {

constexpr std::string_view kPackageMarker = "!/assets/";

void CopyFile(const std::string& from, const std::string& to) {
  rt::FileReplacement next(to);
  rt::File::Copy(from, next.GetPath());
  next.Commit();
}

void CopyOutOfPackage(const std::string& from, const std::string& to) {
  // What follows the marker is the loader's name for the file: "base.apk!/assets/subapp/a.txt"
  // gives "subapp/a.txt".
  const std::string entry = from.substr(from.find(kPackageMarker) + kPackageMarker.size());
  // Looked up outside the try, so a missing entry keeps its own exception type.
  const std::string address = PackageAssetsLoader::GetInfoOrThrow(entry).readPath;
  try {
    PackageAssetsLoader::CopyOut(entry, to);
  } catch (const rt::Exception& error) {
    throw rt::IOException(error.GetMessage() + ", " + address + "\nCopy failed from \"" + from + "\" to \"" + to + "\"",
                          std::current_exception());
  }
}

}  // namespace

bool KSFileUtility::IsStreamingAssetPath(std::string_view path) {
  return path.find(kPackageMarker) != std::string_view::npos;
}

void KSFileUtility::CreateDirectory(const std::string& path) {
  // The added slash makes the bare "!/assets" root count as inside too.
  if (IsStreamingAssetPath(path + "/")) throw rt::NotSupportedException("StreamingAssets文件夹是只读的");
  rt::Directory::Create(path);
}

rt::Task<> KSFileUtility::CopyOrMoveFile(std::string from, std::string to, bool isCopy, bool isAsync) {
  const bool isPacked = IsStreamingAssetPath(from);
  if (isPacked && !isCopy) throw rt::NotSupportedException("StreamingAssets路径下的资源不支持移动");
  if (const std::string folder = rt::Path::GetDirectoryName(to); !folder.empty()) CreateDirectory(folder);
  auto work = [=] {
    if (isPacked)
      CopyOutOfPackage(from, to);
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
