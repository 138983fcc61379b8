/*
 * Passes an answer from the network thread to the threads that read it. The head completes a task,
 * the body goes through a buffer guarded by a lock, and one condition variable wakes readers and
 * those waiting for the head. When the buffer is full the exchange marks itself as resting, and
 * Read resumes the transfer once enough has been consumed.
 */
#include "engine/net/HttpExchange.h"

namespace rt {
namespace {

constexpr size_t MostWaiting = 1 << 20;

}  // namespace

// The task is fetched first, since OnHead and OnEnd empty its source. The lock keeps Read and
// Close from using the transfer before it is assigned.
Task<Ref<HttpResponse>> HttpExchange::Start(TransferRequest request) {
  Task<Ref<HttpResponse>> response = _response.GetTask();
  std::lock_guard guard(_lock);
  _transfer = Transfer::Start(std::move(request), Ref(this));
  return response;
}

void HttpExchange::WaitFor(const Task<Ref<HttpResponse>>& response) {
  std::unique_lock guard(_lock);
  _changed.wait(guard, [&] { return response.IsCompleted(); });
}

void HttpExchange::OnHead(TransferHead head) {
  auto response = New<HttpResponse>(Ref(this), std::move(head));
  std::exchange(_response, nullptr).TrySetResult(std::move(response));
  // Notifying under the lock, after the task is complete, keeps WaitFor from missing the wake-up
  // between its check and its sleep.
  std::lock_guard guard(_lock);
  _changed.notify_all();
}

bool HttpExchange::OnBody(std::span<const uint8_t> bytes) {
  std::lock_guard guard(_lock);
  // The limit is tested before a piece is added, so with 1,048,575 bytes unread a whole piece
  // still goes in.
  _resting = _arrived.size() - _taken >= MostWaiting;
  if (_resting) return false;
  // Bytes already read are removed only here, and the read position returns to 0 in the same step.
  _arrived.erase(_arrived.begin(), _arrived.begin() + static_cast<ptrdiff_t>(std::exchange(_taken, 0)));
  _arrived.insert(_arrived.end(), bytes.begin(), bytes.end());
  _changed.notify_all();
  return true;
}

void HttpExchange::OnEnd(TransferEnd end, std::string error, Ref<TransferListener>) {
  // Still set only if no head came; then the task gets the error. After a head, readers learn of
  // the end from the fields below.
  if (auto waiting = std::exchange(_response, nullptr)) {
    if (end == TransferEnd::TimedOut)
      waiting.TrySetError(OperationCanceledException("request timeout"));
    else if (end == TransferEnd::Aborted)
      waiting.TrySetCancelled();
    else
      waiting.TrySetError(HttpRequestException(error));
  }
  std::lock_guard guard(_lock);
  _end = end;
  _error = std::move(error);
  _changed.notify_all();
}

size_t HttpExchange::Read(std::span<uint8_t> buffer) {
  std::unique_lock guard(_lock);
  _changed.wait(guard, [this] { return _closed || _end || _taken < _arrived.size(); });
  if (_closed) throw ObjectDisposedException("The answer is closed");
  size_t count = std::min(buffer.size(), _arrived.size() - _taken);
  // Bytes that arrived before a failure are handed out first. After a whole body, 0 marks the end.
  if (count == 0 && !buffer.empty() && _end != TransferEnd::Whole) throw IOException(_error);
  std::copy_n(_arrived.begin() + static_cast<ptrdiff_t>(_taken), count, buffer.begin());
  _taken += count;
  // Resuming waits until fewer than 524,288 bytes are unread, so that the transfer does not stop
  // and start with every small read.
  if (_resting && _arrived.size() - _taken < MostWaiting / 2) {
    _resting = false;
    _transfer->Resume();
  }
  return count;
}

void HttpExchange::Close() {
  std::lock_guard guard(_lock);
  // Further calls do nothing. The first wakes waiting readers, whose Read then throws.
  if (std::exchange(_closed, true)) return;
  _changed.notify_all();
  if (!_end) _transfer->Abort();
}

bool HttpExchange::HasTimedOut() {
  std::lock_guard guard(_lock);
  return _end == TransferEnd::TimedOut;
}

}  // namespace rt
