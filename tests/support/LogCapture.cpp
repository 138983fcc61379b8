/*
 * Gathers log entries through a listener that is added on construction and removed on destruction,
 * with the console switched off in between. Entries go into a separate state object under its
 * lock, and the searches work on a copy of the list.
 */
#include "tests/support/LogCapture.h"

#include "engine/core/Describe.h"

namespace rt {

struct LogCapture::State : Object {
  RT_LOCAL_OBJECT(State)
  void Add(const std::string& text, const std::string& trace, LogType type) {
    std::lock_guard guard(lock);
    entries.push_back({type, text, trace});
  }
  mutable std::mutex lock;
  std::vector<Entry> entries;
};

// The former console setting is kept for the destructor. Inside another capture it is false, so
// the console stays quiet when the inner one ends.
LogCapture::LogCapture() : _state(New<State>()), _loggedToConsole(SetLogToConsole(false)) {
  AddLogListener({_state, &State::Add});
}
LogCapture::~LogCapture() {
  RemoveLogListener({_state, &State::Add});
  SetLogToConsole(_loggedToConsole);
}
std::vector<LogCapture::Entry> LogCapture::GetEntries() const {
  std::lock_guard guard(_state->lock);
  // The copy is complete before the guard lets go of the lock.
  return _state->entries;
}
std::vector<std::string> LogCapture::Lines() const {
  std::vector<std::string> lines;
  for (const Entry& entry : GetEntries()) lines.push_back(entry.text);
  return lines;
}
std::vector<std::string> LogCapture::Lines(LogType type) const {
  std::vector<std::string> lines;
  for (const Entry& entry : GetEntries()) {
    if (entry.type == type) lines.push_back(entry.text);
  }
  return lines;
}
bool LogCapture::Contains(std::string_view part) const {
  for (const Entry& entry : GetEntries()) {
    if (entry.text.find(part) != std::string::npos) return true;
  }
  return false;
}
void LogCapture::Clear() {
  std::lock_guard guard(_state->lock);
  _state->entries.clear();
}

RT_CLASS(LogHandler);

}  // namespace rt
