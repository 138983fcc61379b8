#pragma once
#include <atomic>
#include <mutex>
#include <unordered_map>

#include "engine/core/ThreadSafeEvent.h"
#include "services-2d/log/ILog.h"

namespace Kestrum::Log {

// Hands out one logger per name, and holds the settings that all of them obey. Usable on any thread.
class DefaultLogFactory : public rt::Object, public ILogFactory, public ICrashReportLog {
  RT_OBJECT(DefaultLogFactory)
  using ILogFactory::GetLogger;
  // The logger is filed under the type's full name and shows its short one.
  rt::Ref<ILog> GetLogger(const rt::Type& type) override;
  rt::Ref<ILog> GetLogger(const std::string& name) override;

  Level GetLevel() const { return _level; }
  void SetLevel(Level level) { _level = level; }
  // Tells whether lines go to the engine's log, as at first, or to the standard output.
  bool GetInEngine() const { return inEngine; }
  void SetInEngine(bool value) { inEngine = value; }

  void AddCrashReportMessageReceived(CrashReportLogCallback handler) override;
  void RemoveCrashReportMessageReceived(const CrashReportLogCallback& handler) override;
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

// Writes "2024-05-01 13:45:07.123 [WARN] Name - message". It falls silent when its factory is gone.
class LogImpl : public rt::Object, public ILog {
  RT_OBJECT(LogImpl)
  LogImpl(std::string name, const rt::Ref<DefaultLogFactory>& factory) : name(std::move(name)), _factory(factory) {}

  const std::string& GetName() const { return name; }
  virtual std::string Format(const rt::Box& message, std::string_view level) const;
  bool IsEnabled(Level level) const;

  using ILog::CrashReport, ILog::Debug, ILog::Error, ILog::Fatal, ILog::Info, ILog::Warn;
  void Debug(const rt::Box& message) override;
  void Info(const rt::Box& message) override;
  void Warn(const rt::Box& message) override;
  void Error(const rt::Box& message) override;
  void Fatal(const rt::Box& message) override;
  void CrashReport(const rt::Box& message) override;

  bool IsDebugEnabled() const override { return IsEnabled(Level::DEBUG); }
  bool IsInfoEnabled() const override { return IsEnabled(Level::INFO); }
  bool IsWarnEnabled() const override { return IsEnabled(Level::WARN); }
  bool IsErrorEnabled() const override { return IsEnabled(Level::ERROR); }
  bool IsFatalEnabled() const override { return IsEnabled(Level::FATAL); }
  virtual bool IsCrashReportEnabled() const { return IsEnabled(Level::CrashReport); }

 private:
  void Write(Level kind, const rt::Box& message) const;

  const std::string name;
  const rt::WeakRef<DefaultLogFactory> _factory;
};

}  // namespace Kestrum::Log
