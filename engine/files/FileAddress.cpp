#include "engine/files/FileAddress.h"

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/files/Archive.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace rt {
namespace {

bool TakeStart(std::string_view& text, std::string_view start) {
  bool starts = text.size() >= start.size() && std::ranges::equal(text.substr(0, start.size()), start, {}, [](char c) {
                  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
                });
  if (starts) text.remove_prefix(start.size());
  return starts;
}

}  // namespace

bool FileAddress::IsFile(std::string_view address) {
  TakeStart(address, "jar:");
  return TakeStart(address, "file:");
}

FileAddress::FileAddress(std::string_view address) {
  bool isAddress = IsFile(address), inPackage = TakeStart(address, "jar:");
  if (!TakeStart(address, "file://")) TakeStart(address, "file:");
  _path = address;
  if (!isAddress) return;
  for (size_t at = 0; (at = _path.find("%23", at)) != std::string::npos; ++at) _path.replace(at, 3, "#");
  if (!inPackage) return;
  // The name of a folder above the package may end in "!" too.
  size_t mark = _path.find("!/assets/");
  if (mark == std::string::npos) mark = _path.find("!/");
  if (mark == std::string::npos || mark + 2 == _path.size())
    throw ArgumentException("The address 'jar:file://" + _path + "' names no file in a package", "address");
  _entry = _path.substr(mark + 2);
  _path.resize(mark);
}

Ref<Stream> FileAddress::OpenRead() const {
  if (_entry.empty()) return File::OpenRead(_path);
  if (Directory::Exists(_path)) return File::OpenRead(Path::CombineInside(_path, _entry));
  return Archive::OpenShared(_path)->OpenEntry(_entry);
}

std::vector<uint8_t> FileAddress::ReadAllBytes() const { return OpenRead()->ReadToEnd(); }

}  // namespace rt
