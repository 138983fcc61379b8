#pragma once
#include <gtest/gtest.h>

#include "engine/files/MemoryStream.h"
#include "saving/simfs/Filebase.h"

namespace SimFS {

// Memory that can be told to fail, and to read fewer bytes than there are.
class TestStream : public rt::MemoryStream {
  RT_LOCAL_OBJECT(TestStream, rt::MemoryStream)
  using MemoryStream::MemoryStream;

  bool CanWrite() const override { return writable; }
  size_t Read(std::span<uint8_t> buffer) override {
    return MemoryStream::Read(buffer.first(std::min(buffer.size(), longestRead)));
  }
  // The failing write leaves its first half behind.
  void Write(Bytes bytes) override {
    bool fails = writes++ == failAtWrite;
    MemoryStream::Write(fails ? bytes.first(bytes.size() / 2) : bytes);
    if (fails) throw rt::IOException("The disk is full");
  }
  void Close() override { closed = true; }

  int writes = 0, failAtWrite = -1;
  size_t longestRead = SIZE_MAX;
  bool writable = true, closed = false;
};

// Gives the code of the SimFSException that the call throws.
std::optional<ExceptionType> CodeOf(auto call) {
  try {
    call();
    return std::nullopt;
  } catch (const SimFSException& error) {
    return error.GetExceptionType();
  }
}
#define EXPECT_CODE(call, code) EXPECT_EQ(CodeOf([&] { call; }), ExceptionType::code)

std::string MessageOf(auto call) {
  try {
    call();
    return "no error";
  } catch (const rt::Exception& error) {
    return error.GetMessage();
  }
}
#define EXPECT_MESSAGE(call, text) EXPECT_EQ(MessageOf([&] { call; }), text)

inline Bytes BytesOf(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }

// Every file's content and then its attributes, by path. Directories end in a slash.
using Tree = std::map<std::string, std::pair<std::string, std::vector<uint8_t>>>;
Tree ReadTree(Filebase& files);
// Checks that each used block and inode belongs to exactly one entry of the tree, and no other does.
void ExpectNothingLostOrShared(Filebase& files);

// The long runs are these tests with a larger number in the environment.
inline int Rounds(const char* variable, int usual) { return getenv(variable) ? atoi(getenv(variable)) : usual; }

}  // namespace SimFS
