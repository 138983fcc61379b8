/*
 * Converts directory slots between their fields and their bytes, and decides how much room a name
 * gets. The constructor, the writer and the reader share one length check, so lengths that
 * contradict each other are refused on the way in and on the way out.
 */
#include "saving/simfs/internal/DirectoryEntryData.h"

#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

static void CheckLengths(int entryLength, int nameLength) {
  using Entry = DirectoryEntryData;
  if (entryLength > Entry::SIZE_MAX_)
    throw rt::ArgumentOutOfRangeException(fmt::format("the entryLength is longer than {}", Entry::SIZE_MAX_));
  if (nameLength > Entry::MAX_NAME_LENGTH)
    throw rt::ArgumentOutOfRangeException(fmt::format("the nameLength is longer than {}", Entry::MAX_NAME_LENGTH));
  // The limits fit together: the longest name, 248 bytes, plus the 7 fixed bytes fills the longest
  // slot, 255.
  if (entryLength < nameLength + Entry::DATA_SIZE_OF_THE_REST)
    throw rt::ArgumentException(
        fmt::format("nameLength should always smaller than entryLength - {}", Entry::DATA_SIZE_OF_THE_REST));
}

DirectoryEntryData::DirectoryEntryData(int entryLength, int nameLength, int inodeGlobalIndex, InodeUsage usage)
    : entryLength(entryLength), nameLength(nameLength), usage(usage), inodeGlobalIndex(inodeGlobalIndex) {
  // These are the int parameters, not the one-byte fields of the same name, so 300 is refused
  // instead of being checked as 44.
  CheckLengths(entryLength, nameLength);
}

int DirectoryEntryData::GetRegulatedNameLength(int nameLength) {
  if (nameLength > SIZE_MAX_)
    throw rt::ArgumentOutOfRangeException(fmt::format("nameLength should shorter than {}", MAX_NAME_LENGTH));
  if (nameLength < 64) return SimUtil::Number::NextPowerOf2(nameLength);
  // A name of 230 bytes would round to 256; the cap makes it 248, so the whole slot still fits its
  // one-byte length.
  return std::min(SimUtil::Number::NextMultipleOf(nameLength, 32), MAX_NAME_LENGTH);
}

int DirectoryEntryData::GetMaxNameLength(int entryLength) {
  if (entryLength <= DATA_SIZE_OF_THE_REST) throw rt::ArgumentOutOfRangeException("entryLengthis too small");
  return entryLength - DATA_SIZE_OF_THE_REST;
}

void DirectoryEntryData::ThrowsIfNotValid() const {
  if (entryLength == 0 || nameLength == 0 || IsFree() || usage > InodeUsage::Directory || inodeGlobalIndex < 0)
    Fail(ExceptionType::InvalidDirectory, "a used entry is damaged");
}

void DirectoryEntryData::ThrowsIfNotEmpty() const {
  if (!IsFree() || inodeGlobalIndex >= 0) Fail(ExceptionType::InvalidDirectory, "an entry that should be free is not");
}

// The slot keeps its length whatever the new name needs: one of 39 bytes takes names of up to 32.
DirectoryEntryData DirectoryEntryData::ReUse(int nameLength, int inodeGlobalIndex, InodeUsage usage) const {
  if (entryLength < nameLength + DATA_SIZE_OF_THE_REST) throw rt::ArgumentOutOfRangeException("nameLength");
  return {entryLength, nameLength, inodeGlobalIndex, usage};
}

void DirectoryEntryData::WriteToBuffer(std::span<uint8_t> buffer, DirectoryEntryData entryData, std::string_view name) {
  if (buffer.size() < entryData.entryLength)
    throw rt::ArgumentException(
        fmt::format("buffer.Length: {} is shorter than the data: {}", buffer.size(), entryData.entryLength));
  CheckLengths(entryData.entryLength, static_cast<int>(name.size()));
  buffer[0] = entryData.entryLength;
  // The stored length is that of the given name, not entryData.nameLength. Bytes between the name
  // and the end of the slot stay as the buffer had them.
  buffer[1] = static_cast<uint8_t>(name.size());
  buffer[2] = static_cast<uint8_t>(entryData.usage);
  StoreNumber(buffer, 3, entryData.inodeGlobalIndex);
  std::ranges::copy(name, buffer.begin() + DATA_SIZE_OF_THE_REST);
}

int DirectoryEntryData::ReadFromBuffer(Bytes buffer, DirectoryEntryData& entry, std::string& name) {
  entry = {};
  name.clear();
  // A first byte of 0 passes here but fails in CheckLengths, which also guarantees that the fixed
  // fields and the name lie inside the buffer.
  if (buffer.size() < 2 || buffer.size() < buffer[0]) return 0;
  CheckLengths(buffer[0], buffer[1]);
  entry = {buffer[0], buffer[1], LoadNumber<int32_t>(buffer, 3), static_cast<InodeUsage>(buffer[2])};
  if (!entry.IsFree()) name.assign(reinterpret_cast<const char*>(buffer.data()) + DATA_SIZE_OF_THE_REST, buffer[1]);
  return entry.entryLength;
}

}  // namespace SimFS
