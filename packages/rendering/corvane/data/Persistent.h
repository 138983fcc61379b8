/*
 * Writes and reads numbers, vectors and quaternions as runs of raw values. Larger types break down
 * into floats and floats into ints, so a single write and a single read reach the stream. No type
 * or count is recorded: Load has to ask for the same kinds in the same order as Save gave them.
 */
#pragma once
#include <array>
#include <bit>

#include "engine/files/Stream.h"
#include "engine/math/Quaternion.h"

// Numbers in a stream, four bytes each with the lowest first, and nothing between them. They are read in the order in
// which they were written. The stream's errors reach the caller.
namespace Corvane::Data {

// bit_cast keeps the bytes as memory holds them, so the lowest comes first only on such a machine.
static_assert(std::endian::native == std::endian::little);
using FourBytes = std::array<uint8_t, 4>;

class PersistentDataWriter {
 public:
  explicit PersistentDataWriter(rt::Ref<rt::Stream> stream) : writer(std::move(stream)) {}
  void Write(int value) { writer->Write(std::bit_cast<FourBytes>(value)); }
  void Write(float value) { Write(std::bit_cast<int>(value)); }
  void Write(rt::Vector2 value) { WriteAll({value.x, value.y}); }
  void Write(rt::Vector3 value) { WriteAll({value.x, value.y, value.z}); }
  void Write(rt::Vector4 value) { WriteAll({value.x, value.y, value.z, value.w}); }
  void Write(rt::Quaternion value) { WriteAll({value.x, value.y, value.z, value.w}); }

 private:
  void WriteAll(std::initializer_list<float> values) {
    for (float value : values) Write(value);
  }
  rt::Ref<rt::Stream> writer;
};

class PersistentDataReader {
 public:
  explicit PersistentDataReader(rt::Ref<rt::Stream> stream) : reader(std::move(stream)) {}
  int ReadInt() {
    FourBytes bytes;
    reader->ReadExactly(bytes);
    return std::bit_cast<int>(bytes);
  }
  float ReadFloat() { return std::bit_cast<float>(ReadInt()); }
  // A braced list is evaluated from left to right, which makes x the first float read, as it was
  // the first written.
  rt::Vector2 ReadVector2() { return {ReadFloat(), ReadFloat()}; }
  rt::Vector3 ReadVector3() { return {ReadFloat(), ReadFloat(), ReadFloat()}; }
  rt::Vector4 ReadVector4() { return {ReadFloat(), ReadFloat(), ReadFloat(), ReadFloat()}; }
  rt::Quaternion ReadQuaternion() { return {ReadFloat(), ReadFloat(), ReadFloat(), ReadFloat()}; }

 private:
  rt::Ref<rt::Stream> reader;
};

class IPersistent {
 public:
  virtual void Save(PersistentDataWriter& writer) = 0;
  virtual void Load(PersistentDataReader& reader) = 0;

 protected:
  // Protected and not virtual, so nothing can be deleted through this interface.
  ~IPersistent() = default;
};

}  // namespace Corvane::Data
