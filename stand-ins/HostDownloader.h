#pragma once
#include "engine/net/WebRequest.h"
#include "stand-ins/ScriptedHost.h"

namespace rt {

// The host app's own downloader, which answers the routes below "download/", and the older ones below "file/". It
// really fetches the files, so a local server's faults show through it, and it has faults of its own. Main thread only.
//
//   auto downloader = HostDownloader::Install(*host);
//   downloader->Misbehave({.bytesPerSecond = 1000});      the next download crawls
class HostDownloader : public Object {
  RT_LOCAL_OBJECT(HostDownloader)
  // Times are those of the loop's real clock.
  struct Fault {
    bool isSilent = false;       // takes the order, and tells nothing of it
    bool neverStarts = false;    // stays in the state of starting
    std::optional<int> error;    // fails with this code
    int64_t bytesPerSecond = 0;  // tells no more than this of what has come
    int64_t stallAfter = -1;     // tells of so many bytes, and never of more
  };

  // The host keeps it, in place of an earlier one.
  static Ref<HostDownloader> Install(ScriptedHost& host);
  // Applies the fault to so many of the next downloads, after those that were named before.
  void Misbehave(const Fault& fault, int times = 1) { _faults.insert(_faults.end(), size_t(times), fault); }
  // Returns how many downloads are neither complete, failed, paused nor cancelled.
  int GetRunningCount() const;

 protected:
  ~HostDownloader() override;

 private:
  enum State { Downloading = 1, Paused = 2, Failed = 4, Succeeded = 5, Starting = 7 };
  struct Download {
    std::string url, filePath;
    Fault fault;
    double began;
    Ref<WebRequest> request;  // none when a fault keeps it from being sent
    bool isPaused = false;

    int64_t GetBytes() const;
    State GetState() const;
    std::string Describe() const;
  };

  void Start(const std::string& arguments);
  void Pause(const std::string& arguments);
  void Cancel(const std::string& arguments);
  // Returns the download that the arguments name by its address or its file, or null.
  Download* Find(const std::string& arguments);

  std::vector<Download> _downloads;
  std::vector<Fault> _faults;
};

}  // namespace rt
