#pragma once
#include "engine/scene/SceneObject.h"

namespace rt {

// From now on the root object survives scene loads, and games too. What SceneManager::KeepAcrossLoads keeps, as games do
// it, ends with the game.
void KeepForApp(const Ref<SceneObject>& object);
// The same for the object of a component that there is one of. One of a game's own class ends with the game.
void KeepForApp(const Component& single);
// Destroys what is kept across scene loads and not for the app.
void DestroyKeptObjects();

}  // namespace rt
