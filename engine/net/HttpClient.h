#pragma once
#include "engine/core/Exception.h"
#include "engine/files/Stream.h"
#include "engine/net/Transfer.h"
#include "engine/tasks/TaskSource.h"

namespace rt {

// There was no answer: no connection, or one that broke.
RT_EXCEPTION(HttpRequestException, Exception);

class HttpExchange;

// An answer whose body still arrives: a stream that waits for it. Reading throws an IOException when the connection
// breaks. Closing it, from any thread, or letting go of it ends the transfer.
class HttpResponse : public Stream {
  RT_LOCAL_OBJECT(HttpResponse, Stream)
  HttpResponse(Ref<HttpExchange> exchange, TransferHead head)
      : _exchange(std::move(exchange)), _head(std::move(head)) {}

  int GetStatus() const { return _head.status; }
  bool IsSuccess() const { return _head.IsSuccess(); }
  const HttpHeaders& GetHeaders() const { return _head.headers; }
  // Returns the length of the body, or -1 when the server does not state it.
  int64_t GetLength() const override { return _head.length; }

  bool CanRead() const override { return true; }
  size_t Read(std::span<uint8_t> buffer) override;
  void Close() override;
  // Whether the body has ended because the server was silent for too long.
  bool HasTimedOut() const;

 protected:
  ~HttpResponse() override { HttpResponse::Close(); }

 private:
  const Ref<HttpExchange> _exchange;
  const TransferHead _head;
};

// Requests whose answers are read as streams, by threads that can wait. Everybody else uses a WebRequest. An answer
// with a failure's status is an answer like any other.
//
//   auto response = co_await rt::HttpClient().SendAsync({.url = url});
//   co_await rt::RunOnWorker([response] { response->CopyTo(*file); });
class HttpClient {
 public:
  // Seconds until the answer's head must be there. Its body may take as long as it likes, but not fall
  // silent for longer than the request allows.
  explicit HttpClient(double timeout = 100) : _timeout(timeout) {}

  // Ends as soon as the head has arrived. When the time runs out it ends cancelled.
  Task<Ref<HttpResponse>> SendAsync(TransferRequest request, CancelToken token = {}) const;
  // The same, waiting on the calling thread.
  Ref<HttpResponse> Send(TransferRequest request) const;

 private:
  TransferRequest WithTimeout(TransferRequest request) const;
  double _timeout;
};

}  // namespace rt
