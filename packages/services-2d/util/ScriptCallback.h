#pragma once
#include "engine/lua/LuaExport.h"

namespace Kestrum::App::Util {

// Puts a callback into its place in an object that outlives games. One of a script leaves it with the script's
// environment.
template <class Owner, class Callback>
void SetScriptCallback(Owner* owner, Callback& place, Callback callback) {
  rt::detail::DropCallAtLuaEnd(place, &place);
  place = callback;
  rt::detail::CallAtLuaEnd(callback, &place, [owner = rt::WeakRef(owner), &place, callback] {
    if (owner.Lock() && place == callback) place = nullptr;
  });
}

}  // namespace Kestrum::App::Util
