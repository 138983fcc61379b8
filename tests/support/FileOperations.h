#pragma once
#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdio>
#include <functional>
#include <mutex>
#include <utility>

namespace test {

// Tells a test of each operation with which its program changes a file. Only one file of a program may include this: it
// stands in place of functions of the C library.
//
//   FileOperations::OnNext([&] { moments.insert(ReadDisk()); });  ...  FileOperations::OnNext(nullptr);
class FileOperations {
 public:
  // Has the function called before each operation, on the thread that does it; all others wait meanwhile. What the
  // function itself changes is not told.
  static void OnNext(std::function<void()> call) {
    std::lock_guard guard(_lock);
    _next = std::move(call);
  }

  template <class Operation>
  static auto Run(Operation operation) {
    std::lock_guard guard(_lock);
    if (auto call = std::exchange(_next, nullptr)) {
      call();
      _next = std::move(call);
    }
    return operation();
  }

 private:
  static inline std::recursive_mutex _lock;
  static inline std::function<void()> _next;
};

}  // namespace test

extern "C" {
ssize_t pwrite(int file, const void* bytes, size_t size, off_t at) {
  return test::FileOperations::Run([=] { return syscall(SYS_pwrite64, file, bytes, size, at); });
}
ssize_t pwrite64(int file, const void* bytes, size_t size, off64_t at) { return pwrite(file, bytes, size, at); }
int ftruncate(int file, off_t size) noexcept {
  return test::FileOperations::Run([=] { return int(syscall(SYS_ftruncate, file, size)); });
}
int ftruncate64(int file, off64_t size) noexcept { return ftruncate(file, size); }
int unlink(const char* path) noexcept {
  return test::FileOperations::Run([=] { return int(syscall(SYS_unlink, path)); });
}
int rename(const char* from, const char* to) noexcept {
  return test::FileOperations::Run([=] { return int(syscall(SYS_rename, from, to)); });
}
int renameat2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept {
  return test::FileOperations::Run([=] { return int(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags)); });
}
}
