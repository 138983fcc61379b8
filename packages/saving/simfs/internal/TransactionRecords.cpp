/*
 * Keeps a file's uncommitted bytes as sorted pieces. Write fills the gaps between them and
 * overwrites what they already hold, Truncate cuts from the back, and Overlay copies them over a
 * reader's buffer. Write and Overlay both start at the piece that FirstEndingAfter finds.
 */
#include "saving/simfs/internal/TransactionRecords.h"

namespace SimFS {

BufferHolder<uint8_t> RentCopy(Bytes bytes) {
  BufferHolder<uint8_t> copy(static_cast<int>(bytes.size()), true);
  std::ranges::copy(bytes, copy.GetSpan().begin());
  return copy;
}

void FileTransData::Write(int position, Bytes data) {
  for (int i = FirstEndingAfter(position); !data.empty(); ++i) {
    // With 10 to 20 buffered, 15 bytes at 5 first add a piece for 5 to 10. That piece takes slot
    // i, so ++i lands on the old one, which receives the other 10 bytes.
    int next = i < writes.GetCount() ? writes[i].Location : std::numeric_limits<int>::max();
    Bytes part = data.first(std::min<size_t>(data.size(), (position < next ? next : writes[i].GetEnd()) - position));
    if (position < next)
      writes.Add({position, RentCopy(part)});
    else
      std::ranges::copy(part, writes.DangerouslyAt(i).Data.GetSpan().begin() + (position - next));
    position += static_cast<int>(part.size());
    data = data.subspan(part.size());
  }
}

void FileTransData::Truncate(int length) {
  storedLength = std::min(storedLength, length);
  while (GetMaxLength() > length) {
    WriteOperation& last = writes.DangerouslyAt(writes.GetCount() - 1);
    if (last.Location < length)
      last.Data = last.Data.Slice(0, length - last.Location);
    else
      writes.RemoveAt(writes.GetCount() - 1);
  }
}

void FileTransData::Overlay(int position, std::span<uint8_t> buffer) const {
  int end = position + static_cast<int>(buffer.size());
  for (int i = FirstEndingAfter(position); i < writes.GetCount() && writes[i].Location < end; ++i) {
    const WriteOperation& write = writes[i];
    int from = std::max(position, write.Location), to = std::min(end, write.GetEnd());
    std::copy_n(write.Data.GetSpan().begin() + (from - write.Location), to - from, buffer.begin() + (from - position));
  }
}

int FileTransData::FirstEndingAfter(int position) const {
  int index = writes.Search(position);
  if (index >= 0) return index;
  // As pieces never overlap, only the one just before the position can reach past it.
  index = ~index;
  return index > 0 && writes[index - 1].GetEnd() > position ? index - 1 : index;
}

}  // namespace SimFS
