#pragma once
#include <exception>

#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"
#include "engine/core/text/Format.h"

namespace Kestrum::Log {

// A kind of line is written when the factory's level is at most its own.
enum class Level : int32_t { ALL, DEBUG, INFO, WARN, ERROR, FATAL, CrashReport, OFF };
RT_ENUM(Level, ALL, DEBUG, INFO, WARN, ERROR, FATAL, CrashReport, OFF)

// Each kind of line has three shapes. The last two build their text even when the kind is switched off.
#define KESTRUM_LOG_KIND(Kind)                                                                       \
  virtual void Kind(const rt::Box& message) = 0;                                                     \
  void Kind(const rt::Box& message, const std::exception_ptr& error) { Kind(Join(message, error)); } \
  template <class... A>                                                                              \
  void Kind##Format(std::string_view format, const A&... args) {                                     \
    Kind(Fill(format, args...));                                                                     \
  }

// A named logger of the 2D layers.
//
//   log->Warn("no index");   log->Warn("no index", error);   log->WarnFormat("no index in {0}", folder);
class ILog : public rt::Interface {
 public:
  RT_INTERFACE(ILog)
  KESTRUM_LOG_KIND(Debug)
  KESTRUM_LOG_KIND(Info)
  KESTRUM_LOG_KIND(Warn)
  KESTRUM_LOG_KIND(Error)
  KESTRUM_LOG_KIND(Fatal)
  // These lines go to the factory's crash-report handlers alone.
  KESTRUM_LOG_KIND(CrashReport)

  virtual bool IsDebugEnabled() const = 0;
  virtual bool IsInfoEnabled() const = 0;
  virtual bool IsWarnEnabled() const = 0;
  virtual bool IsErrorEnabled() const = 0;
  virtual bool IsFatalEnabled() const = 0;

 private:
  static std::string Join(const rt::Box& message, const std::exception_ptr& error);
  static std::string Fill(std::string_view format) { return rt::Format(format, std::span<const rt::Box>()); }
  template <class... A>
  static std::string Fill(std::string_view format, const A&... args) {
    return rt::Format(format, args...);
  }
};
#undef KESTRUM_LOG_KIND

class ILogFactory : public rt::Interface {
 public:
  RT_INTERFACE(ILogFactory)
  virtual rt::Ref<ILog> GetLogger(const rt::Type& type) = 0;
  virtual rt::Ref<ILog> GetLogger(const std::string& name) = 0;
  template <class T>
  rt::Ref<ILog> GetLogger() {
    return GetLogger(rt::TypeOf<T>());
  }
};

using CrashReportLogCallback = rt::Action<int /*type*/, const std::string& /*message*/>;

class ICrashReportLog : public rt::Interface {
 public:
  RT_INTERFACE(ICrashReportLog)
  virtual void AddCrashReportMessageReceived(CrashReportLogCallback handler) = 0;
  virtual void RemoveCrashReportMessageReceived(const CrashReportLogCallback& handler) = 0;
};

}  // namespace Kestrum::Log
