#pragma once
#include "engine/scene/Scene.h"
#include "engine/tasks/Task.h"

namespace Quillfox {

// Starts and ends the visual scripting with the app. In between, the scene blackboard follows the active scene.
class QuillfoxStartup {
 public:
  // Installs the default blackboard loaders and solver, and makes the blackboard domain "app".
  static rt::Task<> Initialize();
  // Lets go of all that may belong to a game: the blackboard domain, both registries, and subscriptions without owner.
  static void CleanupOnDomainUnload();
  // Makes the blackboard domain again for the next game. Nothing happens when there is one, or after Cleanup.
  static rt::Task<> RestoreAfterDomainUnload();
  // Ends everything, so that the next Initialize starts from scratch. Ids and time groups stay.
  static void Cleanup();

 private:
  static void Bootload();
  static rt::Task<> DoStartup();
  static rt::Task<> EndStartup();
  static void ActiveSceneChanged(const rt::Ref<rt::Scene>& oldScene, const rt::Ref<rt::Scene>& newScene);
};

}  // namespace Quillfox
