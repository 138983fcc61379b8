#pragma once
#include <memory>

#include "engine/core/Object.h"
#include "saving/simfs/Customizer.h"
#include "saving/simfs/internal/CrudeObjectPool.h"
#include "saving/simfs/internal/RangeList.h"
#include "saving/simfs/internal/TransactionRecords.h"

namespace SimFS {

class SimDirectory;
class SimFileStream;
class Transaction;

// The records and lists that transactions borrow. They come back emptied and trimmed.
struct TransactionPooling {
  TransactionPooling(int maxCapacity, int maxCollectionCapacity);

  const int MaxCapacity, MaxCollectionCapacity;
  CrudeObjectPool<std::unique_ptr<FileTransData>> FileTransDataPool;
  CrudeObjectPool<std::unique_ptr<DirectoryTransactionData>> DirTransDataPool;
  CrudeObjectPool<RangeList> RangeListPool;
};

// The pools and buffer sizes of one open container.
class Pooling {
 public:
  static constexpr int MIN_CACHE_FILE_SIZE = 100, MIN_BUFFER_SIZE = 1024, DEFAULT_BLOCK_SIZE = 1024;

  explicit Pooling(const Customizer& customizer);
  Pooling(const Pooling&) = delete;

  void UpdateBlockSize(int blockSize);
  int GetMaxBufferSize() const { return _maxBufferSize >= 1 ? _maxBufferSize : _blockSize * 8; }
  void SetMaxBufferSize(int value) { _maxBufferSize = value < 1 ? value : std::max(value, MIN_BUFFER_SIZE); }
  // Lends a buffer, never above the largest buffer size, so callers loop. Without a size it lends the largest.
  BufferHolder<uint8_t> RentBuffer(int minSize = 0, bool exactSize = false) const;

  CrudeObjectPool<std::vector<int>> IntListPool;
  ::SimFS::TransactionPooling TransactionPooling;
  CrudeObjectPool<rt::Ref<SimFileStream>> FileStreamPool;
  CrudeObjectPool<rt::Ref<SimDirectory>> DirectoryPool;
  // Creates nothing: ask HasItem first.
  CrudeObjectPool<rt::Ref<Transaction>> TransactionPool;

 private:
  int _maxBufferSize;
  int _blockSize = DEFAULT_BLOCK_SIZE;
};

// Passes over the pooled objects that a former user still refers to: a stale handle stays dead for good.
template <class T>
rt::Ref<T> GetUnshared(CrudeObjectPool<rt::Ref<T>>& pool) {
  while (true)
    if (rt::Ref<T> item = pool.Get(); !item->IsShared()) return item;
}

}  // namespace SimFS
