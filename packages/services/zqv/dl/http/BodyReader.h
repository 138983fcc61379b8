#pragma once
#include <thread>

#include "engine/net/HttpClient.h"

namespace ZQV::Impl::DL {

// A thread that reads the body of one answer and hands it on piece by piece. It never outlives this object.
class BodyReader : public rt::Object {
  RT_LOCAL_OBJECT(BodyReader)
  // Broken stands for a lost connection and for a stop. TooLong means that more than `limit` bytes came.
  enum class End { Whole, Broken, Silent, TooLong };
  using Write = std::function<void(std::span<const uint8_t>)>;

  // Starts the thread, on which `write` is called.
  BodyReader(rt::Ref<rt::HttpResponse> response, int64_t limit, int bufferSize, Write write);
  ~BodyReader() override { Stop(); }

  // Returns the task that tells how the body ended. It fails with what `write` throws.
  rt::Task<End> GetEnd() const { return _end.GetTask(); }
  // Ends the transfer and waits for the thread, which takes no longer than the write that is under way. It may
  // be called from any other thread.
  void Stop();

 private:
  End Read(int64_t limit, int bufferSize, const Write& write) const;

  const rt::Ref<rt::HttpResponse> _response;
  const rt::TaskSource<End> _end;
  std::mutex _joining;
  std::thread _thread;
};

}  // namespace ZQV::Impl::DL
