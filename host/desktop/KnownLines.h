#pragma once
#include <optional>
#include <string_view>

#include "engine/core/Log.h"

namespace host {

// What an author should know of a line that the system logs in Chinese, or with a misleading type.
struct KnownLine {
  const char* part;  // of its text
  const char* meaning = nullptr;
  std::optional<rt::LogType> type;  // in place of its own; with Log it is not worth telling
};

// Returns null for a line that speaks for itself.
const KnownLine* FindKnownLine(std::string_view text);

}  // namespace host
