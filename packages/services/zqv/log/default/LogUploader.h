#pragma once
#include "engine/files/AppFolders.h"
#include "engine/scene/Behaviour.h"
#include "engine/tasks/Task.h"
#include "engine/text/DateTime.h"
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Log::Default {

struct LogEntry {
  RT_RECORD(LogEntry)
  LogLevel Level = LogLevel::Info;
  std::string Tag;
  rt::DateTime Time;
  std::string Content;
  std::optional<std::string> StackTrace;
  std::string LevelString() const;
};

// What is posted to the log server.
struct BatchLogInfo {
  RT_RECORD(BatchLogInfo)
  std::string AppId;
  std::string Id;
  std::string DeviceName;
  std::vector<LogEntry> LogEntries;
};

// On devices with cheats on, collects all that is logged and posts it to the developers' log server once a second.
// Without a server, outside a local network, or when the post fails, it goes into a file in the folder "logs".
class LogUploader {
 public:
  static constexpr const char* NO_CONTENT_TRUNCATING_KEY = "LogUploader_noContentTrucating";
  static constexpr const char* LOCAL_STORAGE_DIR = rt::AppFolders::kLogs;
  static constexpr int64_t LOCAL_SINGLE_FILE_SIZE = 50'000'000, LOCAL_DIR_SIZE = 1'000'000'000;
  // The server's address, such as "http://logs.example:9996"; "https" serves as well. The app has none built in.
  static inline std::string LOG_SERVER;

  static void Initialize();
  static void ClearEverything();
  // Any thread may call this.
  static void AddEntry(const rt::Box& content, const std::string& tag, LogLevel logLevel);
  static rt::Task<> UploadEntriesAsync();
  static rt::Task<> SaveLogsToDisk();

  // These name this process's log, and its page on the server.
  static std::string GetLogName();
  static std::string GetLogUrl();
};

// Calls the uploader every second, from the end of the start-up on.
class LogUploaderScript : public rt::Behaviour {
  RT_OBJECT(LogUploaderScript)
  static constexpr float INTERVAL = 1;

 protected:
  void OnStarted() override { BeginWhenStarted(); }

 private:
  void BeginWhenStarted();
  void TryUpload();
  rt::Task<> _upload;
};

}  // namespace ZQV::Impl::Log::Default
