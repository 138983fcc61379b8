#pragma once
#include "engine/core/Log.h"
#include "engine/scene/SceneObject.h"
#include "scene-tools/back-key/ViewBinder.h"

namespace Hotfix::Core {

// Speaks for an object of a scene without being a component. InitFinder looks up what it needs below it.
class BaseView : public rt::Object {
  RT_OBJECT(BaseView)
 public:
  rt::Ref<App::Main::ViewBinder> binder;
  rt::Ref<rt::Transform> transform;
  rt::Ref<rt::SceneObject> sceneObject;

  // Takes the object over, with its binder or a new one.
  void Bind(const rt::Ref<rt::SceneObject>& object);
  virtual void InitFinder() {}

 protected:
  // Below the root, or from a root of the scenes: "Hall/Lamp". None, and an error in the log, for what is not there.
  static rt::Ref<rt::SceneObject> FindObject(const std::string& path, const rt::Ref<rt::Transform>& root = nullptr);
  template <class M>
  static rt::Ref<M> FindObject(const std::string& path) {
    rt::Ref<rt::SceneObject> object = FindObject(path);
    return object ? object->GetComponent<M>() : nullptr;
  }
  template <class M>
  static rt::Ref<M> FindWidget(const rt::Ref<rt::Transform>& root, const std::string& path) {
    rt::Ref<rt::SceneObject> object = FindObject(path, root);
    return object ? object->GetComponent<M>() : nullptr;
  }
  // Finds the object at this path in the active scene, whether it is switched off or not.
  static rt::Ref<rt::Transform> FindInactive(const std::string& path);
};

}  // namespace Hotfix::Core
