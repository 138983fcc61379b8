/*
 * Collects an answer's body in memory or in a file and throws once the stated length or the bytes
 * received pass a limit. Begin checks what the server states, and Receive checks again before it
 * stores a piece, as the length may be unknown or wrong. The file variant writes to the path of a
 * pending replacement, which Finish commits and Fail drops.
 */
#include "engine/net/DownloadHandler.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace rt {

RT_CLASS(DownloadHandler);
RT_CLASS(DownloadBuffer, RT_BASES(DownloadHandler));
RT_CLASS(DownloadFile, RT_BASES(DownloadHandler));

static constexpr int64_t kLargestBuffer = 256 << 20;

// What a server states and what it sends.
static void CheckLength(int64_t length, int64_t limit) {
  if (length > limit) throw InvalidDataException("The answer has more than " + std::to_string(limit) + " bytes");
}

std::string DownloadBuffer::GetText() const {
  return DecodeText(_bytes);
}

void DownloadBuffer::Begin(int64_t length) {
  CheckLength(length, kLargestBuffer);
  // A negative length, which means unknown, would turn into a huge size here.
  if (length > 0) _bytes.reserve(static_cast<size_t>(length));
}

bool DownloadBuffer::Receive(std::span<const uint8_t> bytes) {
  CheckLength(static_cast<int64_t>(_bytes.size() + bytes.size()), kLargestBuffer);
  _bytes.insert(_bytes.end(), bytes.begin(), bytes.end());
  return true;
}

void DownloadFile::Begin(int64_t length) {
  CheckLength(length, _limit);
  if (std::string folder = Path::GetDirectoryName(_path); !folder.empty()) Directory::Create(folder);
  _file = New<FileStream>(_next.emplace(_path).GetPath(), FileMode::Create, FileAccess::Write);
}

bool DownloadFile::Receive(std::span<const uint8_t> bytes) {
  // With a limit of 100 and 90 bytes written, a piece of 11 throws before any of it is written.
  CheckLength(_file->GetPosition() + static_cast<int64_t>(bytes.size()), _limit);
  _file->Write(bytes);
  return true;
}

void DownloadFile::Finish() {
  // The stream is let go before the replacement is committed or dropped.
  _file = nullptr;
  try {
    _next->Commit();
  } catch (...) {
    // A failed commit drops the replacement too, and the caller still gets the error.
    Fail();
    throw;
  }
}

void DownloadFile::Fail() {
  _file = nullptr;
  _next.reset();
}

}  // namespace rt
