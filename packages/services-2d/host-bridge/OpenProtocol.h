#pragma once
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Modules::Native {

// The host app's Java class. Without a host app both give none.
class NativeAndroid {
 public:
  static std::optional<std::string> OpenProtocol(const std::string& url) { return SendMessage("openProtocol", url); }
  static std::optional<std::string> SendMessage(const std::string& key, const std::string& value);
};

// Calls the host's routes for the 2D layers, and waits for the answer.
//
//   auto [success, data] = OpenProtocol::Invoke("util/showToast", OpenProtocol::Arguments{{"toastStr", "hi"}});
//
// The argument is any value that KSJson writes. A route succeeds when the host answers with status 1.
class OpenProtocol {
 public:
  using Arguments = rt::OrderedMap<std::string, rt::Box>;
  struct OpenProtocolReturnData {
    RT_RECORD(OpenProtocolReturnData)
    int status = 0;
    std::string message;
    std::string data;
  };
  template <class T>
  struct Result {
    bool success = false;
    T data;
  };

  // A success always has data: what is no JSON, and a bare 0, come as a text value.
  static Result<rt::Ref<Brio::KSJsonObject>> Invoke(const std::string& route, const rt::Box& argument = {});
  // Gives the data as it arrived.
  static Result<std::string> InvokeProtocol(const std::string& route, const rt::Box& argument = {});
};

}  // namespace Kestrum::Modules::Native
