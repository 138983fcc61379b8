#pragma once
#include "engine/core/Exception.h"

namespace rt {

// An error's text in the two parts that logs and crash reports show.
struct ErrorText {
  std::string head;   // "TypeName: message", where the message may have several lines itself
  std::string trace;  // all that follows

  static ErrorText Of(const std::exception_ptr& error) {
    const std::string text = ToText(error), message = MessageOf(error);
    const size_t end = text.find('\n', TypeNameOf(error).size() + (message.empty() ? 0 : 2 + message.size()));
    return {text.substr(0, end), end == std::string::npos ? "" : text.substr(end + 1)};
  }
};

}  // namespace rt
