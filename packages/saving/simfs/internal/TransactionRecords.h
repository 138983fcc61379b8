#pragma once
#include <map>
#include <set>

#include "saving/simfs/internal/BufferHolder.h"
#include "saving/simfs/internal/DirectoryEntryData.h"
#include "saving/simfs/internal/SortedList.h"

// What a transaction notes about the files, directories and groups that it changes.
namespace SimFS {

struct WriteOperation {
  int GetEnd() const { return Location + Data.GetLength(); }

  int Location = 0;
  BufferHolder<uint8_t> Data;
};

struct WriteOperationComparer {
  int operator()(const WriteOperation& x, int location) const { return x.Location - location; }
  int operator()(const WriteOperation& x, const WriteOperation& y) const { return x.Location - y.Location; }
};

// The content of a file that is not yet committed: the first `storedLength` bytes of its blocks, with the writes laid
// over them. Writes never overlap one another, and they cover all that lies behind the stored bytes.
struct FileTransData {
  // Bytes that are buffered already are overwritten where they lie, so the write made last wins.
  void Write(int position, Bytes data);
  void Truncate(int length);
  // Copies what is buffered for this part of the file into the buffer and leaves the rest of it alone.
  void Overlay(int position, std::span<uint8_t> buffer) const;
  int GetMaxLength() const { return writes.GetCount() > 0 ? writes[writes.GetCount() - 1].GetEnd() : 0; }

  int storedLength = 0;
  // Is lower for the files that the transaction has changed earlier.
  int64_t turn = 0;
  SortedList<WriteOperation, WriteOperationComparer> writes;

 private:
  int FirstEndingAfter(int position) const;
};

struct DirectoryEntryChangeData {
  DirectoryEntryData EntryData;
  std::string Name;
};

struct DirectoryTransactionData {
  // The slots of the sub-directories in or below which something has changed.
  std::set<int> childrenChanges;
  // The changed slots as they were.
  std::map<int, DirectoryEntryChangeData> entryChanges;
  // The number of slots before the first change; -1 while the record only marks the way to changed sub-directories.
  int originEntryCount = -1;
};

struct BlockGroupTransData {
  BufferHolder<uint8_t> InodeBitmap, BlockBitmap;
};

BufferHolder<uint8_t> RentCopy(Bytes bytes);

}  // namespace SimFS
