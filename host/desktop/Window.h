#pragma once
#include <string>

struct SDL_Window;

namespace host {

// A window that shows the engine's screen, and whose mouse and keys are the phone's touches and buttons. Make it before
// anything draws.
class Window {
 public:
  // Throws when there is no display.
  Window(const std::string& title, int width, int height);
  ~Window();
  Window(const Window&) = delete;

  // Passes on what the user did; false once the window was closed.
  bool ReadInput();
  // Shows the frame that was drawn last.
  void Show();

 private:
  SDL_Window* _window;
  void* _context;
};

}  // namespace host
