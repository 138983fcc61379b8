#pragma once
#include <string>
#include <string_view>

#include "engine/files/Stream.h"

namespace rt {

// A file that is named by an address: "jar:file:///apps/base.apk!/assets/a.txt" for one inside a package, which may be
// an archive or a plain folder, "file:///a.txt" for an ordinary one. A plain path is taken as it is. Addresses escape
// nothing but "#", as "%23"; every other "%" is part of the name.
class FileAddress {
 public:
  explicit FileAddress(std::string_view address);
  // "file:" and "jar:file:", whatever the letter case.
  static bool IsFile(std::string_view address);

  // The ordinary file, or the package.
  const std::string& GetPath() const { return _path; }
  // "assets/a.txt"; empty for an ordinary file.
  const std::string& GetEntry() const { return _entry; }

  // Throws a FileNotFoundException when there is no such file or entry.
  Ref<Stream> OpenRead() const;
  std::vector<uint8_t> ReadAllBytes() const;

 private:
  std::string _path;
  std::string _entry;
};

}  // namespace rt
