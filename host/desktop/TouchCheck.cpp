#include "host/desktop/TouchCheck.h"

#include "engine/core/Log.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Collider2D.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/Handlers.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "games-2d/touch/TouchEvent.h"

namespace host {
namespace {

// What the cameras and canvases of the scene can find.
struct Finders {
  bool solids = false, flatSolids = false, pictures = false;

  Finders() {
    for (const auto& each : rt::SceneManager::FindComponents<rt::BaseRaycaster>(true)) {
      const bool isForPictures = rt::Is<rt::GraphicRaycaster>(each), isFlat = rt::Is<rt::Physics2DRaycaster>(each);
      pictures |= isForPictures;
      flatSolids |= isFlat;
      solids |= !isForPictures && !isFlat;
    }
  }
};

// Returns what keeps touches from the object, or null.
const char* FindObstacle(const rt::SceneObject& object, const Finders& finders) {
  const bool isSolid = bool(object.GetComponentInChildren<rt::Collider>(true));
  const bool isFlat = bool(object.GetComponentInChildren<rt::Collider2D>(true));
  const bool isPicture = bool(object.GetComponentInChildren<rt::Graphic>(true));
  if ((isSolid && finders.solids) || (isFlat && finders.flatSolids) || (isPicture && finders.pictures)) return nullptr;
  if (isSolid) return "the camera has no PhysicsRaycaster";
  if (isFlat) return "the camera has no Physics2DRaycaster";
  if (isPicture) return "the canvas has no GraphicRaycaster";
  return "its object has no collider, nor a picture on a canvas";
}

struct Hearing {
  bool hears = false;
  // A handler that the class has in C++, but not in its description, so that nobody calls it.
  std::string_view forgotten;

  template <class Handler>
  void Add(const rt::Ref<rt::Component>& component) {
    if (rt::Is<Handler>(component))
      hears = true;
    else if (dynamic_cast<const Handler*>(component.Get()))
      forgotten = Handler::StaticType().GetName();
  }
  template <class... Handlers>
  static Hearing Of(const rt::Ref<rt::Component>& component) {
    Hearing hearing;
    (hearing.Add<Handlers>(component), ...);
    return hearing;
  }
};

}  // namespace

void WarnOfLostTouches() {
  const Finders finders;
  for (const rt::Ref<rt::Component>& component : rt::SceneManager::FindComponents<rt::Component>()) {
    const auto [hears, forgotten] =
        Hearing::Of<rt::IPointerDownHandler, rt::IPointerUpHandler, rt::IPointerClickHandler, rt::IBeginDragHandler,
                    rt::IDragHandler, rt::IEndDragHandler, Kestrum::Modules::Touch::TouchEvent>(component);
    if (!forgotten.empty())
      rt::LogWarning("This class has rt::" + std::string(forgotten) + ", but not in its RT_BASES", component.Get());
    const rt::SceneObject& object = *component->GetSceneObject();
    // Named, since the same words are told only once.
    if (const char* obstacle = hears ? FindObstacle(object, finders) : nullptr)
      rt::LogWarning(object.GetName() + " cannot be touched: " + obstacle, component.Get());
  }
}

}  // namespace host
