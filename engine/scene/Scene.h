#pragma once
#include "engine/scene/SceneObject.h"

namespace rt {

// A loaded set of scene objects. The reference stays comparable and readable after the scene is gone; it then tests
// as absent.
class Scene : public Object {
  RT_OBJECT(Scene)
 public:
  Scene(std::string name, std::string path, Ref<Object> owner = nullptr)
      : _name(std::move(name)), _path(std::move(path)), _owner(std::move(owner)) {}
  const std::string& GetName() const { return _name; }
  // Where it was loaded from, "" for one made in code.
  const std::string& GetPath() const { return _path; }
  bool GetIsLoaded() const { return _isLoaded; }
  std::string ToString() const override { return _name; }

  // In order, inactive ones included.
  std::vector<Ref<SceneObject>> GetRootObjects() const;
  int GetRootCount() const { return int(_roots.GetItems().size()); }

 private:
  friend class SceneManager;
  friend class Transform;
  friend class Lifecycle;
  std::string _name;
  std::string _path;
  Ref<Object> _owner;  // of its content
  bool _isLoaded = false;
  bool _isUnloading = false;
  SiblingList _roots;
};

}  // namespace rt
