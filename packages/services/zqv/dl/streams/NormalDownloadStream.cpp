#include "services/zqv/dl/streams/NormalDownloadStream.h"

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/dl/streams/MultiFileStream.h"

namespace ZQV::Impl::DL {

NormalDownloadStream::NormalDownloadStream(std::string fileName, std::string eTag, int64_t fileSize)
    : _fileName(std::move(fileName)), _head{1, fileSize, std::move(eTag)} {
  Open();
  _fs = rt::New<rt::FileStream>(_fileName, rt::FileMode::OpenOrCreate, rt::FileAccess::ReadWrite);
  _fs->SetPosition(_fs->GetLength());
}

void NormalDownloadStream::Open() {
  if (std::string folder = rt::Path::GetDirectoryName(_fileName); !folder.empty()) rt::Directory::Create(folder);
  int64_t present = rt::File::Exists(_fileName) ? rt::File::GetSize(_fileName) : -1;
  if (!rt::File::Exists(GetHeadPath())) {
    if (present == _head.Size) return;
  } else {
    // A record of several parts says nothing about the destination itself, which then is some older file.
    auto old = MultiFileStream::ReadHead(_fileName);
    if (old && old->ThreadCount == 1 && old->IsSameFile(_head) && present <= _head.Size) return;
    MultiFileStream::DeleteParts(_fileName);
  }
  rt::File::Delete(_fileName);
  MFSHeadHelper::Write(GetHeadPath(), _head);
}

void NormalDownloadStream::ChangeHead(std::string eTag, int64_t fileSize) {
  std::lock_guard guard(_lock);
  GetFile();
  _head = {1, fileSize, std::move(eTag)};
  MFSHeadHelper::Write(GetHeadPath(), _head);
}

rt::FileStream& NormalDownloadStream::GetFile() const {
  if (!_fs) throw rt::ObjectDisposedException("The download has been closed: " + _fileName);
  return *_fs;
}

bool NormalDownloadStream::IsDisposed() const {
  std::lock_guard guard(_lock);
  return !_fs;
}

int64_t NormalDownloadStream::GetLength() const {
  std::lock_guard guard(_lock);
  return _fs ? _fs->GetLength() : 0;
}

void NormalDownloadStream::SetLength(int64_t length) {
  std::lock_guard guard(_lock);
  GetFile().SetLength(length);
}

void NormalDownloadStream::Write(std::span<const uint8_t> bytes) {
  std::lock_guard guard(_lock);
  GetFile().Write(bytes);
  if (_checksumVerifier) _checksumVerifier->Write(bytes);
}

void NormalDownloadStream::SetChecksumVerifier(rt::Ref<IChecksumVerifier> verifier) {
  std::lock_guard guard(_lock);
  _checksumVerifier = std::move(verifier);
  if (!_checksumVerifier || !_fs || _fs->GetLength() == 0) return;
  std::vector<uint8_t> buffer(static_cast<size_t>(std::max(::ZQV::DL::downloadBufferSize, 1)));
  _fs->SetPosition(0);
  while (size_t count = _fs->Read(buffer)) _checksumVerifier->Write(std::span(buffer).first(count));
}

std::optional<std::string> NormalDownloadStream::Finish() {
  std::lock_guard guard(_lock);
  std::optional<std::string> result;
  if (_checksumVerifier) result = _checksumVerifier->GetResult();
  // Without its record the file counts as complete, also after a power cut.
  GetFile().FlushToDisk();
  GetFile().Close();
  _fs = nullptr;
  rt::File::Delete(GetHeadPath());
  return result;
}

void NormalDownloadStream::Close() {
  std::lock_guard guard(_lock);
  if (_fs) _fs->Close();
  _fs = nullptr;
}

}  // namespace ZQV::Impl::DL
