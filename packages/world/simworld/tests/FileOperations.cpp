#include "world/simworld/tests/FileOperations.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <mutex>
#include <utility>

namespace Kestrum::Nimbo::SimWorld::Test::FileOperations {
namespace {

std::recursive_mutex lock;
std::function<void()> next;

void Tell() {
  std::lock_guard guard(lock);
  // What the function itself changes is not told.
  if (auto call = std::exchange(next, nullptr)) {
    call();
    next = std::move(call);
  }
}

}  // namespace

void OnNext(std::function<void()> call) {
  std::lock_guard guard(lock);
  next = std::move(call);
}

std::vector<std::string> CopiesDuring(const std::string& folder, const std::string& copies, int every,
                                      const std::function<void()>& play) {
  std::vector<std::string> all;
  int operations = 0;
  OnNext([&] {
    if (operations++ % every != 0) return;
    all.push_back(copies + "/" + std::to_string(operations));
    std::filesystem::create_directories(copies);
    std::filesystem::copy(folder, all.back(), std::filesystem::copy_options::recursive);
  });
  play();
  OnNext(nullptr);
  return all;
}

// In place of the C library's.
extern "C" {
ssize_t pwrite(int file, const void* bytes, size_t size, off_t at) {
  Tell();
  return syscall(SYS_pwrite64, file, bytes, size, at);
}
ssize_t pwrite64(int file, const void* bytes, size_t size, off64_t at) {
  Tell();
  return syscall(SYS_pwrite64, file, bytes, size, at);
}
int ftruncate(int file, off_t size) noexcept {
  Tell();
  return int(syscall(SYS_ftruncate, file, size));
}
int ftruncate64(int file, off64_t size) noexcept {
  Tell();
  return int(syscall(SYS_ftruncate, file, size));
}
int unlink(const char* path) noexcept {
  Tell();
  return int(syscall(SYS_unlink, path));
}
int rename(const char* from, const char* to) noexcept {
  Tell();
  return int(syscall(SYS_rename, from, to));
}
}

}  // namespace Kestrum::Nimbo::SimWorld::Test::FileOperations
