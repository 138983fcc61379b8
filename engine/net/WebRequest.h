#pragma once
#include "engine/net/DownloadHandler.h"
#include "engine/net/Transfer.h"
#include "engine/tasks/AsyncOperation.h"
#include "engine/tasks/Threads.h"

namespace rt {

enum class WebResult { InProgress, Success, ConnectionError, ProtocolError, DataProcessingError };
RT_ENUM(WebResult, InProgress, Success, ConnectionError, ProtocolError, DataProcessingError)

// Asks a web server, or reads a file by its address: "http://", "https://", "file://", "jar:file://…!/assets/…".
//
//   auto request = rt::WebRequest::Get(url);
//   co_await request->Send();
//   if (request->GetResult() == rt::WebResult::Success) Use(request->GetText());
//
// Only a status from 200 to 299 is a success.
// Bodies go into memory, into a file, or to a handler of one's own. IsDone() turns true without any frame being run, so
// a caller may sleep until it does; listeners and tasks always hear of it on the main thread. What is not wanted any
// more is aborted: letting go of a request does not stop it.
class WebRequest : public AsyncOperation, public TransferListener {
  RT_OBJECT(WebRequest)
  // Without a handler the body is dropped.
  explicit WebRequest(std::string url, std::string method = "GET", Ref<DownloadHandler> handler = nullptr);
  // Into memory.
  static Ref<WebRequest> Get(std::string url);
  static Ref<WebRequest> Head(std::string url);
  static Ref<WebRequest> Post(std::string url, std::vector<uint8_t> body, std::string contentType);

  void SetHeader(std::string name, std::string value) { _request.headers.Set(std::move(name), std::move(value)); }
  void SetBody(std::vector<uint8_t> body) { _request.body = std::move(body); }
  // For the whole request. It then fails with "request timeout". None for 0, as at the start.
  void SetTimeout(double seconds) { _request.timeout = seconds; }
  // It fails in the same way when no byte comes or goes for so long; 100 seconds at the start.
  void SetSilenceTimeout(double seconds) { _request.silenceTimeout = seconds; }
  // Takes a body that the server has packed unasked as it comes: for callers that know its hash. Else it is a failure.
  void SetTakesPacked(bool takes) { _request.takesPacked = takes; }
  void SetFollowsRedirections(bool follows) { _request.followsRedirections = follows; }
  // Once; throws an ArgumentException for headers that cannot be sent.
  Ref<WebRequest> Send();
  // Ends it within milliseconds, with a connection error. Nothing happens when it is done or was never sent.
  void Abort();
  // Without running a frame.
  void SleepUntilDone() const;

  const std::string& GetUrl() const { return _url; }
  const Ref<DownloadHandler>& GetHandler() const { return _handler; }

  // From any thread, at any time.
  bool IsDone() const override { return _settled.load(std::memory_order_acquire); }
  WebResult GetResult() const { return IsDone() ? _result : WebResult::InProgress; }
  bool HasTimedOut() const { return GetError() == "request timeout"; }
  // Returns why the request failed. The text is empty while the request is under way, and after a success.
  std::string GetError() const { return IsDone() ? _error : std::string(); }
  // 0 until there is an answer. Known, with the headers, before the handler gets its first piece.
  int GetResponseCode() const;
  std::optional<std::string> GetResponseHeader(std::string_view name) const;
  HttpHeaders GetResponseHeaders() const;
  int64_t GetDownloadedBytes() const { return _received.load(std::memory_order_relaxed); }
  float GetProgress() const override;

  // These return the answer's body. They throw NotSupportedException unless the request keeps its answer in memory.
  const std::vector<uint8_t>& GetBytes() const { return Buffer().GetBytes(); }
  std::string GetText() const { return Buffer().GetText(); }

 private:
  void OnHead(TransferHead head) override;
  void OnBody(std::span<const uint8_t> bytes) override;
  void OnEnd(TransferEnd end, std::string error, Ref<TransferListener> self) override;

  DownloadBuffer& Buffer() const;
  bool WantsBody() const;

  const std::string _url;
  TransferRequest _request;
  const Ref<DownloadHandler> _handler;
  std::optional<OutsideWork> _outsideWork;
  bool _handlerBegun = false;  // touched by the network thread alone

  mutable std::mutex _lock;
  Ref<Transfer> _transfer;
  TransferHead _head;

  std::atomic<int64_t> _received{0};
  std::atomic<int64_t> _length{-1};
  // Written before the flag is set, read after it.
  WebResult _result = WebResult::InProgress;
  std::string _error;
  std::atomic<bool> _settled{false};
};

}  // namespace rt
