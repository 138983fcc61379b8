#pragma once
#include <span>
#include <unordered_map>

#include "engine/scene/SceneObject.h"

namespace Ferrowick {

class RegisterObject;

// Finds scene objects that carry a RegisterObject: by an id that is theirs alone in the whole app, or by a path of
// names from another registered object.
class FRWKObjectRegistry {
 public:
  // One registered object among others, as they are nested in the scene.
  class ObjectTree : public rt::Object {
    RT_LOCAL_OBJECT(ObjectTree)
   public:
    explicit ObjectTree(const rt::Ref<RegisterObject>& current) : _current(current) {}
    // Returns the tree node of the nearest registered object above this one.
    rt::Ref<ObjectTree> GetParent() const { return _parent.Lock(); }
    rt::Ref<RegisterObject> GetCurrent() const { return _current.Lock(); }
    const std::vector<rt::Ref<ObjectTree>>& GetChildren() const { return _children; }
    // There is no object between the two in the scene.
    bool GetDirectChild() const;
    // Moves this node below `parent`. With a null parent the node stands alone.
    void SetParent(const rt::Ref<ObjectTree>& parent);

   private:
    rt::WeakRef<ObjectTree> _parent;
    rt::WeakRef<RegisterObject> _current;
    std::vector<rt::Ref<ObjectTree>> _children;
  };

  // The first object of an id keeps it as long as it exists.
  static void RegisterID(const std::string& id, const rt::Ref<rt::SceneObject>& go);
  static void UnRegisterID(const std::string& id, const rt::Ref<rt::SceneObject>& go);
  static rt::Ref<rt::SceneObject> GetByID(const std::string& id);
  // A strict search finds only objects that are each the direct child of the one before.
  static rt::Ref<rt::SceneObject> GetByName(const rt::Ref<rt::SceneObject>& go, std::span<const std::string> namePath,
                                            bool strict = false);

 private:
  static inline std::unordered_map<std::string, rt::WeakRef<rt::SceneObject>> _idRegistry;
};

// Makes its scene object known to the registry under an id, a name or both. Inactive objects are registered together
// with the nearest active one above them.
class RegisterObject : public rt::Component {
  RT_OBJECT(RegisterObject)
 public:
  // The registered name, not that of the object.
  const std::string& GetName() const override { return _name; }
  void SetName(const std::string& name) override { _name = name; }
  const std::string& GetId() const { return _id; }
  const rt::Ref<FRWKObjectRegistry::ObjectTree>& GetObjectTree() const { return _tree; }

 protected:
  void OnCreated() override;
  void OnParentChanged() override;
  void OnDestroyed() override;

 private:
  void Initialize();
  void DestroyOthers();
  const rt::Ref<FRWKObjectRegistry::ObjectTree>& EnsureTree();
  // Returns the tree node of the nearest registered object above, making it if needed.
  rt::Ref<FRWKObjectRegistry::ObjectTree> FindParentTree() const;
  void AttachToParent();

  bool _goNameAsId = false;
  std::string _id;
  bool _goNameAsName = false;
  std::string _name;
  rt::Ref<FRWKObjectRegistry::ObjectTree> _tree;
  bool _inited = false;
  bool _destroyed = false;
};

// Marks for methods of games that want to be told of registrations. The runtime itself does not read them.
extern const rt::Tag ExecuteOnRegister;
extern const rt::Tag ExecuteOnUnRegister;

}  // namespace Ferrowick
