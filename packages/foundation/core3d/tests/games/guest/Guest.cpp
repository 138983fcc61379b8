/*
 * A guest module whose object adds a tap handler when started and logs each message, so that tests
 * can see whether it is still reached after its module ends.
 */
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"

namespace Guest {

// Listens to the host and never says goodbye.
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  void Start() {
    Kestrum::Zaziv::Core3D::NativeCallbackInterface::AddHandler("Game", "tap", {this, &AppBehaviour::OnTap});
  }
  void OnTap(const Kestrum::Zaziv::NativeMessage& message) { rt::Log("guest: " + message.params); }
};

RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden());

}  // namespace Guest
