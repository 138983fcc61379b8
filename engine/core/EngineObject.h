#pragma once
#include "engine/core/Enum.h"
#include "engine/core/Object.h"

namespace rt {

// How the engine treats an object apart from what it does. The flags can be combined.
enum class HideFlags { None = 0, Hidden = 1, NotEditable = 2, NotSaved = 4, NotUnloaded = 8 };
RT_ENUM(HideFlags, None, Hidden, NotEditable, NotSaved, NotUnloaded)
inline HideFlags operator|(HideFlags a, HideFlags b) { return HideFlags(int(a) | int(b)); }
inline bool Has(HideFlags flags, HideFlags flag) { return int(flags) & int(flag); }

// What the engine itself makes and ends: scene objects, components and assets. Each has a name and a number that no
// other one of the process gets. Once destroyed it counts as absent in every Ref.
class EngineObject : public Object {
  RT_OBJECT(EngineObject)

  virtual const std::string& GetName() const { return _name; }
  virtual void SetName(const std::string& name) { _name = name; }
  int GetInstanceID() const { return _instanceID; }
  HideFlags GetHideFlags() const { return _hideFlags; }
  void SetHideFlags(HideFlags flags) { _hideFlags = flags; }
  // "name (Type)"
  std::string ToString() const override;

  // Ends it on the spot; a second call does nothing.
  virtual void DestroyImmediate();

 protected:
  EngineObject();

 private:
  std::string _name;
  const int _instanceID;
  HideFlags _hideFlags = HideFlags::None;
};

// At the end of the frame, or of the first one after `delay` scaled seconds. Until then the object is as alive as ever.
// Nothing happens for none and for what is destroyed already.
void Destroy(const Ref<EngineObject>& object, double delay = 0);
// Whatever calls back from there keeps itself, since the call may also come without this function.
template <std::derived_from<EngineObject> T>
void DestroyImmediate(const Ref<T>& object) {
  if (object) object->DestroyImmediate();
}
// Destroys what is due. The main loop calls it at the end of each frame with the scaled time of that frame.
void DestroyDue(double time, double tolerance);

}  // namespace rt
