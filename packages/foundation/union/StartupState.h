#pragma once
#include "engine/core/Delegate.h"

namespace Kestrum::Zaziv {

// What the app has set for all its games. A game may change it, and the next one finds it as before.
//
//   StartupState::Remember();                                         at the end of the start-up
//   StartupState::Keep(&Scene::GetAnimation, &Scene::SetAnimation);   with what else the app has set
class StartupState {
 public:
  // Notes the engine's settings.
  static void Remember();
  // What is kept again, by the same variable or setter function, takes the place of what was noted before.
  template <class Get, class Set>
  static void Keep(Get get, Set set) {
    const void* key = nullptr;
    if constexpr (std::is_pointer_v<Set>) key = reinterpret_cast<const void*>(set);
    Add(key, [value = std::decay_t<decltype(get())>(get()), set] { set(value); });
  }
  template <class T>
  static void Keep(T& setting) {
    Add(&setting, [value = setting, &setting] { setting = value; });
  }
  // Puts back all that was kept.
  static void Restore();

  // Lets go of what a game has changed and handed over. For switches between games: before the old one's code goes, so
  // that nothing holds it, and before the new one changes anything.
  static void ForgetGame();
  // The same for the end of the last game; the app's own settings end as well.
  static void ClearEverything();

 private:
  static void Add(const void* key, rt::Action<> restore);
};

}  // namespace Kestrum::Zaziv
