#include "foundation/union/crash-report/CrashReportAgent.h"

#include "engine/core/ErrorText.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/text/Regex.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"

namespace Kestrum::Zaziv::CrashReport {
namespace {

constexpr int kMaxFrames = 15;

// How stack traces of this platform spell everyday types, wherever in a frame.
constexpr std::pair<std::string_view, std::string_view> kLongNames[] = {
    {"std::__cxx11::basic_string<char, std::char_traits<char>, std::allocator<char> >", "string"},
    {"std::basic_string_view<char, std::char_traits<char> >", "string"},
    {"std::vector<unsigned char, std::allocator<unsigned char> >", "byte[]"},
    {"std::__exception_ptr::exception_ptr", "error"},
};
// Types of parameters that have names. The engine's own get its letter.
constexpr std::pair<std::string_view, std::string_view> kShortNames[] = {
    {"unsigned int", "uint"},   {"unsigned long", "ulong"},   {"unsigned short", "ushort"}, {"unsigned char", "byte"},
    {"signed char", "sbyte"},   {"char16_t", "char"},         {"std::byte", "byte"},        {"rt::Box", "object"},
    {"rt::Decimal", "decimal"}, {"rt::DateTime", "DateTime"}, {"rt::TimeSpan", "TimeSpan"}, {"rt::Guid", "Guid"},
    {"rt::Version", "Version"}, {"int64_t", "long"},          {"uint64_t", "ulong"},        {"int32_t", "int"},
    {"uint32_t", "uint"},
};
constexpr std::string_view kEngineNamespace = "rt::";
constexpr std::string_view kEngineLetter = "E::";

int CountSpaces(std::string_view text) {
  return int(std::ranges::count_if(text, [](unsigned char c) { return std::isspace(c); }));
}

std::string ShortType(std::string_view parameter) {
  parameter = rt::Trim(parameter);
  // What follows the last blank is the parameter's name.
  size_t blank = parameter.rfind(' ');
  if (blank != std::string_view::npos && blank > 0) parameter = parameter.substr(0, blank);
  for (auto& [name, shortName] : kShortNames) {
    if (parameter == name) return std::string(shortName);
  }
  std::string type(parameter);
  if (type.starts_with(kEngineNamespace)) type.replace(0, kEngineNamespace.size(), kEngineLetter);
  return type;
}

std::string ShortenParameters(const std::string& frame) {
  size_t open = frame.find(" (");
  if (open == std::string::npos || CountSpaces(std::string_view(frame).substr(0, open)) > 1) return frame;
  size_t start = open + 2, end = start;
  for (int depth = 1; end < frame.size(); ++end) {
    if (frame[end] == '(') ++depth;
    if (frame[end] == ')' && --depth == 0) break;
  }
  if (end == frame.size() || end == start) return frame;
  std::string result = frame.substr(0, start);
  std::string_view list = std::string_view(frame).substr(start, end - start);
  for (bool first = true;; first = false) {
    size_t comma = list.find(", ");
    result += (first ? "" : ", ") + ShortType(list.substr(0, comma));
    if (comma == std::string_view::npos) break;
    list.remove_prefix(comma + 2);
  }
  return result + frame.substr(end);
}

// The frame as it is reported, none for one that says nothing about the fault.
std::optional<std::string> FilterFrame(std::string_view line) {
  static constexpr std::string_view kOwn[] = {
      "CrashReport", "ShimEnumerator", "std::",           "__gnu_cxx::",       "rt::detail::",
      "at std::",    "at __gnu_cxx::", "at rt::detail::", "at rt::Exception::"};
  if (line.empty() || line.find("..ctor") != std::string_view::npos) return {};
  for (std::string_view start : kOwn) {
    if (line.starts_with(start)) return {};
  }
  std::string frame = rt::Replace(line, "(at <00000000000000000000000000000000>.0)", "");
  for (auto& [name, shortName] : kLongNames) frame = rt::Replace(frame, name, shortName);
  return ShortenParameters(std::string(rt::TrimEnd(frame)));
}

std::string CleanStackTrace(const std::string& stackTrace) {
  std::string result;
  int kept = 0;
  for (std::string_view rest = stackTrace; !rest.empty() && kept < kMaxFrames;) {
    size_t end = rest.find('\n');
    std::optional<std::string> frame = FilterFrame(rt::Trim(rest.substr(0, end)));
    rest = end == std::string_view::npos ? std::string_view() : rest.substr(end + 1);
    if (!frame) continue;
    std::ranges::replace(*frame, ':', '.');
    result += *frame + "\n";
    ++kept;
  }
  return result;
}

void Report(const std::string& name, const std::string& reason, std::string stackTrace) {
  if (name.empty()) return;
  if (stackTrace.empty()) stackTrace = rt::GetCurrentStackTrace();
  if (stackTrace.empty()) {
    stackTrace = "Empty";
  } else {
    try {
      stackTrace = CleanStackTrace(stackTrace);
    } catch (...) {
      CrashReportAgent::PrintLog(LogSeverity::LogWarning, "{0}", {"Error to parse the stack trace"});
    }
  }
  CrashReportHelper::ReportException(4, name, reason, stackTrace);
}

void HandleException(const std::string& text, std::string stackTrace) {
  if (text.empty()) return;
  std::string name, reason;
  if (text.find("Exception") != std::string::npos) {
    try {
      static const rt::Regex pattern("^(?<errorType>\\S+):\\s*(?<errorMessage>.*)", rt::Regex::kDotAll);
      if (auto match = pattern.Match(text)) {
        name = rt::Trim(match->Get("errorType"));
        reason = rt::Trim(match->Get("errorMessage"));
      }
    } catch (...) {
      name = reason = "";
    }
  }
  if (reason.empty()) reason = text;
  if (name.empty()) name = "Engine" + rt::EnumName(LogSeverity::LogException);

  constexpr std::string_view begin = "--- Begin StackTrace ---\n", end = "\n--- End StackTrace ---";
  if (size_t at = reason.find(begin); at != std::string::npos && at > 0) {
    stackTrace = rt::Replace(std::string_view(reason).substr(at + begin.size()), end, "");
    reason = rt::TrimEnd(std::string_view(reason).substr(0, at));
  }
  std::string lower = rt::ToLower(reason);
  if (name.ends_with("IOException") && lower.find("disk") != std::string::npos &&
      lower.find("full") != std::string::npos)
    return;
  Report(name, reason, std::move(stackTrace));
}

void OnLog(const std::string& text, const std::string& trace, rt::LogType type) {
  for (const char* ignored : {"[CrashReportAgent] <Log>", "[EGL] Unable to acquire context: EGL_BAD_",
                              "[EGL] Failed to create window surface: EGL_BAD_"}) {
    if (text.find(ignored) != std::string::npos) return;
  }
  if (!DidavUrezi::GetAppConfig()) return;
  if (type == rt::LogType::Exception) HandleException(text, trace);
}

// Log types as the host app knows them.
int ToHostType(LogSeverity severity) {
  switch (severity) {
    case LogSeverity::LogDebug:
      return 1;
    case LogSeverity::LogInfo:
      return 2;
    case LogSeverity::LogWarning:
      return 3;
    case LogSeverity::LogAssert:
    case LogSeverity::LogError:
    case LogSeverity::LogException:
      return 4;
    default:
      return 0;
  }
}

}  // namespace

void CrashReportAgent::Initialize() {
  rt::RemoveLogListener(&OnLog);
  rt::AddLogListener(&OnLog);
}

void CrashReportAgent::ReportException(const std::exception_ptr& error) {
  const auto [head, trace] = rt::ErrorText::Of(error);
  OnLog(head, trace, rt::LogType::Exception);
}

void CrashReportAgent::PrintLog(LogSeverity severity, const std::string& format, std::vector<rt::Box> args) {
  if (format.empty()) return;
  CrashReportHelper::PrintLog(ToHostType(severity),
                              args.empty() ? format : rt::Format(format, std::span<const rt::Box>(args)));
}

void CrashReportAgent::ClearEverything() { rt::RemoveLogListener(&OnLog); }

}  // namespace Kestrum::Zaziv::CrashReport
