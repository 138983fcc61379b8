#include "engine/files/Pack.h"

#include <zlib.h>

#include "engine/core/Exception.h"

namespace rt {
namespace {

constexpr int GZipWindow = MAX_WBITS + 16;

std::vector<uint8_t> Compress(std::span<const uint8_t> bytes, int window) {
  z_stream packer = {};
  if (deflateInit2(&packer, Z_DEFAULT_COMPRESSION, Z_DEFLATED, window, 8, Z_DEFAULT_STRATEGY) != Z_OK)
    throw Exception("No memory to pack");
  std::vector<uint8_t> packed(deflateBound(&packer, bytes.size()));
  const uint8_t* end = bytes.data() + bytes.size();
  packer.next_in = const_cast<uint8_t*>(bytes.data());
  packer.next_out = packed.data();
  int result;
  do {
    // zlib counts in 32 bits.
    packer.avail_in = static_cast<uInt>(std::min<size_t>(static_cast<size_t>(end - packer.next_in), 1u << 30));
    packer.avail_out = static_cast<uInt>(std::min<size_t>(packed.size() - packer.total_out, 1u << 30));
    result = deflate(&packer, packer.next_in + packer.avail_in == end ? Z_FINISH : Z_NO_FLUSH);
  } while (result == Z_OK);
  packed.resize(packer.total_out);
  deflateEnd(&packer);
  return packed;
}

}  // namespace

std::vector<uint8_t> Deflate(std::span<const uint8_t> bytes) { return Compress(bytes, -MAX_WBITS); }
std::vector<uint8_t> GZip(std::span<const uint8_t> bytes) { return Compress(bytes, GZipWindow); }

bool IsGZip(std::span<const uint8_t> bytes) {
  return bytes.size() >= 3 && bytes[0] == 0x1F && bytes[1] == 0x8B && bytes[2] == 8;
}

std::vector<uint8_t> GUnzip(std::span<const uint8_t> bytes, size_t limit) {
  z_stream unpacker = {};
  if (inflateInit2(&unpacker, GZipWindow) != Z_OK) throw Exception("No memory to unpack");
  std::unique_ptr<z_stream, void (*)(z_stream*)> ending(&unpacker, [](z_stream* z) { inflateEnd(z); });
  std::vector<uint8_t> result;
  size_t filled = 0;
  // A file may consist of several packed ones in a row.
  do {
    int state = Z_OK;
    while (state != Z_STREAM_END) {
      if (filled == result.size()) {
        if (filled > limit)
          throw InvalidDataException("The unpacked data is larger than " + std::to_string(limit) + " bytes");
        result.resize(std::min(std::max(filled * 2, bytes.size() * 4 + 256), limit + 1));
      }
      uInt given = static_cast<uInt>(std::min<size_t>(bytes.size(), 1u << 30));
      uInt room = static_cast<uInt>(std::min<size_t>(result.size() - filled, 1u << 30));
      unpacker.next_in = const_cast<uint8_t*>(bytes.data());
      unpacker.avail_in = given;
      unpacker.next_out = result.data() + filled;
      unpacker.avail_out = room;
      state = inflate(&unpacker, Z_NO_FLUSH);
      if (state != Z_OK && state != Z_STREAM_END) throw InvalidDataException("The gzip data is damaged or cut off");
      bytes = bytes.subspan(given - unpacker.avail_in);
      filled += room - unpacker.avail_out;
    }
    inflateReset(&unpacker);
  } while (IsGZip(bytes));
  if (filled > limit)
    throw InvalidDataException("The unpacked data is larger than " + std::to_string(limit) + " bytes");
  result.resize(filled);
  return result;
}

}  // namespace rt
