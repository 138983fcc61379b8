/*
 * Start turns away what cannot be done and settles the target, then CopyOrMoveAction walks a
 * folder and hands each file to CopyOrMoveFile, which a single file reaches directly. Files in the
 * package are written out by PackageAssetsLoader, others by the engine's own calls. Nothing is
 * kept between calls.
 */
#include "services/zqv/fidi/FileCopier.h"

#include "engine/core/Log.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Path.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services/zqv/fidi/FiDi.h"

namespace ZQV {

using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;

namespace {

void CopyOrMoveFile(const std::string& from, const std::string& to, bool copy) {
  bool inPackage;
  std::string relative = FiDi::NormalizePath(from, inPackage);
  if (inPackage) return PackageAssetsLoader::CopyOut(relative, to);
  try {
    rt::Directory::Create(rt::Path::GetDirectoryName(to));
    // A missing source ends quietly here, with the target's folder already made.
    if (!rt::File::Exists(from)) return;
    if (copy) {
      // Commit comes last, so a copy that throws halfway leaves the old target in place.
      rt::FileReplacement next(to);
      rt::File::Copy(from, next.GetPath());
      next.Commit();
    } else {
      rt::File::Move(from, to, true);
    }
  } catch (...) {
    rt::LogException(std::current_exception());
  }
}

void CopyOrMoveAction(const std::string& from, const std::string& to, bool copy) {
  if (!FiDi::Exists(from).IsDirectory) return CopyOrMoveFile(from, to, copy);
  rt::Directory::Create(to);
  // Cuts the source folder and its slash off each file: with "a/b" the prefix is 4, so
  // "a/b/c/d.txt" goes to "c/d.txt" below the target.
  size_t prefix = from.size() + (from.ends_with('/') ? 0 : 1);
  for (const std::string& file : FiDi::GetFiles(from, "*", FiDi::Search::AllBelow))
    CopyOrMoveFile(file, to + "/" + file.substr(prefix), copy);
  // A file that could not be moved stays, and its folder with it.
  if (!copy && FiDi::GetFiles(from, "*", FiDi::Search::AllBelow).empty()) rt::Directory::Delete(from);
}

void Start(const std::string& from, const std::string& to, bool copy) {
  if (FiDi::IsStreamingAssetPath(to) || (!copy && FiDi::IsStreamingAssetPath(from)))
    throw rt::NotSupportedException("StreamingAssets文件夹是只读的");
  FiDi::ExistsResult target = FiDi::Exists(to);
  if (target.IsFile && FiDi::Exists(from).IsDirectory)
    throw rt::NotSupportedException(copy ? "无法将文件夹拷贝至文件" : "无法将文件夹移动至文件");
  // With an existing folder "out", "a/b.txt" goes to "out/b.txt".
  CopyOrMoveAction(from, target.IsDirectory ? to + "/" + rt::Path::GetFileName(from) : to, copy);
}

}  // namespace

void FileCopier::Copy(const std::string& from, const std::string& to) { Start(from, to, true); }
void FileCopier::Move(const std::string& from, const std::string& to) { Start(from, to, false); }

}  // namespace ZQV
