#include "engine/net/Network.h"

#include <curl/curl.h>
#include <signal.h>

#include <cmath>
#include <cstdlib>

#include "engine/core/Exception.h"

namespace rt {

Network& Network::Get() {
  static Network* network = new Network;
  return *network;
}

Network::Network() {
  curl_global_init(CURL_GLOBAL_DEFAULT);
  _connections = curl_multi_init();
  if (!_connections) throw Exception("The network cannot be used");
  _thread = std::thread([this] { Run(); });
  // Before the libraries under it take themselves apart.
  std::atexit([] {
    Network& network = Get();
    {
      std::lock_guard guard(network._lock);
      network._closing = true;
    }
    curl_multi_wakeup(network._connections);
    network._thread.join();
  });
}

void Network::Post(Ref<Transfer> transfer, Order order) {
  {
    std::lock_guard guard(_lock);
    _orders.emplace_back(std::move(transfer), order);
    if (_orders.size() > 1) return;
  }
  curl_multi_wakeup(_connections);
}

void* Network::NewHandle() {
  CURL* handle = curl_easy_init();
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(handle, CURLOPT_PROXY, "");
  // Else whoever drops the handle waits until the system has given up on the name.
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);
  return handle;
}

void Network::Run() {
  // A peer that leaves early must not end the process.
  sigset_t pipe;
  sigemptyset(&pipe);
  sigaddset(&pipe, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &pipe, nullptr);
  while (Obey()) {
    // Taken first, so that a listener that is slow with one transfer does not make the others seem silent.
    auto now = std::chrono::steady_clock::now();
    int running;
    curl_multi_perform(_connections, &running);
    EndFinished();
    double patience = EndSilent(now);
    ReadFiles();
    const int rest = _files.empty() ? static_cast<int>(std::ceil(patience * 1000)) : 0;
    curl_multi_poll(_connections, nullptr, 0, rest, nullptr);
  }
}

bool Network::Obey() {
  std::vector<std::pair<Ref<Transfer>, Order>> orders;
  {
    std::lock_guard guard(_lock);
    if (_closing) return false;
    orders.swap(_orders);
  }
  for (auto& [transfer, order] : orders) {
    if (transfer->HasEnded()) continue;
    if (order == Order::Begin)
      transfer->Begin();
    else
      transfer->End(TransferEnd::Aborted, "Request aborted");
  }
  return true;
}

double Network::EndSilent(std::chrono::steady_clock::time_point now) {
  double patience = 60;
  // A transfer that ends leaves the list.
  for (size_t i = _watched.size(); i-- > 0;) patience = std::min(patience, Ref(_watched[i])->CheckSilence(now));
  return std::max(patience, 0.0);
}

void Network::ReadFiles() {
  // A file that ends leaves the list.
  for (size_t i = _files.size(); i-- > 0;) Ref(_files[i])->ReadSome();
}

void Network::EndFinished() {
  int left;
  while (CURLMsg* message = curl_multi_info_read(_connections, &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    CURLcode result = message->data.result;
    char* transfer;
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
    // Ending it may drop the last reference that keeps it.
    Ref<HttpTransfer> finished(reinterpret_cast<HttpTransfer*>(transfer));
    finished->Finish(result);
  }
}

}  // namespace rt
