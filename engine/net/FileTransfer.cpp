/*
 * Answers a request for a file the way a server would: a head with status 200 and the length, or
 * 404 when the file or its folder is missing, then the body in pieces. Begin delivers the head and
 * registers with the network, and each ReadSome hands on one piece. An error from the file ends
 * the transfer as failed, one thrown by the listener as refused.
 */
#include "engine/net/FileTransfer.h"

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/files/FileAddress.h"
#include "engine/net/Network.h"

namespace rt {
namespace {

constexpr int64_t PieceSize = 256 << 10;

}  // namespace

TransferHead FileTransfer::Open() {
  try {
    _stream = FileAddress(_request.url).OpenRead();
    int64_t length = _stream->GetLength();
    return {200, "200 OK", {{"Content-Length", std::to_string(length)}}, length};
  } catch (const FileNotFoundException& error) {
    return {404, error.GetMessage(), {}, 0};
  } catch (const DirectoryNotFoundException& error) {
    return {404, error.GetMessage(), {}, 0};
  }
}

void FileTransfer::Begin() {
  TransferHead head;
  try {
    head = Open();
  } catch (const std::exception& error) {
    return End(TransferEnd::Failed, error.what());
  }
  // Taken before the head is moved away. It is 0 for HEAD, an empty file or a 404, and the
  // transfer then ends without reading.
  int64_t length = _request.method == "HEAD" ? 0 : head.length;
  try {
    GetListener().OnHead(std::move(head));
  } catch (const std::exception& error) {
    return End(TransferEnd::Refused, error.what());
  }
  if (length == 0) return End(TransferEnd::Whole);
  // A file of 1,000 bytes gets a buffer of 1,000, a larger one at most 262,144.
  _piece.resize(static_cast<size_t>(std::min(length, PieceSize)));
  Network::Get().AddFile(this);
}

void FileTransfer::ReadSome() {
  size_t filled = 0;
  try {
    filled = _stream->Read(_piece);
  } catch (const std::exception& error) {
    return End(TransferEnd::Failed, error.what());
  }
  // An empty read marks the end of the body; the stated length is not counted down.
  if (filled == 0) return End(TransferEnd::Whole);
  try {
    GetListener().OnBody(std::span(_piece).first(filled));
  } catch (const std::exception& error) {
    End(TransferEnd::Refused, error.what());
  }
}

void FileTransfer::Drop() {
  Network::Get().RemoveFile(this);
  _stream = nullptr;
}

}  // namespace rt
