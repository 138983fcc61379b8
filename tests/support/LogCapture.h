#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Log.h"

namespace rt {

// Collects what is logged while it lives, and keeps it from the console.
//
//   rt::LogCapture log;  ...  EXPECT_EQ(log.Lines(LogType::Error), std::vector<std::string>{"[PKR] no index"});
class LogCapture {
 public:
  struct Entry {
    LogType type;
    std::string text;
    std::string trace;
  };
  LogCapture();
  ~LogCapture();
  LogCapture(const LogCapture&) = delete;

  std::vector<Entry> GetEntries() const;
  std::vector<std::string> Lines() const;
  std::vector<std::string> Lines(LogType type) const;
  bool Contains(std::string_view part) const;
  void Clear();

 private:
  struct State;
  Ref<State> _state;
  bool _loggedToConsole;
};

}  // namespace rt
