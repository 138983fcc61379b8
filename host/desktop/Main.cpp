// The desktop host: plays the phone's app with the sample games on it. Where there is a display, in a window; else a
// script makes a short visit, and leaves pictures of it.
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "engine/audio/AudioRecorder.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/RenderPipeline.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"
#include "host/desktop/Window.h"
#include "host/stage/Visit.h"

namespace {

bool HasDisplay() { return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY"); }

constexpr int kSmooth = 4;  // samples

void PlayInWindow(host::Stage& stage) {
  host::Window window("Kestrum", 1280, 720);
  rt::AudioOutput::OpenDevice();
  if (!rt::GraphicsDevice::Get().IsSoftware()) rt::GraphicsDevice::Get().SetScreenSamples(kSmooth);
  rt::Time::SetTargetFrameRate(60);
  rt::MainLoop::RunFrame();
  stage.LoadGame("hall");
  while (window.ReadInput() && !stage.HasExited() && !rt::Application::IsQuitting()) {
    rt::MainLoop::RunFrame();
    window.Show();
  }
  rt::Application::Quit();
}

// The present frame once more, with smooth edges.
void WritePicture(const std::string& path) {
  rt::GraphicsDevice& device = rt::GraphicsDevice::Get();
  device.SetScreenSamples(kSmooth);
  rt::RenderLoop::RenderFrame();
  rt::WritePng(rt::TargetId::CameraTarget(), path);
  device.SetScreenSamples(1);
}

void PlayVisit(host::Stage& stage, const std::string& pictures) {
  rt::Directory::Create(pictures);
  rt::GraphicsDevice::Get();
  rt::Time::SetTargetFrameRate(60);
  rt::MainLoop::RunFrame();
  int count = 0;
  host::Visit visit(stage, &rt::MainLoop::RunFrame, [&](const std::string& scene) {
    std::string path = pictures + "/" + std::to_string(++count) + "-" + scene + ".png";
    WritePicture(path);
    std::printf("picture: %s\n", path.c_str());
  });
  rt::AudioRecorder recorder;
  visit.Run();
  rt::File::WriteAllBytes(pictures + "/visit.wav", rt::EncodeWav(recorder.Take()));
  std::printf("no display: pictures and the sound of a short visit are in %s\n", pictures.c_str());
  rt::Application::Quit();
}

}  // namespace

int main() {
  const bool logs = std::getenv("KESTRUM_LOG") != nullptr;
  rt::SetLogToConsole(logs);
  try {
    const std::filesystem::path built = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    // A game takes a moment to download, as it does on a phone.
    host::Stage stage(
        {.games = built / "games", .installed = {"hall"}, .offered = {"pond"}, .downloadSeconds = 2, .cheats = logs});
    stage.onProgress = [](const std::string& text) { std::printf("%s\n", text.c_str()); };
    stage.Start();
    if (HasDisplay())
      PlayInWindow(stage);
    else
      PlayVisit(stage, "build/visit");
    return 0;
  } catch (...) {
    std::fprintf(stderr, "%s\n", rt::ToText(std::current_exception()).c_str());
    return 1;
  }
}
