#pragma once
#include <unistd.h>

#include <utility>

namespace rt {

// An open file, socket or event of the system, by its number. It is closed with this object.
class FileHandle {
 public:
  FileHandle(int number = -1) : _number(number) {}
  FileHandle(FileHandle&& other) noexcept : _number(std::exchange(other._number, -1)) {}
  FileHandle& operator=(FileHandle&& other) noexcept {
    std::swap(_number, other._number);
    return *this;
  }
  ~FileHandle() {
    if (_number >= 0) close(_number);
  }
  operator int() const { return _number; }

 private:
  int _number;
};

}  // namespace rt
