#include "tests/long-day/Disk.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>

namespace {

constexpr int64_t kPlenty = INT64_MAX;
std::string watched;
std::atomic<int64_t> room = kPlenty;

// Returns how many of the bytes may be written, or -1 when there is no room.
ssize_t TakeRoom(int file, size_t size) {
  if (room == kPlenty || size == 0) return ssize_t(size);
  char path[4096];
  const ssize_t length = readlink(("/proc/self/fd/" + std::to_string(file)).c_str(), path, sizeof path);
  if (length < 0 || !std::string_view(path, size_t(length)).starts_with(watched)) return ssize_t(size);
  int64_t left = room, taken;
  do taken = std::min(left, int64_t(size));
  while (left != kPlenty && !room.compare_exchange_weak(left, left - taken));
  if (taken > 0) return taken;
  errno = ENOSPC;
  return -1;
}

}  // namespace

// These stand before the system's own functions of the same names, for the whole process.
extern "C" {
ssize_t write(int file, const void* bytes, size_t size) {
  const ssize_t count = TakeRoom(file, size);
  return count < 0 ? count : syscall(SYS_write, file, bytes, count);
}
ssize_t pwrite(int file, const void* bytes, size_t size, off_t position) {
  const ssize_t count = TakeRoom(file, size);
  return count < 0 ? count : syscall(SYS_pwrite64, file, bytes, count, position);
}
}

namespace test {

void Disk::SetFolder(const std::string& folder) { watched = folder; }
void Disk::Fill(int64_t bytesLeft) { room = bytesLeft; }
void Disk::Empty() { room = kPlenty; }
bool Disk::IsFull() { return room != kPlenty; }

}  // namespace test
