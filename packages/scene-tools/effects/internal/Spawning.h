#pragma once
#include "engine/scene/SceneObject.h"
#include "services/zqv/res/Res.h"

// What the effect manager and the effect player do alike.
namespace App::Main {

// These give none for what is not loaded. A cancelled load is written to the plain log and gives none too.
rt::Ref<rt::SceneObject> LoadEffectTemplate(ZQV::Res::IResourceManager& res, const std::string& address);
rt::Task<rt::Ref<rt::SceneObject>> LoadEffectTemplateAsync(rt::Ref<ZQV::Res::IResourceManager> res, std::string address,
                                                           rt::CancelToken token);
// Waits for so many seconds of scaled time. Gives false when it is cancelled, which is written to the plain log.
rt::Task<bool> WaitForEffect(float seconds, rt::CancelToken token);

// Destroys the effect at the end of the frame. It leaves its place at once, so that a play in the same frame makes a new
// one and does not take the old one for it.
void Discard(const rt::Ref<rt::SceneObject>& effect);

// Puts the object and all below it on the layer.
void SyncGameLayer(const rt::SceneObject& object, int layer);

}  // namespace App::Main
