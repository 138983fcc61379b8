#pragma once
#include <thread>

#include "engine/net/Transfer.h"

namespace rt {

class FileTransfer;

// The network thread. It starts with the first transfer and ends with the process.
class Network {
 public:
  enum class Order { Begin, Resume, Abort };

  static Network& Get();
  void Post(Ref<Transfer> transfer, Order order);

  // For transfers, on the network thread: the connections, a CURLM, and the files that are being read.
  void* GetConnections() const { return _connections; }
  void AddFile(FileTransfer* file) { _files.push_back(file); }
  void RemoveFile(FileTransfer* file) { std::erase(_files, file); }

 private:
  Network();
  void Run();
  // False when the process ends.
  bool Obey();
  void ReadFiles();
  void EndFinished();

  void* _connections;
  std::vector<FileTransfer*> _files;
  std::mutex _lock;
  std::vector<std::pair<Ref<Transfer>, Order>> _orders;
  bool _closing = false;
  std::thread _thread;
};

}  // namespace rt
