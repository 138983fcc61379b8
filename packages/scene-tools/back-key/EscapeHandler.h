#pragma once
#include "engine/core/Delegate.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/CancelToken.h"

namespace App::Main {

// The device's back key. The handlers that screens have registered are asked, the latest first, until one takes the
// press; otherwise the child is about to leave the app.
//
//   EscapeHandler::RegisterHandler({this, &Shop::OnBack}, token);      bool Shop::OnBack(): whether it took the press
class EscapeHandler {
 public:
  using Handler = rt::Delegate<bool()>;

  // Until then, and after ClearEverything(), presses and handlers are ignored. Forgets earlier handlers.
  static void Initialize();
  // What happens to presses that nobody takes, in place of the way out of the app.
  static void SetDefaultHandler(rt::Action<> handler) { _defaultHandler = std::move(handler); }
  // Each once. With a token until that is cancelled; of several registrations the latest one says how long.
  static void RegisterHandler(const Handler& handler, const rt::CancelToken& token = {});
  static void UnRegisterHandler(const Handler& handler);

  // Presses that come too fast, or during a scene switch, do nothing.
  static void OnBackPress(const std::string& data = {});
  // Saves, and then leaves the app in the way of this device and channel.
  static void UseDefaultHandler();
  // The first press asks to press again, the second leaves.
  static void DoubleClickEscape();
  // Back to an earlier module, if there is one.
  static void GoogleEscape();
  static std::string GetToastText(const std::string& language);
  static void ClearEverything();

 private:
  struct Registration {
    Handler handler;
    int id;
  };
  static bool AskHandlers();
  static void PollKey();

  static constexpr double kNever = -1e9;
  static inline std::optional<std::vector<Registration>> _handlers;
  static inline int _lastId = 0;
  static inline rt::Action<> _defaultHandler;
  // These times are in real time since the start.
  static inline double _lastPress = kNever;      // when the child was last asked to press again
  static inline double _lastBackPress = kNever;  // the last press that counted
  static inline uint32_t _frameLoopId = 0;
  static const rt::StateReset _reset;
};

}  // namespace App::Main
