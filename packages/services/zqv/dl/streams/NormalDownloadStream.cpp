/*
 * Downloads into the destination file itself, with a one-part head record beside it while the file
 * is incomplete. Opening decides between going on after the bytes that are there and starting
 * over, and Finish removes the record, which marks the file as complete. The slow steps, hashing
 * old bytes and flushing, run outside `_lock` with `_isBusy` set, so that Close need not wait for
 * them.
 */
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
    // Without a record a file of the wanted size counts as complete and is opened without writing
    // one.
    if (present == _head.Size) return;
  } else {
    // A record of several parts says nothing about the destination itself, which then is some older file.
    auto old = MultiFileStream::ReadHead(_fileName);
    // 400 bytes of a 1000-byte file go on at 400; with the file missing `present` is -1, which
    // passes too and starts at 0.
    if (old && old->ThreadCount == 1 && old->IsSameFile(_head) && present <= _head.Size) return;
    MultiFileStream::DeleteParts(_fileName);
  }
  // Goes before the new record is written, or a crash between the two would leave old bytes
  // looking like the start of the new file.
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
  rt::Ref<rt::FileStream> file;
  {
    std::lock_guard guard(_lock);
    _checksumVerifier = verifier;
    if (!verifier || !_fs || _fs->GetLength() == 0) return;
    file = _fs;
    _isBusy = true;
  }
  std::vector<uint8_t> buffer(static_cast<size_t>(std::max(::ZQV::DL::downloadBufferSize, 1)));
  // Reading from here to the end also brings the position back there, where the next Write must
  // append.
  file->SetPosition(0);
  for (size_t count; !IsDisposed() && (count = file->Read(buffer)) > 0;)
    verifier->Write(std::span(buffer).first(count));
  std::lock_guard guard(_lock);
  _isBusy = false;
}

std::optional<std::string> NormalDownloadStream::Finish() {
  rt::Ref<rt::FileStream> file;
  {
    std::lock_guard guard(_lock);
    file = &GetFile();
    _isBusy = true;
  }
  // Without its record the file counts as complete, also after a power cut.
  file->FlushToDisk();
  std::lock_guard guard(_lock);
  // Throws if Close came during the flush; the record then stays and the download can go on later.
  GetFile();
  _fs = nullptr;
  file->Close();
  rt::File::Delete(GetHeadPath());
  return _checksumVerifier ? std::optional(_checksumVerifier->GetResult()) : std::nullopt;
}

void NormalDownloadStream::Close() {
  std::lock_guard guard(_lock);
  // A busy thread still holds its own reference to the file, so only this one is dropped.
  if (_fs && !_isBusy) _fs->Close();
  _fs = nullptr;
}

}  // namespace ZQV::Impl::DL
