#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"
#include "engine/core/Exception.h"
#include "engine/math/Color.h"

namespace ZQV {

// A message passes a logger whose level is not above its own.
enum class LogLevel : int32_t { None = -1, Info = 0, Warning = 1, Error = 2, Exception = 3 };
RT_ENUM(LogLevel, None, Info, Warning, Error, Exception)

enum class PrintScreenType : int32_t { Log = 0, Subtitle = 1 };
RT_ENUM(PrintScreenType, Log, Subtitle)

// An error as the content of a message.
struct LoggedError {
  RT_RECORD(LoggedError)
  std::exception_ptr error;
  std::string ToText(std::string_view) const { return rt::ToText(error); }
};

// A text on the screen.
struct PrintScreenOptions {
  RT_RECORD(PrintScreenOptions)
  std::string content;
  PrintScreenType type = PrintScreenType::Log;
  int32_t filter = 0;  // bits; 0: always shown
  float timeout = 0;   // seconds that a subtitle stays; 0 or less: as long as the printer likes
  bool operator==(const PrintScreenOptions&) const = default;
};

// A content is any value; its text is logged. The context is the engine object that a message is about.
class ILogger : public rt::Interface {
 public:
  RT_INTERFACE(ILogger)
  virtual const std::string& GetName() const = 0;
  virtual const std::string& GetTag() const = 0;
  virtual ::ZQV::LogLevel GetLogLevel() const = 0;
  virtual void SetLogLevel(::ZQV::LogLevel value) = 0;
  // Returns the colour of info lines. Transparent black leaves the lines uncoloured.
  virtual rt::Color GetInfoColor() const = 0;
  virtual void SetInfoColor(rt::Color value) = 0;
  virtual void Info(const rt::Box& content, rt::Object* context = nullptr) = 0;
  virtual void Info(const rt::Box& content, rt::Color color, rt::Object* context = nullptr) = 0;
  virtual void Warning(const rt::Box& content, rt::Object* context = nullptr) = 0;
  virtual void Error(const rt::Box& content, rt::Object* context = nullptr) = 0;
  virtual void Exception(const std::exception_ptr& exception, rt::Object* context = nullptr) = 0;
  // Logs content that is costly to make: it is asked for only when the cheat switch is on and the level passes. At the
  // level Exception the content has to be a LoggedError.
  virtual void TryLog(::ZQV::LogLevel logLevel, const rt::Delegate<rt::Box()>& onLogGranted) = 0;
};

class ILoggerFactory : public rt::Interface {
 public:
  RT_INTERFACE(ILoggerFactory)
  virtual rt::Ref<ILogger> CreateLogger(const std::string& name, LogLevel logLevel) = 0;
};

class IScreenPrinter : public rt::Interface {
 public:
  RT_INTERFACE(IScreenPrinter)
  virtual void PrintScreen(const PrintScreenOptions& options) = 0;
  // Clears one kind of text from the screen, or every kind when none is given.
  virtual void Clear(std::optional<PrintScreenType> pst) = 0;
};

// The log of the services and of games' code.
//
//   Log::Warning("no such song: " + name);
//   _logger = Log::GetLogger("Music");      its level can be set in the debug console and is remembered
class Log {
 public:
  // A mark for members of games' classes. The runtime itself does not read it.
  static constexpr rt::Tag CustomLogAttribute{"CustomLogAttribute"};

  static inline bool GlobalEnabled = true;

  // Returns the logger without a tag, or null when the service cannot start.
  static rt::Ref<ILogger> GetDefaultLogger();
  // All who ask for a tag get the same logger, as long as somebody keeps it.
  static rt::Ref<ILogger> GetLogger(const std::string& tagName, LogLevel logLevel = LogLevel::Info);

  static void Info(const rt::Box& content, rt::Object* context = nullptr);
  static void Info(const rt::Box& content, rt::Color color, rt::Object* context = nullptr);
  static void Warning(const rt::Box& content, rt::Object* context = nullptr);
  static void Error(const rt::Box& content, rt::Object* context = nullptr);
  static void Exception(const std::exception_ptr& exception, rt::Object* context = nullptr);

  static const rt::Ref<IScreenPrinter>& GetScreenPrinter();
  static void SetScreenPrinter(rt::Ref<IScreenPrinter> screenPrinter);
  static void PrintScreen(const rt::Box& content);
  static void PrintScreen(const PrintScreenOptions& options);
  // The type as its number.
  static void LogScreen(const std::string& logContent, int32_t logType, int32_t logFilter);

  static void TrySetLoggerFactory(rt::Ref<ILoggerFactory> factory);
  static bool CheckInit();
  static void ClearEverything();
};

}  // namespace ZQV
