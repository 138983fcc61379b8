#pragma once
#include "app-3d/launcher/Sweeper.h"

namespace App::Main {

// Returns the whole 3D app to its state before the start-up, so that the next game starts as in a fresh process.
class AppCleaner {
 public:
  // Once for each start-up.
  static rt::Task<> StartAsync();

 private:
  using Sweeper = ::Tovu::E3D::Sweepers::Sweeper;
  static void BuildFront(const rt::Ref<Sweeper>& sweeper);
  static void BuildMiddle(const rt::Ref<Sweeper>& sweeper);
  static void BuildBack(const rt::Ref<Sweeper>& sweeper);
  static void Postprocess(const rt::Ref<Sweeper>& sweeper);
  static rt::Task<> ClearDaemonAssembly();
  static void ClearProduct();
  static void ClearTweens();
  static void ClearMessengerHub();
};

}  // namespace App::Main
