#pragma once
#include "engine/files/Stream.h"
#include "engine/net/WebRequest.h"

namespace ZQV::Impl::DL {

// What an answer says about the file that was asked for.
struct RemoteFile {
  // Tells versions apart: the server's tag, else the date of the last change, else the size as a text.
  std::string eTag;
  int64_t size = -1;  // of the whole file, -1 when unknown
  int64_t start = 0;  // where in the file the answer's body begins
  bool isPart = false;
  bool takesRanges = false;
  bool isWebPage = false;

  bool IsResumable() const { return takesRanges && size >= 1; }
  static RemoteFile Read(const rt::WebRequest& request);
  // An answer without tag and date is judged by the size alone.
  bool IsVersion(const std::string& otherTag, int64_t otherSize) const {
    return (eTag == otherTag || eTag == std::to_string(size)) && (size < 0 || size == otherSize);
  }
};

// A network that wants a login answers every address with its page. These tell whether one has come in place of the file
// at that path: by the head of an answer, or by the beginning of a body.
bool IsPageInPlaceOfFile(const std::string& path, const rt::WebRequest& answer);
bool IsPageInPlaceOfFile(const std::string& path, rt::Stream& body);

// Asks for the bytes from `first` to `last` of this version of the file.
void AskForRange(rt::WebRequest& request, const std::string& eTag, int64_t size, int64_t first, int64_t last);

}  // namespace ZQV::Impl::DL
