#pragma once
#include "app-3d/hotfix-core/mvc/BlockMediator.h"
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "app-3d/hotfix-core/mvc/SceneMediator.h"
#include "app-3d/hotfix-core/mvc/ViewMediator.h"
#include "app-3d/hotfix-core/mvc/WindowView.h"

namespace Hotfix::Core {

// Connects views with their mediators, in the running game's facade.
class MvcUtil {
 public:
  static void InitViewMediator(const rt::Ref<WindowView>& view, const rt::Ref<ViewMediator>& mediator);
  static void PrepareDestoryViewObject(const rt::Ref<WindowView>& view);
  static void RemoveViewMediator(const rt::Ref<WindowView>& view);

  // The scene's proxies, its commands and the mediator itself; or one of these alone.
  static void InitSceneMediator(const rt::Ref<SceneView>& sceneView, const rt::Ref<SceneMediator>& mediator);
  static void RegisterSceneProxy(const rt::Ref<SceneView>& sceneView, const rt::Ref<SceneMediator>& mediator);
  static void RegisterSceneCommand(const rt::Ref<SceneView>& sceneView, const rt::Ref<SceneMediator>& mediator);
  static void RegisterSceneMediator(const rt::Ref<SceneView>& sceneView, const rt::Ref<SceneMediator>& mediator);

  static void RegisterBlockMediator(const rt::Ref<BlockMediator>& block);
  static void RegisterComBlock(const rt::Ref<BlockMediator>& block);
  static void RemoveBlockMediator(const std::string& name);
};

}  // namespace Hotfix::Core
