#include "games-2d/framework/SceneManager.h"

#include "engine/core/StateReset.h"
#include "engine/graphics/TextureTools.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneManager.h"

namespace Kestrum::Framework::App {

RT_CLASS(SceneManager, RT_METHOD(OnEnterTransitionFinish), RT_METHOD(OnExitTransitionStart),
         RT_METHOD(EnableLoadingSettings));

}  // namespace Kestrum::Framework::App

RT_LUA(Kestrum::Framework::App::SceneManager, RT_LUA_STATIC_EVENT(onEnterTransitionFinish),
       RT_LUA_STATIC_EVENT(onExitTransitionStart));

namespace Kestrum::Framework::App {

static const rt::StateReset reset([] {
  SceneManager::onEnterTransitionFinish.Clear();
  SceneManager::onExitTransitionStart.Clear();
});

void SceneManager::EnableLoadingSettings(bool isEnable) {
  rt::SceneManager::SetLoadingPriority(isEnable ? rt::LoadingPriority::High : rt::LoadingPriority::Normal);
  rt::TextureSettings::Get().uploadTimeSlice = isEnable ? 10 : 1;
  rt::TextureSettings::Get().uploadBufferSize = isEnable ? 32 : 4;
}

}  // namespace Kestrum::Framework::App
