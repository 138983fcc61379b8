#pragma once
#include <exception>
#include <string_view>

#include "engine/core/Object.h"

namespace Quillfox {

// The log of the visual scripting: the logger "Quillfox". The context is the engine object that a line is about.
class DLog {
 public:
  static void Log(std::string_view message, rt::Object* context = nullptr);
  static void LogWarning(std::string_view message, rt::Object* context = nullptr);
  static void LogError(std::string_view message, rt::Object* context = nullptr);
  static void LogException(const std::exception_ptr& exception, rt::Object* context = nullptr);

  // Makes a call and logs here what it throws.
  template <class F>
  static void Guarded(F&& call) {
    try {
      call();
    } catch (...) {
      LogException(std::current_exception());
    }
  }
};

}  // namespace Quillfox
