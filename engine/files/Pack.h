#pragma once
#include <cstdint>
#include <span>
#include <vector>

// Packing of bytes in memory.
namespace rt {

std::vector<uint8_t> Deflate(std::span<const uint8_t> bytes);

std::vector<uint8_t> GZip(std::span<const uint8_t> bytes);
bool IsGZip(std::span<const uint8_t> bytes);
// An InvalidDataException for damaged data, and for more than `limit` bytes of content.
std::vector<uint8_t> GUnzip(std::span<const uint8_t> bytes, size_t limit = size_t{1} << 30);

}  // namespace rt
