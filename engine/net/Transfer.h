#pragma once
#include <cstdint>
#include <span>

#include "engine/core/Object.h"
#include "engine/net/HttpHeaders.h"

namespace rt {

struct TransferRequest {
  std::string url;
  std::string method = "GET";
  HttpHeaders headers;
  std::vector<uint8_t> body;
  double timeout = 0;           // seconds for the whole transfer, none for 0
  double silenceTimeout = 100;  // seconds in which no byte comes or goes, after which it has timed out
  // Whether a body that the server has packed unasked is handed over as it came. Else the transfer ends as Refused.
  bool takesPacked = false;
  // Else the answer that names another place is the last one.
  bool followsRedirections = true;
};

// What an answer says before its body. A file answers 200, or 404 when there is none.
struct TransferHead {
  int status = 0;
  std::string statusLine;
  HttpHeaders headers;
  int64_t length = -1;  // of the body, negative when unknown

  bool IsSuccess() const { return status >= 200 && status < 300; }
};

enum class TransferEnd { Whole, Failed, TimedOut, Aborted, Refused };

// Hears of a transfer, on the network thread: it must not wait.
class TransferListener : public Interface {
 public:
  // Receives the head of the answer, if an answer comes. Redirections are followed, but none from https to http; only
  // the last answer counts. An error thrown here or from OnBody ends the transfer as Refused.
  virtual void OnHead(TransferHead head) = 0;
  // Receives the next piece of the body.
  virtual void OnBody(std::span<const uint8_t> bytes) = 0;
  // The last call. The transfer's own reference is handed over, so that the listener need not die on this thread.
  virtual void OnEnd(TransferEnd end, std::string error, Ref<TransferListener> self) = 0;

 protected:
  ~TransferListener() = default;
};

// One request over the network, or the reading of a file by its address. All of them share one thread, "the network
// thread". Start and Abort may be called from any thread.
class Transfer : public Object {
  RT_LOCAL_OBJECT(Transfer)
  // Throws an ArgumentException for a header that would break out of its line.
  static Ref<Transfer> Start(TransferRequest request, Ref<TransferListener> listener);
  void Abort();

 protected:
  friend class Network;
  Transfer(TransferRequest request, Ref<TransferListener> listener);

  // On the network thread.
  virtual void Begin() = 0;
  // Gives back what it holds; nothing is called any more.
  virtual void Drop() = 0;
  // Tells the listener. Only the first call does anything.
  void End(TransferEnd end, std::string error = {});
  bool HasEnded() const { return _listener.IsNull(); }
  TransferListener& GetListener() const { return *_listener; }

  TransferRequest _request;

 private:
  Ref<TransferListener> _listener;
};

}  // namespace rt
