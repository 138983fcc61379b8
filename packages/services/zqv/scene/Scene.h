#pragma once
#include "engine/core/Disposable.h"
#include "engine/core/Enum.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace rt {
enum class LoadSceneMode;
}

namespace ZQV {

class ISceneRes;

// Changes the engine's scenes, one session at a time, and remembers the way back.
//
//   co_await Scene::DirectSwitchAsync(appId, "hall");
//
//   auto session = Scene::GetOrCreateSessionToken(appId, "hall", token, Scene::Tag::Module);
//   session->SetLeaveLoadingMode(Scene::LeaveLoadingMode::Manual);      the loading animation stays until End()
//   session->AddBeforeProcess([this] { return PrepareAsync(); });
//   co_await session->Begin(token);  ...  co_await session->End();
class Scene {
 public:
  // In the order of running, PrepareUnloadPrevious comes first.
  enum class MiddlewareProcessPhase : int32_t {
    BeforeUnloadPrevious = 0,
    AfterUnloadPrevious = 1,
    BeforeLoadTarget = 2,
    AfterLoadTarget = 3,
    Complete = 4,
    PrepareUnloadPrevious = 5
  };
  RT_NESTED_ENUM(MiddlewareProcessPhase, BeforeUnloadPrevious, AfterUnloadPrevious, BeforeLoadTarget, AfterLoadTarget,
                 Complete, PrepareUnloadPrevious)
  enum class SwitchSessionState : int32_t { Ready = 0, Started = 1, SceneLoaded = 2, Ended = 3 };
  RT_NESTED_ENUM(SwitchSessionState, Ready, Started, SceneLoaded, Ended)
  enum class LeaveLoadingMode : int32_t { AfterSceneLoaded = 0, Manual = 1 };
  RT_NESTED_ENUM(LeaveLoadingMode, AfterSceneLoaded, Manual)
  // A scene's rank on the way back: the larger, the higher.
  enum class Tag : int32_t {
    Normal = 0,
    Module = 1,
    Title = 2,
    Grade9 = 11,
    Grade8 = 12,
    Grade7 = 13,
    Grade6 = 14,
    Grade5 = 15,
    Grade4 = 16,
    Grade3 = 17,
    Grade2 = 18,
    Grade1 = 19,
    Welcome = 20
  };
  RT_NESTED_ENUM(Tag, Normal, Module, Title, Grade9, Grade8, Grade7, Grade6, Grade5, Grade4, Grade3, Grade2, Grade1,
                 Welcome)

  class ISwitchSession;

  // A step that runs in one phase of a switch.
  class ISwitchSceneMiddleware : public rt::Interface {
   public:
    RT_INTERFACE(ISwitchSceneMiddleware)
    virtual MiddlewareProcessPhase GetProcessPhase() const = 0;
    // Which of the two is called. Those that are not asynchronous run first.
    virtual bool IsAsyncProcess() const = 0;
    virtual void Process(const rt::Ref<ISwitchSession>& session) = 0;
    virtual rt::Task<> ProcessAsync(rt::Ref<ISwitchSession> session, rt::CancelToken token) = 0;
  };

  // What the child sees between two scenes.
  class ISwitchSceneAnimation : public rt::Interface {
   public:
    RT_INTERFACE(ISwitchSceneAnimation)
    virtual rt::Task<> CurrentToLoadingPhase() = 0;
    virtual rt::Task<> LoadingPhaseComplete() = 0;
    virtual rt::Task<> LoadingToTargetPhase() = 0;
    virtual rt::Task<> TargetPhaseComplete() = 0;
  };

  // A scene that is loaded and waits for its activation.
  class ISceneActivator : public rt::Interface {
   public:
    RT_INTERFACE(ISceneActivator)
    virtual rt::Ref<ISceneRes> GetSceneRes() const = 0;
    // Which of the two is called.
    virtual bool IsAsyncOperation() const = 0;
    virtual void Activate() = 0;
    virtual rt::Task<> ActivateAsync() = 0;
  };
  class ISceneLoader : public rt::Interface {
   public:
    RT_INTERFACE(ISceneLoader)
    virtual rt::Task<rt::Ref<ISceneActivator>> Load(std::string appId, std::string sceneName,
                                                    rt::LoadSceneMode loadSceneMode) = 0;
  };

  // One scene switch.
  class ISwitchSession : public virtual rt::IDisposable {
   public:
    RT_INTERFACE(ISwitchSession)
    virtual const std::string& GetAppId() const = 0;
    virtual const std::string& GetTargetScene() const = 0;
    virtual ::ZQV::Scene::Tag GetTag() const = 0;
    // Seconds. For animations and middlewares: the session itself does not wait.
    virtual float GetMinLoadingSceneStayTime() const = 0;
    virtual void SetMinLoadingSceneStayTime(float value) = 0;
    virtual ::ZQV::Scene::LeaveLoadingMode GetLeaveLoadingMode() const = 0;
    virtual void SetLeaveLoadingMode(::ZQV::Scene::LeaveLoadingMode value) = 0;
    virtual rt::LoadSceneMode GetLoadSceneMode() const = 0;
    virtual SwitchSessionState GetState() const = 0;

    // Each is there once.
    virtual void AddMiddleware(const rt::Ref<ISwitchSceneMiddleware>& middleware) = 0;
    virtual void AddMiddlewares(const std::vector<rt::Ref<ISwitchSceneMiddleware>>& middlewares) = 0;
    // Removes the middlewares of the class and of the classes derived from it, whatever `exactMatch` says.
    virtual void RemoveMiddleware(const rt::Type& t, bool exactMatch = false) = 0;
    template <class T>
    void RemoveMiddleware(bool exactMatch = false) {
      RemoveMiddleware(T::StaticType(), exactMatch);
    }
    virtual void SetAnimation(rt::Ref<ISwitchSceneAnimation> animation) = 0;
    virtual void SetSceneLoader(rt::Ref<ISceneLoader> sceneLoader) = 0;

    // The new scene takes the place of all others.
    virtual rt::Task<> Begin(rt::CancelToken token = {}) = 0;
    // The new scene comes beside the others.
    virtual rt::Task<rt::Ref<ISceneRes>> BeginAdditive() = 0;
    // Before the scene is loaded it returns at once, and the session ends by itself.
    virtual rt::Task<> End() = 0;

    // These add a function that runs before or after the target is loaded. It may take the session; a task that it
    // returns is awaited.
    template <class F>
    void AddBeforeProcess(F process) {
      AddMiddleware(ToMiddleware(std::move(process), MiddlewareProcessPhase::BeforeLoadTarget));
    }
    template <class F>
    void AddAfterProcess(F process) {
      AddMiddleware(ToMiddleware(std::move(process), MiddlewareProcessPhase::AfterLoadTarget));
    }
    void AddCompleteCallback(rt::Action<> onComplete) {
      AddMiddleware(rt::New<ActionMiddleware>(std::move(onComplete), MiddlewareProcessPhase::Complete));
    }
  };

  class ISwitchSessionFactory : public rt::Interface {
   public:
    RT_INTERFACE(ISwitchSessionFactory)
    virtual rt::Ref<ISwitchSession> Create(const std::string& appId, const std::string& sceneName, Tag tag) = 0;
    // Another target for a session that has not loaded its own yet.
    virtual void Redirect(const std::string& appId, const std::string& sceneName,
                          const rt::Ref<ISwitchSession>& session, Tag tag) = 0;
  };

  // A scene on the way back.
  class IGoBackInfo : public rt::Interface {
   public:
    RT_INTERFACE(IGoBackInfo)
    // "" where it isn't known.
    virtual const std::string& GetAppId() const = 0;
    virtual const std::string& GetSceneName() const = 0;
    virtual ::ZQV::Scene::Tag GetTag() const = 0;
  };
  class ISceneGoBackManager : public rt::Interface {
   public:
    RT_INTERFACE(ISceneGoBackManager)
    virtual rt::Ref<IGoBackInfo> GetCurrent() const = 0;
    // These give a session that is still to begin, or none where there is no way back.
    virtual rt::Ref<ISwitchSession> GoBack(rt::Ref<ISwitchSceneAnimation> anim) = 0;
    virtual rt::Ref<ISwitchSession> GoBack(Tag tag, rt::Ref<ISwitchSceneAnimation> anim) = 0;
    virtual rt::Ref<ISwitchSession> GoRoot(rt::Ref<ISwitchSceneAnimation> anim) = 0;
    virtual rt::Ref<IGoBackInfo> Peek(Tag tag) = 0;
    virtual void Clear() = 0;
    virtual void SetCurrentScene(const std::string& sceneName, Tag tag) = 0;
    virtual void SetCurrentScene(const std::string& appId, const std::string& sceneName, Tag tag) = 0;
    virtual void TagCurrentScene(Tag tag) = 0;
  };

  class ActionMiddleware : public rt::Object, public ISwitchSceneMiddleware {
    RT_OBJECT(ActionMiddleware)
    using Action1 = rt::Action<const rt::Ref<ISwitchSession>&>;
    ActionMiddleware(rt::Action<> action, MiddlewareProcessPhase phase)
        : _action(std::move(action)), _processPhase(phase) {}
    ActionMiddleware(Action1 action, MiddlewareProcessPhase phase)
        : _action1(std::move(action)), _processPhase(phase) {}
    MiddlewareProcessPhase GetProcessPhase() const override { return _processPhase; }
    bool IsAsyncProcess() const override { return false; }
    void Process(const rt::Ref<ISwitchSession>& session) override;
    rt::Task<> ProcessAsync(rt::Ref<ISwitchSession> session, rt::CancelToken token) override;

   private:
    const rt::Action<> _action;
    const Action1 _action1;
    const MiddlewareProcessPhase _processPhase;
  };

  class AsyncActionMiddleware : public rt::Object, public ISwitchSceneMiddleware {
    RT_OBJECT(AsyncActionMiddleware)
    using Func = rt::Delegate<rt::Task<>()>;
    using Func1 = rt::Delegate<rt::Task<>(rt::Ref<ISwitchSession>)>;
    AsyncActionMiddleware(Func func, MiddlewareProcessPhase phase) : _func(std::move(func)), _processPhase(phase) {}
    AsyncActionMiddleware(Func1 func, MiddlewareProcessPhase phase) : func(std::move(func)), _processPhase(phase) {}
    MiddlewareProcessPhase GetProcessPhase() const override { return _processPhase; }
    bool IsAsyncProcess() const override { return true; }
    void Process(const rt::Ref<ISwitchSession>& session) override;
    rt::Task<> ProcessAsync(rt::Ref<ISwitchSession> session, rt::CancelToken token) override;

   private:
    const Func _func;
    const Func1 func;
    const MiddlewareProcessPhase _processPhase;
  };

  class SwitchSceneAlreadyStartedException : public rt::Exception {
   public:
    SwitchSceneAlreadyStartedException() : Exception("A scene switch is already under way.") {}
    std::string_view GetTypeName() const override { return "SwitchSceneAlreadyStartedException"; }
  };

  using Animation = rt::Ref<ISwitchSceneAnimation>;

  static rt::Ref<ISceneGoBackManager> GetGoBackManager();
  // Seconds, for sessions made from now on.
  static float GetDefaultMinLoadingSceneStayTime();
  static void SetDefaultMinLoadingSceneStayTime(float value);
  // Returns the animation of switches that name none.
  static Animation GetDefaultSwitchSceneAnimation();
  static void SetDefaultSwitchSceneAnimation(Animation animation);
  static Animation GetDefaultSwichSceneAnimation() { return GetDefaultSwitchSceneAnimation(); }
  static void SetDefaultSwichSceneAnimation(Animation animation) {
    SetDefaultSwitchSceneAnimation(std::move(animation));
  }

  // The one made last. It is forgotten when it has ended.
  static rt::Ref<ISwitchSession> GetCurrentSession();
  static bool HasSession();
  static bool IsSwitching();

  static void SetInstance(rt::Ref<ISwitchSessionFactory> sessionFactory);
  static void SetInstance(rt::Ref<ISceneLoader> sceneLoader);
  static void SetInstance(rt::Ref<ISceneGoBackManager> gobackManager);
  static void TrySetSwitchSessionFactory(rt::Ref<ISwitchSessionFactory> sessionFactory);
  static void TrySetSceneLoader(rt::Ref<ISceneLoader> sceneLoader);
  static void TrySetSceneGoBackManager(rt::Ref<ISceneGoBackManager> gobackManager);

  // Adds a middleware to every session that is made from now on.
  static void AddDefaultMiddleware(const rt::Ref<ISwitchSceneMiddleware>& middleware);
  static void AddDefaultMiddlewares(const std::vector<rt::Ref<ISwitchSceneMiddleware>>& middlewares);
  // Removes the default middlewares of the class and of the classes derived from it, whatever `exactMatch` says.
  static void RemoveDefaultMiddleware(const rt::Type& t, bool exactMatch = false);
  template <class T>
  static void RemoveDefaultMiddleware(bool exactMatch = false) {
    RemoveDefaultMiddleware(T::StaticType(), exactMatch);
  }

  // A session that is still to begin; none where the service cannot start. While another one runs it throws
  // SwitchSceneAlreadyStartedException. The token counts for this call alone.
  static rt::Ref<ISwitchSession> GetOrCreateSessionToken(const std::string& appId, const std::string& sceneName,
                                                         rt::CancelToken token = {}, Tag tag = Tag::Normal,
                                                         Animation animation = nullptr);
  static rt::Ref<ISwitchSession> GetOrCreateSession(const std::string& appId, const std::string& sceneName) {
    return GetOrCreateSessionToken(appId, sceneName);
  }

  static rt::Task<> DirectSwitchAsync(std::string appId, std::string sceneName);
  static rt::Task<> DirectSwitchAsync(std::string appId, std::string sceneName, Tag tag, Animation animation = nullptr);
  // The token stops the switch only before it begins.
  static rt::Task<> DirectSwitchAsync(std::string appId, std::string sceneName, rt::CancelToken token);
  static rt::Task<> DirectSwitchThrows(std::string appId, std::string sceneName, Tag tag,
                                       Animation animation = nullptr);
  // Nobody waits for these. Errors of the first are reported as nobody's, those of the others are logged.
  static void DirectSwitchThrows(const std::string& appId, const std::string& sceneName);
  static void DirectSwitch(const std::string& appId, const std::string& sceneName);
  static void DirectSwitch(const std::string& appId, const std::string& sceneName, Tag tag,
                           Animation animation = nullptr);
  // Comes beside the present scenes. None where the service cannot start.
  static rt::Task<rt::Ref<ISceneRes>> AddSceneAsync(std::string appId, std::string sceneName, Animation animation);
  static void SessionRedirect(const std::string& appId, const std::string& sceneName,
                              const rt::Ref<ISwitchSession>& session, Tag tag = Tag::Normal);

  static void TagCurrentScene(Tag tag);
  static void SetCurrentSceneTag(const std::string& appId, const std::string& sceneName, Tag tag);
  // These go back to the nearest earlier scene of at least that rank (Module by default), or to the first scene. Nobody
  // waits for the switch; errors are reported as nobody's.
  static void GoBack(Animation switchAnim = nullptr);
  static void GoBack(Tag sceneTag, rt::CancelToken token = {}, Animation switchAnim = nullptr);
  static void GoRoot(Animation switchAnim = nullptr);
  // The same, still to begin. None where there is no way back.
  static rt::Ref<ISwitchSession> GoBackSession(Animation switchAnim = nullptr);
  static rt::Ref<ISwitchSession> GoBackSession(Tag sceneTag, Animation switchAnim = nullptr);
  static rt::Ref<ISwitchSession> GoRootSession(Animation switchAnim = nullptr);

  // Scenes belong to an app. Without its id nothing happens, and AddSceneAsync fails.
  static rt::Ref<ISwitchSession> GetOrCreateSession(const std::string&) { return nullptr; }
  static rt::Task<> DirectSwitchAsync(std::string) { return rt::Task<>::Completed(); }
  static rt::Task<> DirectSwitchAsync(std::string, rt::CancelToken) { return rt::Task<>::Completed(); }
  static rt::Task<> DirectSwitchAsync(std::string, Tag, Animation = nullptr) { return rt::Task<>::Completed(); }
  static void DirectSwitchThrows(const std::string&) {}
  static void DirectSwitch(const std::string&, Tag, Animation = nullptr) {}
  static void SetCurrentSceneTag(const std::string&, Tag) {}
  static rt::Task<rt::Ref<ISceneRes>> AddSceneAsync(std::string sceneName, Animation animation);

  // Forgets the current session, so that another can be made after one that failed.
  static void ForceClear();
  static bool CheckInit();
  static void ClearEverything();

 private:
  template <class F>
  static rt::Ref<ISwitchSceneMiddleware> ToMiddleware(F process, MiddlewareProcessPhase phase) {
    using Session = rt::Ref<ISwitchSession>;
    if constexpr (std::is_invocable_r_v<rt::Task<>, F&> || std::is_invocable_r_v<rt::Task<>, F&, Session>)
      return rt::New<AsyncActionMiddleware>(std::move(process), phase);
    else
      return rt::New<ActionMiddleware>(std::move(process), phase);
  }
  static void OnSwitchingEnd(const rt::Ref<ISwitchSession>& session);
};

}  // namespace ZQV
