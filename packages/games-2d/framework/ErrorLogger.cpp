#include "games-2d/framework/ErrorLogger.h"

#include <sys/resource.h>
#include <unistd.h>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/Scene.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Threads.h"
#include "games-2d/framework/Global.h"

namespace GameEngine::Framework::Scripts {

RT_CLASS(ErrorLogger, RT_METHOD(WriteLog), RT_METHOD(Dispose));

namespace {

const rt::StateReset reset(rt::Until::ProcessEnds, [] { LogUtilities::LogLevel = 2; });

// Where the game is. It belongs to the main thread, which notes it for the others at each new scene.
struct Place {
  std::string module, scene;

  static Place Get() {
    if (rt::IsMainThread()) Note();
    std::lock_guard guard(lock);
    return noted;
  }
  static void Note() {
    const rt::Ref<rt::Scene> scene = rt::SceneManager::GetActiveScene();
    std::lock_guard guard(lock);
    noted.module = ::Kestrum::Framework::App::RunningModule::CurrentModuleKey;
    noted.scene = scene ? scene->GetName() : "";
  }

 private:
  static inline std::mutex lock;
  static Place noted;
};
Place Place::noted;

std::string MakePath(const std::string& folder) {
  return rt::Path::Combine(folder, rt::Format("CrashLog_{0:yyyyMMdd_HHmmss}.log", rt::DateTime::Now()));
}

}  // namespace

ErrorLogger::ErrorLogger() {
  _work->folder = GetLogDir();
  _work->path = MakePath(_work->folder);
  // On a full disk the game starts without it; each writing tries again.
  rt::Guarded([this] { rt::Directory::Create(_work->folder); });
  _listener = {rt::WeakRef(this), &ErrorLogger::HandleLog};
  rt::AddLogListener(_listener);
  Place::Note();
  rt::SceneManager::ActiveSceneChanged.Add({rt::WeakRef(this), &ErrorLogger::OnSceneChanged});
  _workerThread = std::thread([work = _work] { ProcessLogs(work); });
  CleanOldLogs(_work->folder);
}

ErrorLogger::~ErrorLogger() { Dispose(); }

void ErrorLogger::OnSceneChanged(const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>&) { Place::Note(); }

std::string ErrorLogger::GetLogDir() {
  return rt::Path::Combine(rt::AppFolders::GetPersistentData(), "qzv/logs/error");
}

void ErrorLogger::HandleLog(const std::string& message, const std::string& stackTrace, rt::LogType type) {
  if (type != rt::LogType::Error && type != rt::LogType::Exception) return;
  const Place place = Place::Get();
  std::string entry = rt::Format("[{0:yyyy-MM-dd HH:mm:ss.fff}] {1}: {2}\n{3}\nStack Trace:\n{4}\n{5}",
                                 rt::DateTime::Now(), type, "ModuleName: " + place.module + " SceneName:" + place.scene,
                                 message, stackTrace, std::string(80, '-'));
  std::vector<std::string> entries;
  std::lock_guard guard(_repeatLock);
  if (message == _lastLogContent) {
    ++_repeatCount;
    return;
  }
  if (_repeatCount > 0) entries.push_back(rt::Format("[Repeat Count: {0}]", std::exchange(_repeatCount, 0) + 1));
  entries.push_back(std::move(entry));
  _lastLogContent = message;
  Queue(std::move(entries));
}

void ErrorLogger::WriteLog(const std::string& message, bool includeStackTrace) {
  const Place place = Place::Get();
  std::string entry =
      rt::Format("[{0:yyyy-MM-dd HH:mm:ss.fff}]\nModuleName: {1} | SceneName: {2}\nMessage: {3}\n", rt::DateTime::Now(),
                 place.module.empty() ? "Unknown" : place.module, place.scene, message);
  if (includeStackTrace) entry += "Stack Trace: " + rt::GetCurrentStackTrace() + "\n";
  Queue({std::move(entry)});
}

void ErrorLogger::Queue(std::vector<std::string> entries) {
  {
    std::lock_guard guard(_work->lock);
    std::ranges::move(entries, std::back_inserter(_work->queue));
  }
  _work->hasChanged.notify_all();
}

void ErrorLogger::ProcessLogs(const std::shared_ptr<Work>& work) {
  setpriority(PRIO_PROCESS, gettid(), 5);
  bool isRunning = true;
  while (isRunning) {
    {
      std::unique_lock guard(work->lock);
      const auto interval = std::chrono::milliseconds(FLUSH_INTERVAL);
      // What could not be written waits for its next turn.
      if (work->hasFailed)
        work->hasChanged.wait_for(guard, interval, [&] { return !work->isRunning; });
      else
        work->hasChanged.wait_for(guard, interval, [&] { return !work->isRunning || !work->queue.empty(); });
      isRunning = work->isRunning;
    }
    bool hasWritten = false;
    while (FlushLogs(*work)) hasWritten = true;
    if (hasWritten) CleanOldLogs(work->folder);
  }
  std::lock_guard guard(work->lock);
  work->hasEnded = true;
  work->hasChanged.notify_all();
}

// Writes up to a hundred entries, the lock being free meanwhile. Returns false when there are none, or writing failed.
bool ErrorLogger::FlushLogs(Work& work) {
  std::string text;
  size_t count = 0;
  {
    std::lock_guard guard(work.lock);
    count = std::min<size_t>(work.queue.size(), 100);
    for (size_t i = 0; i < count; ++i) text += work.queue[i] + "\n";
  }
  if (count == 0) return false;
  try {
    rt::Directory::Create(work.folder);  // it may have been cleaned away meanwhile
    if (!rt::File::Exists(work.path)) text.insert(0, "\xEF\xBB\xBF");
    rt::File::AppendAllText(work.path, text);
    work.hasFailed = false;
    {
      std::lock_guard guard(work.lock);
      work.queue.erase(work.queue.begin(), work.queue.begin() + std::ptrdiff_t(count));
    }
    if (rt::File::GetSize(work.path) > MAX_FILE_SIZE) work.path = MakePath(work.folder);
    return true;
  } catch (...) {
    if (!std::exchange(work.hasFailed, true)) rt::LogError("Log write failed: " + rt::ToText(std::current_exception()));
    std::lock_guard guard(work.lock);
    const auto surplus = std::ssize(work.queue) - MAX_WAITING_COUNT;
    if (surplus > 0) work.queue.erase(work.queue.begin(), work.queue.begin() + surplus);
    return false;
  }
}

// The names tell when the files were begun, and are listed in their order.
void ErrorLogger::CleanOldLogs(const std::string& folder) {
  try {
    const std::vector<std::string> files = rt::Directory::GetFiles(folder, "CrashLog_*.log");
    for (size_t i = 0; i + MAX_FILE_COUNT < files.size(); ++i) rt::File::Delete(files[i]);
  } catch (...) {
    rt::LogWarning("Log cleanup failed: " + rt::MessageOf(std::current_exception()));
  }
}

void ErrorLogger::Dispose() {
  if (!_workerThread.joinable()) return;
  rt::RemoveLogListener(_listener);
  std::unique_lock guard(_work->lock);
  _work->isRunning = false;
  _work->hasChanged.notify_all();
  const bool hasEnded =
      _work->hasChanged.wait_for(guard, std::chrono::milliseconds(500), [&] { return _work->hasEnded; });
  guard.unlock();
  if (hasEnded)
    _workerThread.join();
  else
    _workerThread.detach();
}

}  // namespace GameEngine::Framework::Scripts
