#pragma once
#include "engine/core/Log.h"
#include "services-2d/base/MonoSingleton.h"

namespace Kestrum::Framework::App {

// Writes the engine's log to a text file while it is enabled, all but the warnings; several write each message once. It
// has two tools for desktops.
class ApplicationHelper : public Base::Singleton::MonoSingleton<ApplicationHelper> {
  RT_OBJECT(ApplicationHelper)
  // The file: "app.log" in the persistent data folder, on desktops in the working folder. It is empty until the first
  // helper is enabled, which keeps a path that was set before.
  static inline std::string path;

  // Starts the program that the text begins with, without a shell, and waits for its end. What follows the first blank
  // are its arguments: blanks part them, and double quotes keep one together. Returns what it has printed. An empty
  // workspace stands for the present folder.
  static std::string ExecuteCommand(const std::string& input, const std::string& workspace);
  // Only tells whether the app runs inside an authoring tool.
  static bool AddSceneToBuildSettings(const std::string& path);

 protected:
  void OnEnabled() override;
  void OnDisabled() override;

 private:
  // Called on the thread that logs.
  static void HandleLog(const std::string& text, const std::string& trace, rt::LogType type);
};

}  // namespace Kestrum::Framework::App
