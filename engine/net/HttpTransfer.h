#pragma once
#include <chrono>

#include "engine/net/Transfer.h"

namespace rt {

// A request over HTTP or HTTPS. Connections are kept and used again.
class HttpTransfer : public Transfer {
  RT_LOCAL_OBJECT(HttpTransfer, Transfer)
  HttpTransfer(TransferRequest request, Ref<TransferListener> listener)
      : Transfer(std::move(request), std::move(listener)) {}

  // With the CURLcode that it ended with.
  void Finish(int result);
  // Ends it when it has been silent for too long at that moment. Returns the seconds until it must be asked again.
  double CheckSilence(std::chrono::steady_clock::time_point now);

 protected:
  void Begin() override;
  void Drop() override;

 private:
  void SetUp();
  static size_t OnHeaderLine(char* data, size_t, size_t size, void* transfer);
  static size_t OnBodyPart(char* data, size_t, size_t size, void* transfer);
  void TakeHeaderLine(std::string_view line);
  void EndHead();
  // Throws when a successful answer is not the whole, plain body that was asked for.
  void CheckHead() const;
  void NoteLife() { _lastLife = std::chrono::steady_clock::now(); }

  void* _handle = nullptr;       // CURL
  void* _headerLines = nullptr;  // curl_slist
  TransferHead _head;
  std::string _refusal;  // why the listener ended it
  std::chrono::steady_clock::time_point _lastLife;
  int64_t _sent = 0;  // bytes of the request's body
};

}  // namespace rt
