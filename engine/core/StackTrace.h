#pragma once
#include <span>
#include <string>

#include "engine/core/Enum.h"

namespace rt {

// How much of the call stack is told. ScriptOnly leaves out the engine and the libraries under it.
enum class StackTraceMode { None, ScriptOnly, Full };
RT_ENUM(StackTraceMode, None, ScriptOnly, Full)

// The calls that have led to the caller: a line for each that has a name, the innermost first.
std::string GetCurrentStackTrace(StackTraceMode mode = StackTraceMode::Full);
// The same for return addresses that were taken earlier.
std::string DescribeFrames(std::span<void* const> frames, StackTraceMode mode);

}  // namespace rt
