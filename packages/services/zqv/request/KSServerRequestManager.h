#pragma once
#include "services/zqv/request/Request.h"

namespace ZQV::Impl::Request {

// What the host app says when a request to the business server has failed.
class KSServerRequestException : public rt::Exception {
 public:
  using Exception::Exception;
  std::string_view GetTypeName() const override { return "KSServerRequestException"; }
};

// An address of the business server, cut behind its last "/".
struct ServerAddress {
  // Throws a FormatException for one that cannot be cut so.
  explicit ServerAddress(const std::string& url);

  std::string baseUrl;
  std::string apiUrl;
};

// Returns the text of a body for the business server, empty without one. Throws for a body that is no JSON text.
std::string GetJsonText(const std::optional<::ZQV::Request::RequestBody>& requestBody);

}  // namespace ZQV::Impl::Request
