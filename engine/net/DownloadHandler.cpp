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
RT_CLASS(DownloadScript, RT_BASES(DownloadHandler));

std::string DownloadBuffer::GetText() const {
  return DecodeText(_bytes);
}

void DownloadBuffer::Begin(int64_t length) {
  // A server may state anything: beyond this the memory grows with what really comes.
  constexpr int64_t MostTrusted = 256 << 20;
  if (length > 0) _bytes.reserve(static_cast<size_t>(std::min(length, MostTrusted)));
}

bool DownloadBuffer::Receive(std::span<const uint8_t> bytes) {
  _bytes.insert(_bytes.end(), bytes.begin(), bytes.end());
  return true;
}

void DownloadFile::Begin(int64_t) {
  if (std::string folder = Path::GetDirectoryName(_path); !folder.empty()) Directory::Create(folder);
  _file = New<FileStream>(_next.emplace(_path).GetPath(), FileMode::Create, FileAccess::Write);
}

bool DownloadFile::Receive(std::span<const uint8_t> bytes) {
  _file->Write(bytes);
  return true;
}

void DownloadFile::Finish() {
  _file = nullptr;
  try {
    _next->Commit();
  } catch (...) {
    Fail();
    throw;
  }
}

void DownloadFile::Fail() {
  _file = nullptr;
  _next.reset();
}

DownloadScript::DownloadScript(size_t bufferSize) : _bufferSize(bufferSize) {
  if (bufferSize == 0) throw ArgumentOutOfRangeException("bufferSize");
}

}  // namespace rt
