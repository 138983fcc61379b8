#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/files/Directory.h"
#include "engine/files/Stream.h"

namespace Kestrum::Zaziv::PackageReader {

// Paths of files in the application package. An index name begins with "/" and is what follows "assets" in the archive.
class PathHelper {
 public:
  // From a path relative to the streaming files. "." and ".." are resolved. An IOException for one that climbs out, or
  // has a character that no path has.
  static std::string NormalizeRelativePath(std::string_view relative, bool forceTrailingSlash);
  static bool IsDirectorySeparator(char c) { return c == '/' || c == '\\'; }
  // Tells whether a path may hold the character. It may hold no control character, and none of "<>|:*?
  static bool IsValidCharacter(char c);
  // "^name$" with "*" as ".*" and "?" as ".", to be matched ignoring case.
  static std::string WildcardToRegex(std::string_view pattern);
  // Up to and with the last "/" before the final part: "/a/" for "/a/b.txt" and for "/a/b/". Empty without one.
  static std::string GetDirectoryName(std::string_view path);
  // Returns the path with several separators at its end reduced to one.
  static std::string FixTrailingDirectorySeparators(std::string_view path);
  static std::string CombineSlash(std::string_view a, std::string_view b);
  // "file://" and a full path with "#" escaped; "jar:" addresses stay.
  static std::string ToWebRequestUrl(std::string_view path);
  static std::string Combine(const std::vector<std::string>& parts);

  // With the flag the path is one of the package's streaming files, with or without their root in front.
  static std::string NormalizePath(const std::string& path, bool isStreamingAsset);
  static rt::Ref<rt::Stream> OpenRead(const std::string& path, bool isStreamingAsset);
  static bool DirectoryExists(const std::string& path, bool isStreamingAsset);
  static std::vector<std::string> GetFiles(const std::string& path, bool isStreamingAsset,
                                           const std::string& pattern = "",
                                           rt::Directory::Search option = rt::Directory::Search::TopOnly);
};

}  // namespace Kestrum::Zaziv::PackageReader
