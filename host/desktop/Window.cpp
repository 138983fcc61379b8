#include "host/desktop/Window.h"

#include <SDL2/SDL.h>

#include "engine/core/Exception.h"
#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/scene/SceneObject.h"
#include "stand-ins/ScriptedHost.h"

namespace host {
namespace {

constexpr uint64_t kToastMilliseconds = 2500;

rt::KeyCode ToKeyCode(SDL_Keycode key) {
  switch (key) {
    case SDLK_UP:
      return rt::KeyCode::UpArrow;
    case SDLK_DOWN:
      return rt::KeyCode::DownArrow;
    case SDLK_LEFT:
      return rt::KeyCode::LeftArrow;
    case SDLK_RIGHT:
      return rt::KeyCode::RightArrow;
    // Characters have the same numbers on both sides.
    default:
      return key < 128 ? rt::KeyCode(key) : rt::KeyCode::None;
  }
}

// Windows count rows from the top.
rt::Vector2 ToScreen(int x, int y) { return {float(x), float(rt::Screen::Get().height - 1 - y)}; }

// Left to itself, the library falls back on windows that nobody sees.
void Connect() {
  std::string problem = "there is no display";
  for (auto [variable, driver] : {std::pair("DISPLAY", "x11"), std::pair("WAYLAND_DISPLAY", "wayland")}) {
    const char* display = std::getenv(variable);
    if (!display || !*display) continue;
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, driver, SDL_HINT_OVERRIDE);
    if (SDL_Init(SDL_INIT_VIDEO) == 0) return;
    SDL_Quit();
    problem = "the display " + std::string(display) + " cannot be reached";
  }
  throw rt::NotSupportedException(problem);
}

}  // namespace

Window::Window(const std::string& title, int width, int height) : _title(title) {
  Connect();
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 2);
  _window = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                             SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE);
  _context = _window ? SDL_GL_CreateContext(_window) : nullptr;
  if (!_context) {
    std::string error = SDL_GetError();
    SDL_Quit();
    throw rt::NotSupportedException(error);
  }
}

// The library stays open: it would unload the graphics driver, whose leftovers the leak checker could not name then.
Window::~Window() {
  SDL_GL_DeleteContext(_context);
  SDL_DestroyWindow(_window);
}

bool Window::ReadInput() {
  SDL_Event event;
  while (rt::Application::IsPaused() ? SDL_WaitEvent(&event) : SDL_PollEvent(&event)) {
    if (event.type == SDL_QUIT) return false;
    Pass(event);
  }
  return true;
}

// As a phone whose screen is unfolded.
static void Resize(int width, int height) {
  rt::Screen::Get().SetResolution(width, height, false);
  if (const auto bridge = rt::SceneObject::Find("/NativePluginEventHandler"))
    rt::ScriptedHost::Tell(*bridge, "FOLD_SCREEN_CHANGE", fmt::format(R"({{"x":{},"y":{}}})", width, height));
}

void Window::Pass(const SDL_Event& event) {
  switch (event.type) {
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) Resize(event.window.data1, event.window.data2);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) rt::Application::SetFocused(true);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) rt::Application::SetFocused(false);
      if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) rt::Application::SetPaused(true);
      if (event.window.event == SDL_WINDOWEVENT_RESTORED || event.window.event == SDL_WINDOWEVENT_MAXIMIZED)
        rt::Application::SetPaused(false);
      break;
    case SDL_MOUSEMOTION:
      rt::InputFeed::MouseMove(ToScreen(event.motion.x, event.motion.y));
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      // The right button is the third for them, the second for us.
      int button = event.button.button == SDL_BUTTON_LEFT ? 0 : event.button.button == SDL_BUTTON_RIGHT ? 1 : 2;
      rt::InputFeed::MouseMove(ToScreen(event.button.x, event.button.y));
      if (event.type == SDL_MOUSEBUTTONDOWN)
        rt::InputFeed::MouseDown(button);
      else
        rt::InputFeed::MouseUp(button);
      break;
    }
    case SDL_MOUSEWHEEL:
      rt::InputFeed::Scroll({float(event.wheel.x), float(event.wheel.y)});
      break;
    case SDL_KEYDOWN:
      if (event.key.repeat) break;
      if (event.key.keysym.sym == SDLK_F2) return onPictureKey();
      if (event.key.keysym.sym == SDLK_F3) return onTreeKey();
      rt::InputFeed::KeyDown(ToKeyCode(event.key.keysym.sym));
      break;
    case SDL_KEYUP:
      rt::InputFeed::KeyUp(ToKeyCode(event.key.keysym.sym));
      break;
  }
}

void Window::Show() {
  rt::GraphicsDevice::Get().Present();
  SDL_GL_SwapWindow(_window);
  if (_toastEnd == 0 || SDL_GetTicks64() < _toastEnd) return;
  _toastEnd = 0;
  SDL_SetWindowTitle(_window, _title.c_str());
}

void Window::ShowToast(const std::string& text) {
  _toastEnd = SDL_GetTicks64() + kToastMilliseconds;
  SDL_SetWindowTitle(_window, text.c_str());
}

}  // namespace host
