/*
 * Sets up how each pool makes an object and what happens to one that comes back, and chooses the
 * limits for lists and buffers. Transaction records come back emptied and trimmed, while streams
 * and directories reset themselves through InPool. The block size starts at a default;
 * UpdateBlockSize replaces it and moves the limit of the list pool and the default buffer size
 * along.
 */
#include "saving/simfs/internal/Pooling.h"

#include "saving/simfs/internal/SimDirectory.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

TransactionPooling::TransactionPooling(int maxCapacity, int maxCollectionCapacity)
    : MaxCapacity(maxCapacity),
      MaxCollectionCapacity(std::max(maxCollectionCapacity, 0)),
      FileTransDataPool([] { return std::make_unique<FileTransData>(); }, {},
                        [this](auto& file) {
                          file->writes.Clear();
                          file->writes.TrimExcess(MaxCollectionCapacity);
                        },
                        {}, MaxCollectionCapacity),
      DirTransDataPool([] { return std::make_unique<DirectoryTransactionData>(); }, {},
                       [](auto& directory) { *directory = {}; }, {}, MaxCollectionCapacity),
      RangeListPool([] { return RangeList(); }, {},
                    [this](RangeList& ranges) {
                      ranges.Clear();
                      ranges.TrimExcess(MaxCollectionCapacity);
                    },
                    {}, MaxCapacity) {}

Pooling::Pooling(const Customizer& customizer)
    : IntListPool([] { return std::vector<int>(); }, {}, [](auto& list) { list.clear(); }, {}, DEFAULT_BLOCK_SIZE * 8),
      TransactionPooling(customizer.TransactionsMaxCapacity, customizer.TransactionsMaxCollectionCapacity),
      FileStreamPool([] { return rt::New<SimFileStream>(); }, {}, [](auto& stream) { stream->InPool(); }, {},
                     MIN_CACHE_FILE_SIZE),
      DirectoryPool([this] { return rt::New<SimDirectory>(IntListPool); }, {}, [](auto& dir) { dir->InPool(); }, {},
                    MIN_CACHE_FILE_SIZE),
      TransactionPool(
          []() -> rt::Ref<Transaction> { Fail(ExceptionType::InternalError, "Cannot Create Transaction here"); }, {},
          {}, {}, customizer.TransactionsMaxCapacity),
      _maxBufferSize(customizer.BufferSize) {}

void Pooling::UpdateBlockSize(int blockSize) {
  _blockSize = blockSize;
  // Eight lists for each byte of a block: 1024 gives 8192.
  IntListPool.SetMaxCapacity(blockSize * 8);
}

BufferHolder<uint8_t> Pooling::RentBuffer(int minSize, bool exactSize) const {
  // A size below 1 or above the largest becomes the largest: where that is 8192, a wish for 10000
  // asks for 8192 and a wish for 100 for 100.
  return {minSize < 1 || minSize > GetMaxBufferSize() ? GetMaxBufferSize() : minSize, exactSize};
}

}  // namespace SimFS
