#pragma once
#include "engine/core/Object.h"

namespace rt {

// What the engine itself makes and ends: scene objects, components and assets. Each has a name and a number that no
// other one of the process gets. Once destroyed it counts as absent in every Ref.
class EngineObject : public Object {
  RT_OBJECT(EngineObject)

  virtual const std::string& GetName() const { return _name; }
  virtual void SetName(const std::string& name) { _name = name; }
  int GetInstanceID() const { return _instanceID; }
  // "name (Type)"
  std::string ToString() const override;

  // Ends it on the spot; a second call does nothing.
  virtual void DestroyImmediate();

 protected:
  EngineObject();

 private:
  std::string _name;
  const int _instanceID;
};

}  // namespace rt
