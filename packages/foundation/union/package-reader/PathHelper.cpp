#include "foundation/union/package-reader/PathHelper.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"

namespace Kestrum::Zaziv::PackageReader {

std::string PathHelper::NormalizeRelativePath(std::string_view relative, bool forceTrailingSlash) {
  if (relative.empty()) throw rt::ArgumentException("Empty or null", "relative");
  enum NormalizeState { PrevSlash, PrevDot, PrevDoubleDot, NothingSpecial } state = PrevSlash;
  std::string_view input = relative;
  if (input.size() > 2 && input.front() == '"' && input.back() == '"') input = input.substr(1, input.size() - 2);

  std::string result = "/";
  for (size_t i = 0; i <= input.size(); ++i) {
    bool atEnd = i == input.size();
    char c = atEnd ? '/' : input[i];
    if (IsDirectorySeparator(c)) {
      if (state == PrevDoubleDot) {
        if (result == "/")
          throw rt::IOException("Invalid path: double dot error (before " + std::to_string(i) +
                                "):" + std::string(relative));
        result.resize(result.rfind('/', result.size() - 2) + 1);
      } else if (state == NothingSpecial && (!atEnd || forceTrailingSlash)) {
        result += '/';
      }
      state = PrevSlash;
    } else if (c == '.') {
      if (state == PrevDoubleDot) result += "...";
      if (state == NothingSpecial) result += '.';
      state = state == PrevSlash ? PrevDot : state == PrevDot ? PrevDoubleDot : NothingSpecial;
    } else {
      if (state == PrevDot) result += '.';
      if (state == PrevDoubleDot) result += "..";
      if (!IsValidCharacter(c)) throw rt::IOException("Invalid characters:" + std::string(relative));
      result += c;
      state = NothingSpecial;
    }
  }
  return result;
}

bool PathHelper::IsValidCharacter(char c) {
  return static_cast<unsigned char>(c) >= 32 && std::string_view("\"<>|:*?").find(c) == std::string_view::npos;
}

std::string PathHelper::WildcardToRegex(std::string_view pattern) {
  std::string regex = "^";
  for (char c : pattern) {
    if (c == '*')
      regex += ".*";
    else if (c == '?')
      regex += '.';
    else if (std::string_view("\\+|{}[]()^$.#").find(c) != std::string_view::npos)
      regex += {'\\', c};
    else
      regex += c;
  }
  return regex + "$";
}

std::string PathHelper::GetDirectoryName(std::string_view path) {
  if (path.ends_with('/')) path.remove_suffix(1);
  size_t slash = path.rfind('/');
  return slash == std::string_view::npos ? "" : std::string(path.substr(0, slash + 1));
}

std::string PathHelper::FixTrailingDirectorySeparators(std::string_view path) {
  if (path.size() < 2 || !IsDirectorySeparator(path.back()) || !IsDirectorySeparator(path[path.size() - 2]))
    return std::string(path);
  char last = path.back();
  while (!path.empty() && IsDirectorySeparator(path.back())) path.remove_suffix(1);
  return std::string(path) + last;
}

std::string PathHelper::CombineSlash(std::string_view a, std::string_view b) {
  if (b.empty()) return std::string(a);
  if (a.empty() || b.starts_with('/')) return std::string(b);
  return std::string(a) + (IsDirectorySeparator(a.back()) ? "" : "/") + std::string(b);
}

std::string PathHelper::ToWebRequestUrl(std::string_view path) {
  std::string escaped = rt::Replace(path, "#", "%23");
  if (escaped.starts_with("jar:") || escaped.starts_with("file://")) return escaped;
  return "file://" + rt::Path::GetFullPath(escaped);
}

std::string PathHelper::Combine(const std::vector<std::string>& parts) {
  std::string path;
  for (const std::string& part : parts) path = rt::Path::Combine(path, part);
  std::ranges::replace(path, '\\', '/');
  return path;
}

std::string PathHelper::NormalizePath(const std::string& path, bool isStreamingAsset) {
  std::string root = rt::Replace(rt::AppFolders::GetStreamingAssets(), "\\", "/");
  if (!isStreamingAsset || !path.starts_with(root)) return path;
  return path.substr(std::min(root.size() + 1, path.size()));
}

rt::Ref<rt::Stream> PathHelper::OpenRead(const std::string& path, bool isStreamingAsset) {
  std::string name = NormalizePath(path, isStreamingAsset);
  if (isStreamingAsset) return PackageAssetsLoader::OpenRead(name);
  return rt::File::OpenRead(name);
}
bool PathHelper::DirectoryExists(const std::string& path, bool isStreamingAsset) {
  std::string name = NormalizePath(path, isStreamingAsset);
  return isStreamingAsset ? PackageAssetsLoader::DirectoryExists(name) : rt::Directory::Exists(name);
}
std::vector<std::string> PathHelper::GetFiles(const std::string& path, bool isStreamingAsset,
                                              const std::string& pattern, rt::Directory::Search option) {
  std::string name = NormalizePath(path, isStreamingAsset);
  if (isStreamingAsset) return PackageAssetsLoader::GetFiles(name, pattern, option);
  return rt::Directory::GetFiles(name, pattern.empty() ? "*" : pattern, option);
}

}  // namespace Kestrum::Zaziv::PackageReader
