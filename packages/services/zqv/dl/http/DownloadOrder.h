#pragma once
#include "services/zqv/dl/DL.h"
#include "services/zqv/dl/streams/ChecksumVerifiers.h"

namespace ZQV::Impl::DL {

// One mechanism brings all files to disk, for this service and for the older one of the 2D games. This is where the two
// differ.
struct DownloadGeneration {
  // Makes the error that its callers know. The older types have the same numbers, as far as downloaders raise them.
  std::exception_ptr (*makeError)(::ZQV::DL::ErrorType type, const std::string& message, std::exception_ptr inner);
  rt::Ref<IChecksumVerifier> (*makeVerifier)(const std::string& checksumType);
  // Is told on the main thread of the bytes that have arrived.
  void (*reportTraffic)(int count);
  // Whether a file with the right checksum that lies at the destination spares the transfer.
  bool takesFileInPlace;
  // Whether a single connection that breaks is an HttpError. Otherwise the file counts as incomplete.
  bool tellsOfBrokenConnection;

  static const DownloadGeneration current;
};

// One file that is to be downloaded.
struct DownloadOrder {
  std::string url;
  std::string destPath;
  rt::Ref<DownloadOptions> options;
  const DownloadGeneration* generation = &DownloadGeneration::current;
  // Fails where the options ask for what the server cannot do, and tells each kind of failure in one text. Otherwise
  // the file comes as it can, and failures are told as the server and the downloader tell them.
  bool isStrict = true;
};

}  // namespace ZQV::Impl::DL
