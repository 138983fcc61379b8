#pragma once
#include <thread>

#include "engine/net/FileTransfer.h"
#include "engine/net/HttpTransfer.h"

namespace rt {

// The network thread. It starts with the first transfer and ends with the process.
class Network {
 public:
  enum class Order { Begin, Abort };

  static Network& Get();
  void Post(Ref<Transfer> transfer, Order order);
  // Returns a new CURL handle that can be let go of at any time, also while a name server is silent.
  static void* NewHandle();

  // For transfers, on the network thread: the connections, a CURLM, and the files that are being read.
  void* GetConnections() const { return _connections; }
  void AddFile(FileTransfer* file) { _files.push_back(file); }
  void RemoveFile(FileTransfer* file) { std::erase(_files, Ref(file)); }
  void AddWatched(HttpTransfer* transfer) { _watched.push_back(transfer); }
  void RemoveWatched(HttpTransfer* transfer) { std::erase(_watched, Ref(transfer)); }

 private:
  Network();
  void Run();
  // Carries out the waiting orders to begin or abort transfers. Returns false once the network is closing.
  bool Obey();
  // Ends the transfers that have been silent for too long. Returns the seconds until the next one may be.
  double EndSilent(std::chrono::steady_clock::time_point now);
  void ReadFiles();
  void EndFinished();

  void* _connections;
  std::vector<Ref<HttpTransfer>> _watched;
  std::vector<Ref<FileTransfer>> _files;
  std::mutex _lock;
  std::vector<std::pair<Ref<Transfer>, Order>> _orders;
  bool _closing = false;
  std::thread _thread;
};

}  // namespace rt
