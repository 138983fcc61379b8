#pragma once
#include <optional>
#include <span>
#include <string>

#include "engine/core/Box.h"
#include "engine/core/Enum.h"

namespace Plainkit {

enum class LogLevel : int32_t { Debug, Info, Warning, Error, Exception };
RT_ENUM(LogLevel, Debug, Info, Warning, Error, Exception)

// Where the messages of a logger go.
class ILogHandler : public rt::Interface {
 public:
  RT_INTERFACE(ILogHandler)
  // `tag` is the logger's name. Without messageObjs `format` is the message itself, else a composite format. `obj` is
  // what the message is about, or none.
  virtual void Log(const std::string& tag, LogLevel logLevel, std::string_view format,
                   std::optional<std::span<const rt::Box>> messageObjs, rt::Object* obj) = 0;
};

// Writes one line "[name] message" to the engine's log.
class DefaultLogHandler : public rt::Object, public ILogHandler {
  RT_OBJECT(DefaultLogHandler)
  void Log(const std::string& tag, LogLevel logLevel, std::string_view format,
           std::optional<std::span<const rt::Box>> messageObjs, rt::Object* obj) override;
};

}  // namespace Plainkit
