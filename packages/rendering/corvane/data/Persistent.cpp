/*
 * Turns ints and floats into four raw bytes and back. Floats lend their bits to an int both ways,
 * so Write(int) and ReadInt alone touch the stream, and the byte order is settled there.
 */
#include "rendering/corvane/data/Persistent.h"

#include <array>
#include <bit>

namespace Corvane::Data {

static_assert(std::endian::native == std::endian::little);
using FourBytes = std::array<uint8_t, 4>;

void PersistentDataWriter::Write(int value) { writer->Write(std::bit_cast<FourBytes>(value)); }
void PersistentDataWriter::Write(float value) { Write(std::bit_cast<int>(value)); }
void PersistentDataWriter::WriteAll(std::initializer_list<float> values) {
  for (float value : values) Write(value);
}

int PersistentDataReader::ReadInt() {
  FourBytes bytes;
  reader->ReadExactly(bytes);
  return std::bit_cast<int>(bytes);
}
float PersistentDataReader::ReadFloat() { return std::bit_cast<float>(ReadInt()); }

}  // namespace Corvane::Data
