#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/events/Handlers.h"

namespace rt {

class Camera;
class InGameAdLoader;

// A loaded advert. Its scene object is placed, kept across loads and destroyed like any other. As a board it is one
// unit high and faces -z; on a canvas it is 100 high. Taps reach it through the event system.
class InGameAd : public Behaviour, public IPointerClickHandler {
  RT_OBJECT(InGameAd)
 public:
  // Hidden, at the root of the active scene, in the first shape that was asked for.
  static Ref<InGameAd> Make(const Ref<InGameAdLoader>& loader);

  const Ref<InGameAdLoader>& GetLoader() const { return _loader; }
  void Show() { GetSceneObject()->SetActive(true); }
  // A board counts as seen when its middle is in this camera's view; without one, in the main camera's.
  void SetCamera(const Ref<Camera>& camera);

  void OnPointerClick(const Ref<PointerEventData>& eventData) override;

 protected:
  void OnFrame() override;

 private:
  bool IsInView() const;

  Ref<InGameAdLoader> _loader;  // none in a copy, which is a mere picture
  Ref<Camera> _camera;
  bool _wasSeen = false;
};

}  // namespace rt
