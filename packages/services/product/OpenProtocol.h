#pragma once
#include "services/zqv/request/Request.h"

namespace Kestrum::Nimbo::Product {

// Routes of the host app with answers in JSON.
class OpenProtocol {
 public:
  // An answer that is no JSON is given as a text.
  static ::ZQV::Request::ProtocolAnswer Invoke(const std::string& url,
                                               const ::ZQV::Request::RouteArguments& args = {}) {
    return ::ZQV::Request::OpenProtocol(url, args);
  }
  // The host's dialog before the game is left.
  static void ShowClosingAdvertisement();
  // The host's switches. On, "1", unless the host says "0"; "welcome_re_state" has more states and is "2" by default.
  static std::string GetStringForKey(const std::string& key);
};

}  // namespace Kestrum::Nimbo::Product
