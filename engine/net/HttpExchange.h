#pragma once
#include <condition_variable>

#include "engine/net/HttpClient.h"

namespace rt {

// What a response and the network thread share.
class HttpExchange : public Object, public TransferListener {
  RT_LOCAL_OBJECT(HttpExchange)
  // Ends with the answer's head.
  Task<Ref<HttpResponse>> Start(TransferRequest request);
  // Sleeps until that task has ended.
  void WaitFor(const Task<Ref<HttpResponse>>& response);

  size_t Read(std::span<uint8_t> buffer);
  void Close();
  bool HasTimedOut();

 private:
  void OnHead(TransferHead head) override;
  bool OnBody(std::span<const uint8_t> bytes) override;
  void OnEnd(TransferEnd end, std::string error, Ref<TransferListener> self) override;

  // Gone once it has its result, which holds this object.
  TaskSource<Ref<HttpResponse>> _response;
  Ref<Transfer> _transfer;

  std::mutex _lock;
  std::condition_variable _changed;
  std::vector<uint8_t> _arrived;
  size_t _taken = 0;
  bool _resting = false;  // the transfer waits until there is room
  bool _closed = false;
  std::optional<TransferEnd> _end;
  std::string _error;
};

}  // namespace rt
