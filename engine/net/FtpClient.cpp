/*
 * Runs blocking FTP requests through libcurl, with a fresh handle for each call. A local class
 * sets up the account and timeouts, performs the transfer and passes arriving bytes to a function
 * of the caller. Errors of that function are carried across the C library and thrown again on the
 * calling thread.
 */
#include "engine/net/FtpClient.h"

#include <curl/curl.h>

#include <functional>
#include <memory>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/FileStream.h"
#include "engine/net/Network.h"

namespace rt {
namespace {

using Taker = std::function<void(std::string_view)>;

// A transfer with the account of its client.
class Ftp {
 public:
  // Connecting may take 30 seconds. After that, a transfer slower than one byte a second for 60
  // seconds is given up, while a long one that keeps moving has no limit.
  Ftp(const FtpClient& client, const std::string& url) {
    Set(CURLOPT_URL, url.c_str());
    Set(CURLOPT_PROTOCOLS_STR, "ftp,ftps");
    Set(CURLOPT_USERNAME, client.userName.c_str());
    Set(CURLOPT_PASSWORD, client.password.c_str());
    Set(CURLOPT_CONNECTTIMEOUT, 30L);
    Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set(CURLOPT_LOW_SPEED_TIME, 60L);
  }
  ~Ftp() { curl_slist_free_all(_orders); }

  template <class T>
  void Set(CURLoption option, T value) {
    curl_easy_setopt(_handle.get(), option, value);
  }
  // An order of its own, in front of the transfer.
  void Order(const char* order) { Set(CURLOPT_PREQUOTE, _orders = curl_slist_append(_orders, order)); }

  // The function is kept by pointer only, which is enough because the transfer ends before this
  // returns. Without one, arriving bytes are dropped.
  void Perform(const Taker& take = {}) {
    _take = &take;
    Set(CURLOPT_WRITEDATA, this);
    // The plus sign turns the lambda into a plain function pointer, as a variadic C function
    // cannot take the closure itself.
    Set(
        CURLOPT_WRITEFUNCTION, +[](char* data, size_t, size_t size, void* user) -> size_t {
          auto* self = static_cast<Ftp*>(user);
          try {
            if (*self->_take) (*self->_take)({data, size});
            return size;
          } catch (...) {
            // An exception must not pass through C code. It is stored, and returning 0 instead of
            // the size makes curl stop.
            self->_error = std::current_exception();
            return 0;
          }
        });
    const CURLcode result = curl_easy_perform(_handle.get());
    // Comes before the check of the result, or the caller would get curl's general write error
    // instead of the real cause.
    if (_error) std::rethrow_exception(_error);
    if (result != CURLE_OK) throw SocketException(curl_easy_strerror(result));
  }
  // Stays at -1 when the server has not told the length.
  int64_t GetLength() const {
    curl_off_t length = -1;
    curl_easy_getinfo(_handle.get(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    return length;
  }

 private:
  const std::unique_ptr<CURL, void (*)(CURL*)> _handle{Network::NewHandle(), curl_easy_cleanup};
  curl_slist* _orders = nullptr;
  const Taker* _take = nullptr;
  std::exception_ptr _error;
};

}  // namespace

std::vector<std::string> FtpClient::GetNames(const std::string& url) const {
  Ftp ftp(*this, url.ends_with('/') ? url : url + "/");
  ftp.Set(CURLOPT_DIRLISTONLY, 1L);
  // The library asks for texts in a listing, which some servers convert.
  ftp.Order("TYPE I");
  std::string text;
  // A piece may end in the middle of a name, so lines are split only when all of the text is
  // there.
  ftp.Perform([&](std::string_view part) { text += part; });
  return SplitLines(text);
}

int64_t FtpClient::GetSize(const std::string& url) const {
  Ftp ftp(*this, url);
  ftp.Set(CURLOPT_NOBODY, 1L);
  ftp.Perform();
  if (ftp.GetLength() < 0) throw SocketException("the server does not tell the size");
  return ftp.GetLength();
}

void FtpClient::Download(const std::string& url, const std::string& path, const Action<int64_t>& onProgress) const {
  // Anything thrown below skips Commit. The inner block ends the connection and lets go of the
  // stream before the commit.
  FileReplacement next(path);
  {
    const auto file = New<FileStream>(next.GetPath(), FileMode::Create, FileAccess::Write);
    int64_t received = 0;
    Ftp ftp(*this, url);
    ftp.Perform([&](std::string_view part) {
      file->Write({reinterpret_cast<const uint8_t*>(part.data()), part.size()});
      received += static_cast<int64_t>(part.size());
      if (onProgress) onProgress(received);
    });
    file->Close();
  }
  next.Commit();
}

}  // namespace rt
