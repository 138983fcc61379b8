/*
 * Reads a response body on a thread of its own and reports through a task how it ended. A failed
 * read becomes one of the End values, while an exception from the write function becomes the
 * task's error.
 */
#include "services/zqv/dl/http/BodyReader.h"

#include "engine/tasks/Threads.h"

namespace ZQV::Impl::DL {

BodyReader::BodyReader(rt::Ref<rt::HttpResponse> response, int64_t limit, int bufferSize, Write write)
    : _response(std::move(response)) {
  // Started in the constructor's body, when the fields that the thread uses have all been built.
  _thread = std::thread([this, limit, bufferSize, write = std::move(write), work = rt::OutsideWork()] {
    try {
      _end.TrySetResult(Read(limit, bufferSize, write));
    } catch (...) {
      _end.TrySetError(std::current_exception());
    }
  });
}

BodyReader::End BodyReader::Read(int64_t limit, int bufferSize, const Write& write) const {
  std::vector<uint8_t> buffer(static_cast<size_t>(std::max(bufferSize, 1)));
  while (true) {
    size_t count;
    try {
      count = _response->Read(buffer);
    } catch (const rt::Exception&) {
      return _response->HasTimedOut() ? End::Silent : End::Broken;
    }
    if (count == 0) return End::Whole;
    limit -= static_cast<int64_t>(count);
    // Tested before the write, so nothing beyond the limit is handed on: with a limit of 1000 and
    // two pieces of 600, only the first is written.
    if (limit < 0) return End::TooLong;
    write(std::span(buffer).first(count));
  }
}

void BodyReader::Stop() {
  // Closing comes before the join, which would otherwise wait for a read that is still blocked.
  _response->Close();
  std::lock_guard guard(_joining);
  if (_thread.joinable()) _thread.join();
}

}  // namespace ZQV::Impl::DL
