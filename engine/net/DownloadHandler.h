#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/Object.h"
#include "engine/files/FileReplacement.h"

namespace rt {

// Takes the body of an answer. A request calls these on its own thread, in the order Begin, Receive for each piece, then
// Finish or Fail. An error thrown by one of them ends the request with a data-processing error of that text.
class DownloadHandler : public Object {
  RT_OBJECT(DownloadHandler)

  // Whether the text that comes with a failure, such as status 404, is a body too.
  virtual bool TakesFailures() const { return false; }
  // Its own idea of how far it is, from 0 to 1; else the request counts the bytes of the answer.
  virtual std::optional<float> GetProgress() const { return {}; }

  // The answer's head is known; a negative length is unknown.
  virtual void Begin(int64_t length) {}
  // Takes the next piece of the answer's body. Returning false stops the request.
  virtual bool Receive(std::span<const uint8_t> bytes) = 0;
  virtual void Finish() {}
  virtual void Fail() {}

 protected:
  // Returns the address of the handler's request, for use in messages.
  const std::string& GetUrl() const { return _url; }

 private:
  friend class WebRequest;
  std::string _url;
};

// Keeps the body in memory, up to 256 MB: a server may send without end. Classes above it may turn it into something
// else in Finish().
class DownloadBuffer : public DownloadHandler {
  RT_OBJECT(DownloadBuffer)
  const std::vector<uint8_t>& GetBytes() const { return _bytes; }
  std::vector<uint8_t> TakeBytes() { return std::move(_bytes); }
  // As UTF-8, or what its byte-order mark says.
  std::string GetText() const;

  bool TakesFailures() const override { return true; }
  void Begin(int64_t length) override;
  bool Receive(std::span<const uint8_t> bytes) override;

 private:
  std::vector<uint8_t> _bytes;
};

class FileStream;

// Writes the body into a file, whose folder is made when it is missing. The file appears when it is complete;
// a request that fails leaves an older one as it was. A body of more bytes than `limit` fails.
class DownloadFile : public DownloadHandler {
  RT_OBJECT(DownloadFile)
  explicit DownloadFile(std::string path, int64_t limit = INT64_MAX) : _path(std::move(path)), _limit(limit) {}

  void Begin(int64_t length) override;
  bool Receive(std::span<const uint8_t> bytes) override;
  void Finish() override;
  void Fail() override;

 private:
  std::string _path;
  int64_t _limit;
  std::optional<FileReplacement> _next;
  Ref<FileStream> _file;
};

}  // namespace rt
