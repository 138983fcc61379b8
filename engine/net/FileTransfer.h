#pragma once
#include "engine/files/Stream.h"
#include "engine/net/Transfer.h"

namespace rt {

// Reads a file by its address, a piece at a time, between which the network thread does its other work.
class FileTransfer : public Transfer {
  RT_LOCAL_OBJECT(FileTransfer, Transfer)
  FileTransfer(TransferRequest request, Ref<TransferListener> listener)
      : Transfer(std::move(request), std::move(listener)) {}

  void ReadSome();

 protected:
  void Begin() override;
  void Drop() override;

 private:
  TransferHead Open();

  Ref<Stream> _stream;
  std::vector<uint8_t> _piece;
};

}  // namespace rt
