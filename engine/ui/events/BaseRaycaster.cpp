/*
 * Keeps the active raycasters as plain pointers in the order they entered; Leave must take each
 * out before it is destroyed.
 */
#include "engine/ui/events/BaseRaycaster.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"

namespace rt {

static std::vector<BaseRaycaster*> active;

const std::vector<BaseRaycaster*>& BaseRaycaster::GetActive() { return active; }
void BaseRaycaster::Enter() { active.push_back(this); }
void BaseRaycaster::Leave() { std::erase(active, this); }

RT_CLASS(BaseRaycaster, RT_BASES(Component), RT_GETTER(EventCamera).As("eventCamera"));

}  // namespace rt
