#pragma once
#include "saving/simfs/Format.h"
#include "saving/simfs/internal/LengthIndex.h"

namespace SimFS {

// Hands out runs of bits; a set bit is in use. It knows the free runs (fragments) below its never-used tail, so that
// finding room scans no bits. The last bit counts as free but is never handed out.
class Bitmap {
 public:
  Bitmap(Bytes bitmap, IntListPool& pool);
  Bitmap(int byteLength, IntListPool& pool);
  Bitmap(const Bitmap&) = delete;

  // Takes over other bytes of the same length.
  void ReInitialize(Bytes bitmap);
  void Clear();

  int GetRawLength() const { return static_cast<int>(_bitmap.size()); }
  int GetSize() const { return 8 * GetRawLength(); }
  Bytes GetBytes() const { return _bitmap; }
  int GetFreeBits() const { return _freeBits; }

  // Splits a bit's index into its byte and its place in that byte; Combine does the opposite.
  std::pair<int, int> ReadIndex(int index) const;
  static int Combine(int byteIndex, int bitOffset) { return byteIndex * 8 + bitOffset; }
  bool Check(int index) const;
  bool RangeCheck(int index, int count, bool flag) const;

  // Sets a run in the smallest fragment that holds it, else at the tail. Returns its start, or -1 without room.
  int Allocate(int length);
  // Sets exactly these bits, or none when one of them is taken.
  bool ExpandAllocation(int blockIndex, int blockCount);
  // Sets bits from blockIndex on in small steps until one fails, and returns how many it has set.
  int ExpandAllocationAtBest(int blockIndex, int maxBlockCount);
  void Free(int position, int length);

  // Pictures for debugging, 16 bits to the line.
  std::string ToString() const;
  std::string FragmentsToString() const;

 private:
  void Initialize();
  void Update(int index, int length, bool flag);
  void AddLengthIndex(int length, int start);
  void RemoveLengthIndex(int length, int start);

  std::vector<uint8_t> _bitmap;
  RangeList _fragments;
  LengthIndex _fragIndicesByLen;
  int _firstNonFragIndex = 0;  // where the tail starts
  int _freeBits = 0;
};

}  // namespace SimFS
