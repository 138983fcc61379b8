#pragma once
#include <atomic>
#include <exception>
#include <mutex>
#include <unordered_map>

#include "engine/core/Enum.h"
#include "engine/core/ThreadSafeEvent.h"
#include "engine/core/text/Format.h"

namespace Kestrum::Log {

// A kind of line is written when the factory's level is at most its own.
enum class Level : int32_t { ALL, DEBUG, INFO, WARN, ERROR, FATAL, CrashReport, OFF };
RT_ENUM(Level, ALL, DEBUG, INFO, WARN, ERROR, FATAL, CrashReport, OFF)

// Each kind of line has three shapes. The last two build their text even when the kind is switched off.
#define KESTRUM_LOG_KIND(Kind, level)                                                                \
  void Kind(const rt::Box& message) {                                                                \
    if (IsEnabled(level)) Write(level, message);                                                     \
  }                                                                                                  \
  void Kind(const rt::Box& message, const std::exception_ptr& error) { Kind(Join(message, error)); } \
  template <class... A>                                                                              \
  void Kind##Format(std::string_view format, const A&... args) {                                     \
    Kind(Fill(format, args...));                                                                     \
  }                                                                                                  \
  bool Is##Kind##Enabled() const { return IsEnabled(level); }

class DefaultLogFactory;

// A named logger of the 2D layers. It writes "2024-05-01 13:45:07.123 [WARN] Name - message", and falls silent when its
// factory is gone.
//
//   log->Warn("no index");   log->Warn("no index", error);   log->WarnFormat("no index in {0}", folder);
class LogImpl : public rt::Object {
  RT_OBJECT(LogImpl)
  LogImpl(std::string name, const rt::Ref<DefaultLogFactory>& factory);

  KESTRUM_LOG_KIND(Debug, Level::DEBUG)
  KESTRUM_LOG_KIND(Info, Level::INFO)
  KESTRUM_LOG_KIND(Warn, Level::WARN)
  KESTRUM_LOG_KIND(Error, Level::ERROR)
  KESTRUM_LOG_KIND(Fatal, Level::FATAL)
  // These lines go to the factory's crash-report handlers alone.
  KESTRUM_LOG_KIND(CrashReport, Level::CrashReport)

  const std::string& GetName() const { return name; }
  virtual std::string Format(const rt::Box& message, std::string_view level) const;
  bool IsEnabled(Level level) const;

 private:
  void Write(Level kind, const rt::Box& message) const;
  static std::string Join(const rt::Box& message, const std::exception_ptr& error);
  static std::string Fill(std::string_view format) { return rt::Format(format, std::span<const rt::Box>()); }
  template <class... A>
  static std::string Fill(std::string_view format, const A&... args) {
    return rt::Format(format, args...);
  }

  const std::string name;
  const rt::WeakRef<DefaultLogFactory> _factory;
};
#undef KESTRUM_LOG_KIND
using ILog = LogImpl;

using CrashReportLogCallback = rt::Action<int /*type*/, const std::string& /*message*/>;

// Hands out one logger per name, and holds the settings that all of them obey. Usable on any thread.
class DefaultLogFactory : public rt::Object {
  RT_OBJECT(DefaultLogFactory)
  // The logger is filed under the type's full name and shows its short one.
  rt::Ref<ILog> GetLogger(const rt::Type& type) { return GetOrMake(std::string(type.GetFullName()), type.GetName()); }
  rt::Ref<ILog> GetLogger(const std::string& name) { return GetOrMake(name, name); }
  template <class T>
  rt::Ref<ILog> GetLogger() {
    return GetLogger(rt::TypeOf<T>());
  }

  Level GetLevel() const { return _level; }
  void SetLevel(Level level) { _level = level; }
  // Tells whether lines go to the engine's log, as at first, or to the standard output.
  bool GetInEngine() const { return inEngine; }
  void SetInEngine(bool value) { inEngine = value; }

  void AddCrashReportMessageReceived(CrashReportLogCallback handler);
  void RemoveCrashReportMessageReceived(const CrashReportLogCallback& handler);
  void OnCrashReportMessageReceived(int type, const std::string& message);

  // Puts settings and handlers back to how they began. The loggers stay, since classes keep theirs.
  void ResetSettings();

 private:
  rt::Ref<ILog> GetOrMake(const std::string& key, std::string_view name);

  std::mutex _lock;
  std::unordered_map<std::string, rt::Ref<ILog>> repositories;
  std::atomic<bool> inEngine = true;
  std::atomic<Level> _level = Level::ALL;
  rt::ThreadSafeEvent<int, const std::string&> CrashReportMessageReceived;
};

using ILogFactory = DefaultLogFactory;
using ICrashReportLog = DefaultLogFactory;

}  // namespace Kestrum::Log
