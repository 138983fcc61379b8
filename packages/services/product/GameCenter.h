#pragma once

namespace Kestrum::Nimbo::Product {

// The host app's pages for parents, and the child's account.
class GameCenter {
 public:
  static bool GetCommonNeedShowParentCenter();
  static void ShowParentCenter();
  static void ShowPrivacyAgreement();
  static bool IsLogin();
};

}  // namespace Kestrum::Nimbo::Product
