#pragma once
#include <mutex>
#include <optional>

#include "engine/files/Stream.h"
#include "services/zqv/dl/streams/ChecksumVerifiers.h"

namespace ZQV::Impl::DL {

// Where a download goes. It may be written by one thread while another asks how far it is or closes it; what is written
// after that throws an ObjectDisposedException.
class DownloadStream : public rt::Stream {
  RT_LOCAL_OBJECT(DownloadStream, rt::Stream)

  virtual bool IsDisposed() const = 0;
  // Gets all bytes of the file, also those that are there already.
  virtual void SetChecksumVerifier(rt::Ref<IChecksumVerifier> verifier) = 0;
  // Completes the file, closes it and gives its checksum, none without a verifier.
  virtual std::optional<std::string> Finish() = 0;
};

}  // namespace ZQV::Impl::DL
