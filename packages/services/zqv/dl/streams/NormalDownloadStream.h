#pragma once
#include "engine/files/FileStream.h"
#include "services/zqv/dl/streams/DownloadStream.h"
#include "services/zqv/dl/streams/MFSFormat.h"

namespace ZQV::Impl::DL {

// A download in one piece: straight into its destination, with the ".head" record beside it until it is finished. What
// an earlier attempt has left of the same version of the file is kept, and writing goes on behind it.
class NormalDownloadStream : public DownloadStream {
  RT_LOCAL_OBJECT(NormalDownloadStream, DownloadStream)
  NormalDownloadStream(std::string fileName, std::string eTag, int64_t fileSize);

  const MFSHeadData& GetHead() const { return _head; }
  // Another version of the file is going to arrive, while nothing has been written yet.
  void ChangeHead(std::string eTag, int64_t fileSize);

  bool IsDisposed() const override;
  bool CanWrite() const override { return !IsDisposed(); }
  int64_t GetLength() const override;
  void SetLength(int64_t length) override;
  void Write(std::span<const uint8_t> bytes) override;
  void SetChecksumVerifier(rt::Ref<IChecksumVerifier> verifier) override;
  std::optional<std::string> Finish() override;
  void Close() override;

 private:
  std::string GetHeadPath() const { return _fileName + MFSHeadHelper::HEAD_FILE_SUFFIX; }
  void Open();
  rt::FileStream& GetFile() const;

  const std::string _fileName;
  MFSHeadData _head;
  mutable std::mutex _lock;  // for all below
  rt::Ref<rt::FileStream> _fs;
  bool _isBusy = false;  // a thread reads the file or waits for the disk, and closes it if this stream is closed
  rt::Ref<IChecksumVerifier> _checksumVerifier;
};

}  // namespace ZQV::Impl::DL
