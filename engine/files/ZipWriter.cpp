#include "engine/files/ZipWriter.h"

#include <zlib.h>

#include "engine/core/Exception.h"
#include "engine/files/Pack.h"

namespace rt {
namespace {

void Put(std::vector<uint8_t>& bytes, std::initializer_list<std::pair<uint64_t, int>> numbers) {
  for (auto [value, size] : numbers)
    for (int i = 0; i < size; ++i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
}

constexpr int64_t MaxOffset = 0xFFFFFFFE;
constexpr uint64_t UnixMade = 3 << 8 | 20;  // other programs then take names and rights as they are
constexpr uint64_t FirstDay = 1 << 5 | 1;   // 1 January 1980

}  // namespace

void ZipWriter::Write(std::span<const uint8_t> bytes) {
  if (_written + static_cast<int64_t>(bytes.size()) > MaxOffset)
    throw IOException("A zip file cannot grow beyond 4 GB");
  _target->Write(bytes);
  _written += static_cast<int64_t>(bytes.size());
}

void ZipWriter::Add(const std::string& name, std::span<const uint8_t> bytes, bool pack) {
  if (_count == 0xFFFE) throw IOException("A zip file cannot hold more than 65534 entries");
  if (name.empty() || name.size() > 0xFFFF)
    throw ArgumentException("The name of an entry is empty or too long", "name");
  std::vector<uint8_t> packed;
  if (pack) packed = Deflate(bytes);
  pack = pack && packed.size() < bytes.size();
  std::span<const uint8_t> content = pack ? std::span<const uint8_t>(packed) : bytes;
  uint64_t crc = crc32_z(0, bytes.data(), bytes.size());
  uint64_t offset = static_cast<uint64_t>(_written);

  // What an entry's header and its line in the list have in common. The flag tells that names are UTF-8.
  std::vector<uint8_t> common;
  Put(common, {{20, 2},
               {0x800, 2},
               {pack ? 8 : 0, 2},
               {0, 2},
               {FirstDay, 2},
               {crc, 4},
               {content.size(), 4},
               {bytes.size(), 4},
               {name.size(), 2},
               {0, 2}});
  std::vector<uint8_t> header;
  Put(header, {{0x04034b50, 4}});
  header.insert(header.end(), common.begin(), common.end());
  header.insert(header.end(), name.begin(), name.end());
  Write(header);
  Write(content);

  Put(_directory, {{0x02014b50, 4}, {UnixMade, 2}});
  _directory.insert(_directory.end(), common.begin(), common.end());
  Put(_directory, {{0, 2}, {0, 2}, {0, 2}, {name.ends_with('/') ? 040755u << 16 : 0100644u << 16, 4}, {offset, 4}});
  _directory.insert(_directory.end(), name.begin(), name.end());
  ++_count;
}

void ZipWriter::Finish() {
  uint64_t start = static_cast<uint64_t>(_written), size = _directory.size();
  Put(_directory, {{0x06054b50, 4}, {0, 4}, {_count, 2}, {_count, 2}, {size, 4}, {start, 4}, {0, 2}});
  Write(_directory);
  _target->Close();
}

}  // namespace rt
