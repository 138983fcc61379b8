/*
 * Finds, sets and clears runs of bits without searching the bytes for room. Four things must
 * always agree: the bits, the list of free fragments, the index of those fragments by length, and
 * the start of the tail, above which no bit is set. Changes to the fragment list reach the length
 * index through callbacks, and Update is the single place where runs of bits are flipped and the
 * free count follows. Initialize derives all the rest from the bytes.
 */
#include "saving/simfs/internal/Bitmap.h"

#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

Bitmap::Bitmap(Bytes bitmap, IntListPool& pool) : _bitmap(bitmap.begin(), bitmap.end()), _fragIndicesByLen(pool) {
  if (bitmap.empty()) throw rt::ArgumentException("bitmap size is 0");
  // The callbacks hold this object's address, so it must stay where it was built. They get start
  // before length, while the index methods take length first.
  _fragments.SetCallbacks([this](int start, int length) { RemoveLengthIndex(length, start); },
                          [this](int start, int length) { AddLengthIndex(length, start); });
  Initialize();
}

Bitmap::Bitmap(int byteLength, IntListPool& pool) : Bitmap(std::vector<uint8_t>(byteLength), pool) {}

void Bitmap::ReInitialize(Bytes bitmap) {
  if (bitmap.size() != _bitmap.size())
    Fail(ExceptionType::InvalidBlockGroup, "trying to load blockgroup info to an instance with a different blockSize");
  std::ranges::copy(bitmap, _bitmap.begin());
  Initialize();
}

void Bitmap::Clear() {
  std::ranges::fill(_bitmap, 0);
  Initialize();
}

void Bitmap::Initialize() {
  _fragments.Clear();
  _fragIndicesByLen.Clear();
  _firstNonFragIndex = 0;
  _freeBits = GetSize();
  for (int byte = 0; byte < GetRawLength(); ++byte) {
    _freeBits -= std::popcount(_bitmap[byte]);
    // Each round handles the lowest set bit and then removes it. With a first byte of 19 (bits 0,
    // 1 and 4), the tail start moves to 1 and 2; bit 4 then leaves the fragment {2, 2} behind and
    // moves the tail to 5.
    for (unsigned bits = _bitmap[byte]; bits != 0; bits &= bits - 1) {
      int used = Combine(byte, std::countr_zero(bits));
      if (used > _firstNonFragIndex) _fragments.AddRange({_firstNonFragIndex, used - _firstNonFragIndex});
      _firstNonFragIndex = used + 1;
    }
  }
}

std::pair<int, int> Bitmap::ReadIndex(int index) const {
  if (index < 0 || index >= GetSize()) throw rt::ArgumentOutOfRangeException("index");
  return {index / 8, index % 8};
}

bool Bitmap::Check(int index) const {
  auto [byte, bit] = ReadIndex(index);
  return _bitmap[byte] >> bit & 1;
}

bool Bitmap::RangeCheck(int index, int count, bool flag) const {
  // A count of 0 returns true, and a range that runs past the end throws from Check, unless an
  // earlier bit has already settled the answer.
  for (int i = 0; i < count; ++i)
    if (Check(index + i) != flag) return false;
  return true;
}

int Bitmap::Allocate(int length) {
  int start = _firstNonFragIndex;
  if (auto fragment = _fragIndicesByLen.FindBest(length)) {
    // Taken before RemoveRange, whose callbacks change the index that the fragment came from. The
    // run is cut from the fragment's front, so it either uses the fragment up or shortens it;
    // another result means the two lists disagree.
    start = fragment->start;
    auto result = _fragments.RemoveRange({start, length});
    if (result != RangeList::RemoveResult::Removed && result != RangeList::RemoveResult::Shrinked)
      Fail(ExceptionType::BitmapMessedUp, "_fragments is desynced");
  } else {
    // The comparison keeps the last bit back. With 8 bits and the tail at 5, a length of 2 fits,
    // but 3 would take bit 7 and gives -1.
    if (length >= GetSize() - start) return -1;
    _firstNonFragIndex += length;
  }
  Update(start, length, true);
  return start;
}

bool Bitmap::ExpandAllocation(int blockIndex, int blockCount) {
  // Both tests run before anything is changed, so a refusal leaves the bitmap as it was. The first
  // one also keeps the last bit free.
  if (blockCount >= GetSize() - blockIndex || !RangeCheck(blockIndex, blockCount, false)) return false;
  if (blockIndex >= _firstNonFragIndex) {
    // Bits skipped between the old tail and the new run become a fragment, or they would be lost
    // to Allocate. With the tail at 5, setting 2 bits from 7 on adds the fragment {5, 2} and moves
    // the tail to 9.
    if (blockIndex > _firstNonFragIndex) _fragments.AddRange({_firstNonFragIndex, blockIndex - _firstNonFragIndex});
    _firstNonFragIndex = blockIndex + blockCount;
  } else {
    int index = _fragments.IndexOf(blockIndex);
    if (index >= 0 && _fragments[index].length < blockCount)
      Fail(ExceptionType::BitmapMessedUp, "fragment over shrinked");
    if (_fragments.RemoveRange({blockIndex, blockCount}) == RangeList::RemoveResult::NoChange)
      Fail(ExceptionType::BitmapMessedUp, "expand error encountered");
  }
  Update(blockIndex, blockCount, true);
  return true;
}

int Bitmap::ExpandAllocationAtBest(int blockIndex, int maxBlockCount) {
  if (maxBlockCount < 1) throw rt::ArgumentOutOfRangeException("maxBlockCount");
  int wanted = std::min(maxBlockCount, GetSize() - blockIndex), gained = 0;
  int step = maxBlockCount < 4 ? 1 : SimUtil::Number::BitLength(maxBlockCount);
  while (gained < wanted) {
    int count = std::min(wanted - gained, step);
    // A step is taken whole or not at all. With a maximum of 3 the step is 1, so from bit 4 on
    // with bit 6 taken, the result is 2. Longer steps may stop short of free bits at the start of
    // the refused step.
    if (!ExpandAllocation(blockIndex + gained, count)) break;
    gained += count;
  }
  return gained;
}

void Bitmap::Free(int position, int length) {
  if (position >= _firstNonFragIndex)
    throw rt::ArgumentOutOfRangeException("position is greater than _firstNonFragIndex");
  // Runs first, so that freeing a bit that is already free fails before the fragments are touched.
  Update(position, length, false);
  _fragments.AddRange({position, length}, _firstNonFragIndex);
}

void Bitmap::Update(int index, int length, bool flag) {
  // All bits are tested before the first is flipped, so a failure changes none of them. It also
  // makes the XOR below right, which would otherwise turn bits that already had the wanted value
  // the wrong way.
  for (int i = index; i < index + length; ++i)
    if (Check(i) == flag) Fail(ExceptionType::WrongBit, "the bit at: {} is already been set to {:d}", i, flag);
  for (int i = index; i < index + length; ++i) _bitmap[i / 8] ^= 1 << i % 8;
  _freeBits += flag ? -length : length;
}

void Bitmap::AddLengthIndex(int length, int start) {
  if (start < 0 || start > GetSize()) Fail(ExceptionType::WrongBit, "bitIndex: {} is out of range", start);
  _fragIndicesByLen.Add(length, start);
}

void Bitmap::RemoveLengthIndex(int length, int start) {
  if (!_fragIndicesByLen.Remove(length, start)) Fail(ExceptionType::BitmapMessedUp, "_fragIndicesByLen is desynced");
}

std::string Bitmap::ToString() const {
  std::string text;
  for (int i = 0; i < GetSize(); ++i) {
    if (i > 0 && i % 16 == 0) text += '\n';
    text += Check(i) ? '*' : '-';
  }
  return text;
}

std::string Bitmap::FragmentsToString() const {
  std::string text;
  for (int i = 0; i < GetSize(); ++i) {
    // Drawn from the fragments and the tail, not from the bits. Each '+' here should face a '-' in
    // ToString; a difference shows that the two have drifted apart.
    text += i >= _firstNonFragIndex || _fragments.IsInRange(i) ? '+' : '*';
    if (i % 16 == 15) text += '\n';
  }
  return fmt::format("{}\nfnfi: {}", text, _firstNonFragIndex);
}

}  // namespace SimFS
