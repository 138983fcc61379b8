#include "games-2d/framework/SceneManager.h"

#include "engine/core/StateReset.h"
#include "engine/graphics/TextureTools.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneManager.h"

namespace Kestrum::Framework::App {

RT_CLASS(SceneManager, RT_METHOD(OnEnterTransitionFinish), RT_METHOD(OnExitTransitionStart),
         RT_METHOD(EnableLoadingSettings));

// An announcement as scripts hold it. Their listeners go with the game.
struct Announcement {
  RT_RECORD(Announcement)
  rt::ThreadSafeEvent<>* event = nullptr;
  void Add(rt::Action<> listener) {
    event->Add(listener);
    rt::detail::CallAtLuaEnd(listener, event, [event = event, listener] { event->Remove(listener); });
  }
  void Remove(const rt::Action<>& listener) {
    event->Remove(listener);
    rt::detail::DropCallAtLuaEnd(listener, event);
  }
};

RT_CLASS(Announcement, RT_METHOD(Add), RT_METHOD(Remove));

}  // namespace Kestrum::Framework::App

RT_LUA(Kestrum::Framework::App::SceneManager,
       RT_FUNCTION(GetonEnterTransitionFinish,
                   [] { return Kestrum::Framework::App::Announcement{&Self::onEnterTransitionFinish}; }),
       RT_FUNCTION(GetonExitTransitionStart,
                   [] { return Kestrum::Framework::App::Announcement{&Self::onExitTransitionStart}; }));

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
