#pragma once
#include "engine/text/DateTime.h"

namespace Kestrum::Framework::Attributes {

// Says that code of the 2D framework is obsolete, and since when. Nothing reads it.
class E2DObsoleteAttribute final {
 public:
  explicit E2DObsoleteAttribute(std::optional<std::string> message = {}, bool error = false)
      : _message(std::move(message)), _error(error) {}
  // Throws FormatException for a date that does not fit the format.
  E2DObsoleteAttribute(std::string message, bool error, std::string_view date, std::string_view format = "yyyy.MM.dd")
      : _message(std::move(message)), _error(error), _obsoleteTime(rt::DateTime::ParseExact(date, format)) {}

  const std::optional<std::string>& GetMessage() const { return _message; }
  bool IsError() const { return _error; }
  rt::DateTime GetObsoleteTime() const { return _obsoleteTime; }

 private:
  std::optional<std::string> _message;
  bool _error;
  rt::DateTime _obsoleteTime;
};

}  // namespace Kestrum::Framework::Attributes
