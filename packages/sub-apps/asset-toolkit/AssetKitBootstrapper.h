#pragma once

namespace Kestrum::Nimbo::AssetToolkit {

// Puts the asset kit under Res when that is first used.
class AssetKitBootstrapper {
 public:
  static void Execute();
};

}  // namespace Kestrum::Nimbo::AssetToolkit
