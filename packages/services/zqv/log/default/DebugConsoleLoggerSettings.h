#pragma once
#include "engine/core/Object.h"

namespace ZQV::Impl::Log::Default {

// The debug console's page on which a developer sets the level of each logger.
class DebugConsoleLoggerSettings : public rt::Object {
  RT_OBJECT(DebugConsoleLoggerSettings)
  static void ShowSettings();
  // Forgets the stored levels. Loggers that exist keep theirs.
  void ClearAllSettings();
};

}  // namespace ZQV::Impl::Log::Default
