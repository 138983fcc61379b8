#pragma once
#include <string>
#include <string_view>

#include "engine/scene/SceneObject.h"
#include "foundation/plainkit/SimpleEvent.h"

namespace Quillfox {

// The helper objects, ids and names of the visual scripting. Of the main thread.
class Util {
 public:
  static constexpr std::string_view InvalidChars = "`/|*:;?\\";

  // Returns "[Quillfox.Scene]", made in the active scene when there is none; it goes with that scene.
  static rt::Ref<rt::SceneObject> GetQuiloxSceneSceneObject();
  // Returns "{Quillfox.Global}", made when there is none; it survives scene loads.
  static rt::Ref<rt::SceneObject> GetQuiloxGlobalSceneObject();
  // Destroys both helper objects.
  static void Cleanup();

  // Returns the prefix with 8 hexadecimal digits that no other id of this process has. A prefix of more than 248
  // characters throws ArgumentException.
  static std::string GenerateId(std::string_view prefix = {});
  // Returns 32 random hexadecimal digits.
  static std::string GenerateRandomId();
  // A name is valid when it is not blank and has none of InvalidChars.
  static bool ValidateName(std::string_view name);
};

namespace SceneObjectPathExtensions {
// Returns "World/Door". What is missing or destroyed throws ArgumentNullException.
std::string GetHierarchyPath(const rt::Ref<rt::SceneObject>& go);
std::string GetHierarchyPath(const rt::Ref<rt::Transform>& trans);
}  // namespace SceneObjectPathExtensions

// An engine object as the owner of subscriptions: destroyed as soon as that object is, which triggers nothing. It does
// not keep the object.
class EngineDestroyable : public rt::Object, public virtual Plainkit::IDestroyable {
  RT_OBJECT(EngineDestroyable)
  explicit EngineDestroyable(const rt::Ref<rt::EngineObject>& obj) : _obj(obj) {}
  rt::Ref<Plainkit::SimpleEvent> GetOnDestroy() const override { return _onDestroy; }
  bool GetDestroyed() const override { return !_obj.Lock(); }
  // Triggers OnDestroy, each time, and lets go of the engine object.
  void Dispose() override;

 private:
  rt::WeakRef<rt::EngineObject> _obj;
  rt::Ref<Plainkit::SimpleEvent> _onDestroy = rt::New<Plainkit::SimpleEvent>();
};

namespace EngineDestroyableExtensions {
inline rt::Ref<EngineDestroyable> GetDestroyable(const rt::Ref<rt::EngineObject>& obj) {
  return rt::New<EngineDestroyable>(obj);
}
}  // namespace EngineDestroyableExtensions

}  // namespace Quillfox
