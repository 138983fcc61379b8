#pragma once
#include <string>

#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"

namespace Kestrum::Nimbo::Product {

// The parental gate: the host app asks something that only adults can answer. One gate is open at a time;
// one that the host never answers refuses all later ones until the game ends.
//
//   ParentVerification::Show(ParentVerification::Type::ParentVerify, {this, &Shop::Open}, {});
class ParentVerification {
 public:
  enum class Type : int32_t {
    ParentVerify = 1,
    ParentCenterVerify = 2,
    WifiVerify = 3,
    KidVerify = 4,
    WelcomeRe = 5,
    WifiVerifyNoSound = 6
  };
  RT_NESTED_ENUM(Type, ParentVerify, ParentCenterVerify, WifiVerify, KidVerify, WelcomeRe, WifiVerifyNoSound)

  // Shows the gate. While another gate is open, this one counts as refused.
  static void Show(Type type, rt::Action<> onComplete, rt::Action<> onCancel, int showAdState = 1);
  // Returns whether the host app has taken the order.
  static bool ShowNativeVerify(Type type, int state = 1);
  // The host's answer: "1" when the gate was passed.
  static void VerifyCallbackNative(const std::string& payload) { VerifyCallback(payload == "1"); }
  static void VerifyCallback(bool success);
  // Forgets an open gate; nobody is called.
  static void Clear();

  static inline bool IsVerifyShown = false;

 private:
  static inline rt::Action<> _onComplete;
  static inline rt::Action<> _onCancel;
};

}  // namespace Kestrum::Nimbo::Product
