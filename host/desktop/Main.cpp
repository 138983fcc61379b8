// The desktop host: plays the phone's app, in a window where there is a display, else for a picture.
#include <cstdio>
#include <cstdlib>
#include <optional>

#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"
#include "host/desktop/Window.h"
#include "host/stage/Stage.h"

namespace {

bool HasDisplay() { return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY"); }

void PlayInWindow() {
  host::Window window("Kestrum", 1280, 720);
  rt::GraphicsDevice::Get();
  rt::Time::SetTargetFrameRate(60);
  while (window.ReadInput() && !rt::Application::IsQuitting()) {
    rt::MainLoop::RunFrame();
    window.Show();
  }
  rt::Application::Quit();
}

void DrawOnce(const std::string& path) {
  rt::GraphicsDevice::Get();
  for (int i = 0; i < 3; ++i) rt::MainLoop::RunFrame();
  rt::WritePng(rt::TargetId::CameraTarget(), path);
  std::printf("no display: see %s\n", path.c_str());
  rt::Application::Quit();
}

}  // namespace

int main() {
  rt::SetLogToConsole(std::getenv("KESTRUM_LOG") != nullptr);
  try {
    host::Stage stage({});
    stage.GetHost().onProgress = [](const std::string& text) { std::printf("%s\n", text.c_str()); };
    stage.Start();
    if (HasDisplay())
      PlayInWindow();
    else
      DrawOnce("build/host.png");
    return 0;
  } catch (...) {
    std::fprintf(stderr, "%s\n", rt::ToText(std::current_exception()).c_str());
    return 1;
  }
}
