#pragma once
#include "sub-apps/frwk/data/FRWKObjectRegistry.h"

namespace Ferrowick {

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

}  // namespace Ferrowick
