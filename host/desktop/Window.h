#pragma once
#include <cstdint>
#include <functional>
#include <string>

struct SDL_Window;
union SDL_Event;

namespace host {

// A window that shows the engine's screen, and whose mouse and keys are the phone's touches and buttons. Make it before
// anything draws.
class Window {
 public:
  // A NotSupportedException says why no window can be seen here.
  Window(const std::string& title, int width, int height);
  ~Window();
  Window(const Window&) = delete;

  // Passes on what the user did; false once the window was closed. Waits as long as it is minimised.
  bool ReadInput();
  // Shows the frame that was drawn last.
  void Show();
  // The text is the window's title for a moment.
  void ShowToast(const std::string& text);

  // F2 and F3, which the game does not get.
  std::function<void()> onPictureKey, onTreeKey;

 private:
  void Pass(const SDL_Event& event);

  const std::string _title;
  uint64_t _toastEnd = 0;  // in the window library's milliseconds; 0 without a toast
  SDL_Window* _window;
  void* _context;
};

}  // namespace host
