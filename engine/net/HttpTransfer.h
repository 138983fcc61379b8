#pragma once
#include "engine/net/Transfer.h"

namespace rt {

// A request over HTTP or HTTPS. Connections are kept and used again.
class HttpTransfer : public Transfer {
  RT_LOCAL_OBJECT(HttpTransfer, Transfer)
  HttpTransfer(TransferRequest request, Ref<TransferListener> listener)
      : Transfer(std::move(request), std::move(listener)) {}

  // With the CURLcode that it ended with.
  void Finish(int result);

 protected:
  void Begin() override;
  void Continue() override;
  void Drop() override;

 private:
  void SetUp();
  static size_t OnHeaderLine(char* data, size_t, size_t size, void* transfer);
  static size_t OnBodyPart(char* data, size_t, size_t size, void* transfer);
  void TakeHeaderLine(std::string_view line);
  void EndHead();

  Ref<HttpTransfer> _self;       // while it runs
  void* _handle = nullptr;       // CURL
  void* _headerLines = nullptr;  // curl_slist
  TransferHead _head;
  std::string _refusal;  // why the listener ended it
};

}  // namespace rt
