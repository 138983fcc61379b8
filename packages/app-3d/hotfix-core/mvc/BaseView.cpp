/*
 * Binds a plain object to a scene object and looks up others by path, first with the engine's
 * search, then through the active scene's roots.
 */
#include "app-3d/hotfix-core/mvc/BaseView.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"

namespace Hotfix::Core {

RT_CLASS(BaseView);

void BaseView::Bind(const rt::Ref<rt::SceneObject>& object) {
  sceneObject = object;
  transform = object->GetTransform();
  binder = object->GetOrAddComponent<App::Main::ViewBinder>();
}

rt::Ref<rt::SceneObject> BaseView::FindObject(const std::string& path, const rt::Ref<rt::Transform>& root) {
  rt::Ref<rt::SceneObject> found = root ? nullptr : rt::SceneObject::Find("/" + path);
  if (found) return found;
  if (auto transform = root ? root->Find(path) : FindInactive(path)) return transform->GetSceneObject();
  rt::LogError("can't not find: " + path);
  return nullptr;
}
rt::Ref<rt::Transform> BaseView::FindInactive(const std::string& path) {
  if (path.empty()) return nullptr;
  // Without a slash the whole path is the root's name. "Hall/Lamp" gives end 4: "Hall" is matched
  // here and "Lamp" is sought below it.
  size_t end = std::min(path.find('/'), path.size());
  for (const rt::Ref<rt::SceneObject>& root : rt::SceneManager::GetActiveScene()->GetRootObjects()) {
    if (root->GetName() != std::string_view(path).substr(0, end)) continue;
    // The first root of that name decides, even when a later one has the rest of the path.
    return end == path.size() ? root->GetTransform() : root->GetTransform()->Find(path.substr(end + 1));
  }
  return nullptr;
}

}  // namespace Hotfix::Core
