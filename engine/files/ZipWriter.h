#pragma once
#include "engine/files/Stream.h"

namespace rt {

// Makes a zip file, entry by entry. The same content gives the same bytes: entries carry no time. Without Finish() the
// archive cannot be read.
//
//   rt::ZipWriter zip(rt::New<rt::FileStream>(path, rt::FileMode::Create, rt::FileAccess::Write));
//   zip.Add("assets/a.txt", bytes);
//   zip.Finish();
class ZipWriter {
 public:
  explicit ZipWriter(Ref<Stream> target) : _target(std::move(target)) {}

  // Without packing an entry can be read from any position. Names end in "/" for folders.
  void Add(const std::string& name, std::span<const uint8_t> bytes, bool pack = true);
  void Finish();

 private:
  void Write(std::span<const uint8_t> bytes);

  Ref<Stream> _target;
  int64_t _written = 0;
  std::vector<uint8_t> _directory;
  size_t _count = 0;
};

}  // namespace rt
