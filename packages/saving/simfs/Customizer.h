#pragma once
#include <cstdint>
#include <string_view>

namespace SimFS {

// Decides which entry names are the same.
struct NameComparer {
  bool (*Equals)(std::string_view, std::string_view);
  size_t (*Hash)(std::string_view);

  static const NameComparer Ordinal;
  static const NameComparer IgnoreCase;
};

// The settings of one open container; none of them is stored in it.
struct Customizer {
  ::SimFS::NameComparer NameComparer = ::SimFS::NameComparer::Ordinal;
  // The size of rented buffers; below 1 it is eight blocks.
  int BufferSize = 0;
  // Unchanged directories are unloaded once more than this many are loaded.
  int MaxCachedDirectoires = 100;
  int MaxCachedBlockGroupHead = 12800;
  // Has no effect.
  int MaxCachedTransactions = 100;
  // How many ended transactions are kept for reuse, and how large their collections may stay.
  int TransactionsMaxCapacity = 16;
  int TransactionsMaxCollectionCapacity = 32;
};

// Says how a file should grow. Files choose their growth themselves, so nothing asks for it.
struct FileExpandPolicy {
  bool expandByBlockCount = false;
  int blockCount = 0;

  static FileExpandPolicy Default() { return {}; }
  static FileExpandPolicy ByBlockCount(int count) { return {true, count}; }
};

}  // namespace SimFS
