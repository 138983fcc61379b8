#include "services/product/ParentVerification.h"

#include <utility>

#include "engine/core/StateReset.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "services/zqv/request/Request.h"

namespace Kestrum::Nimbo::Product {

void ParentVerification::Show(Type type, rt::Action<> onComplete, rt::Action<> onCancel, int showAdState) {
  if (IsVerifyShown) {
    if (onCancel) onCancel();
    return;
  }
  _onComplete = std::move(onComplete);
  _onCancel = std::move(onCancel);
  Zaziv::Core3D::NativeCallbackInterface::SetNativeHandler("VERIFY_CALLBACK", &VerifyCallbackNative);
  IsVerifyShown = true;
  // A gate that the host cannot show would never be answered, and would refuse all later ones.
  if (!ShowNativeVerify(type, showAdState) && IsVerifyShown) VerifyCallback(false);
}

bool ParentVerification::ShowNativeVerify(Type type, int state) {
  std::optional<std::string> unused;
  return ::ZQV::Request::Route("kestrum://business/showVerify", unused,
                               {{"kind", int(type)}, {"place", std::string("0")}, {"showAdState", state}});
}

void ParentVerification::VerifyCallback(bool success) {
  IsVerifyShown = false;
  // Whoever is called may open the next gate.
  rt::Action<> onComplete = std::exchange(_onComplete, {});
  rt::Action<> onCancel = std::exchange(_onCancel, {});
  const rt::Action<>& callback = success ? onComplete : onCancel;
  if (callback) callback();
}

void ParentVerification::Clear() {
  IsVerifyShown = false;
  _onComplete = _onCancel = {};
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  ParentVerification::Clear();
  ParentVerification::IsVerifyShown = false;
});

}  // namespace Kestrum::Nimbo::Product
