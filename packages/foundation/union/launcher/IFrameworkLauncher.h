#pragma once
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "foundation/union/NativeMessage.h"

namespace Kestrum::Zaziv::Launcher {

// Runs one game for the frame launcher. It comes from the static GetLauncher(WorldGameData) of an entry type that is
// found by name.
class IFrameworkLauncher : public rt::Interface {
 public:
  RT_INTERFACE(IFrameworkLauncher)
  // The pack type that it serves: "2" for 3D, "3" for 2D.
  virtual std::string GetGameType() const = 0;
  virtual void SetGameType(const std::string& value) = 0;
  virtual rt::Task<> PreloadAsync() = 0;
  virtual rt::Task<> LoadGameAsync(NativeMessage message, rt::CancelToken token) = 0;
  virtual rt::Task<> StartGameAsync(NativeMessage message, rt::CancelToken token) = 0;
  virtual rt::Task<> ExitGameAsync(NativeMessage message) = 0;
};

}  // namespace Kestrum::Zaziv::Launcher
