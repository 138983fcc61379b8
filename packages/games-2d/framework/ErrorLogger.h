#pragma once
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/core/Log.h"

namespace rt {
class Scene;
}

namespace GameEngine::Framework::Scripts {

// Keeps a crash log on the device: every error that the engine logs, from any thread, and what the framework writes
// itself, each with the module and the scene that were running.
//
//   Global::ErrorLogger = rt::New<ErrorLogger>();      Global::ErrorLogger->WriteLog("GameStatus:GameStart", false);
//
// A thread of its own writes the files, so that nobody who logs waits for the disk. An entry is kept until it is
// written; while the disk refuses, the oldest make room for new ones.
class ErrorLogger : public rt::Object {
  RT_OBJECT(ErrorLogger)
  static constexpr int MAX_FILE_COUNT = 15;
  static constexpr int64_t MAX_FILE_SIZE = 2 * 1024 * 1024;  // a file that is larger gets a successor
  static constexpr int FLUSH_INTERVAL = 100;                 // milliseconds
  static constexpr int MAX_WAITING_COUNT = 1000;             // entries that wait for a disk that refuses them

  ErrorLogger();
  ~ErrorLogger() override;

  // Takes errors and exceptions alone. A message that repeats the one before is only counted; the count is written once
  // another one comes.
  void HandleLog(const std::string& message, const std::string& stackTrace, rt::LogType type);
  void WriteLog(const std::string& message, bool includeStackTrace);
  // Listens no more, writes what is waiting and ends the thread, but takes no longer than half a second.
  void Dispose();

  static std::string GetLogDir();
  static void CleanOldLogs() { CleanOldLogs(GetLogDir()); }

 private:
  // What the thread works on. It outlives the logger where the disk holds the thread up.
  struct Work {
    std::mutex lock;
    std::condition_variable hasChanged;
    std::deque<std::string> queue;
    bool isRunning = true;
    bool hasEnded = false;

    std::string folder;
    std::string path;
    bool hasFailed = false;  // a failure is reported once until writing succeeds again
  };
  static void ProcessLogs(const std::shared_ptr<Work>& work);
  static bool FlushLogs(Work& work);
  static void CleanOldLogs(const std::string& folder);
  void OnSceneChanged(const rt::Ref<rt::Scene>& old, const rt::Ref<rt::Scene>& next);
  void Queue(std::vector<std::string> entries);

  const std::shared_ptr<Work> _work = std::make_shared<Work>();
  std::mutex _repeatLock;
  std::string _lastLogContent;
  int _repeatCount = 0;
  rt::LogListener _listener;
  std::thread _workerThread;
};

// Switches the debug lines of the asset catalogs.
class LogUtilities {
 public:
  static inline std::atomic<int> LogLevel = 2;
  static void SetLogLevelLog(int value) { LogLevel = value; }
  // Logs the message only while the level is below 2.
  static void DebugLog(const std::string& message) {
    if (LogLevel < 2) rt::Log(message);
  }
};

}  // namespace GameEngine::Framework::Scripts
