/*
 * Checks a request, picks a file or HTTP transfer by its address and posts it to the network
 * thread, which begins it. Abort posts an order too, so it returns before the transfer has ended.
 * End gives back what the transfer holds and then makes the listener's last call.
 */
#include "engine/net/Transfer.h"

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/files/FileAddress.h"
#include "engine/net/FileTransfer.h"
#include "engine/net/HttpTransfer.h"
#include "engine/net/Network.h"

namespace rt {

Transfer::Transfer(TransferRequest request, Ref<TransferListener> listener)
    : _request(std::move(request)), _listener(std::move(listener)) {}

Ref<Transfer> Transfer::Start(TransferRequest request, Ref<TransferListener> listener) {
  for (auto& [name, value] : request.headers)
    if (name.empty() || (name + value).find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos)
      throw ArgumentException("The request header '" + name + "' is not valid", "headers");
  Ref<Transfer> transfer;
  if (FileAddress::IsFile(request.url))
    transfer = New<FileTransfer>(std::move(request), std::move(listener));
  else
    transfer = New<HttpTransfer>(std::move(request), std::move(listener));
  Network::Get().Post(transfer, Network::Order::Begin);
  return transfer;
}

void Transfer::Abort() { Network::Get().Post(Ref(this), Network::Order::Abort); }

void Transfer::End(TransferEnd end, std::string error) {
  if (HasEnded()) return;
  Drop();
  // Emptying the member first makes HasEnded() true during OnEnd. The reference below stays usable
  // while the pointer itself is moved into the call.
  Ref<TransferListener> listener = std::exchange(_listener, nullptr);
  TransferListener& called = *listener;
  called.OnEnd(end, std::move(error), std::move(listener));
}

}  // namespace rt
