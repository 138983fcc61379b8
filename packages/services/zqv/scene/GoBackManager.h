#pragma once
#include "services/zqv/scene/Scene.h"

namespace ZQV::Impl::Scene::Nimbo {

class SceneGoBackInfo : public rt::Object, public ::ZQV::Scene::IGoBackInfo {
  RT_OBJECT(SceneGoBackInfo)
  using SceneTag = ::ZQV::Scene::Tag;
  SceneGoBackInfo(std::string appId, std::string sceneName, SceneTag tag)
      : _appId(std::move(appId)), _sceneName(std::move(sceneName)), _tag(tag) {}
  const std::string& GetAppId() const override { return _appId; }
  const std::string& GetSceneName() const override { return _sceneName; }
  SceneTag GetTag() const override { return _tag; }
  void SetTag(SceneTag value) { _tag = value; }
  std::string ToString() const override;

 private:
  const std::string _appId;
  const std::string _sceneName;
  SceneTag _tag;
};

// The way back through the scenes that a child has seen. It stays short: a scene drops the lower ones that it comes
// after, up to the nearest that is higher.
class GoBackManager : public rt::Object, public ::ZQV::Scene::ISceneGoBackManager {
  RT_OBJECT(GoBackManager)
 protected:
  using Facade = ::ZQV::Scene;
  using Info = rt::Ref<SceneGoBackInfo>;
  using Session = rt::Ref<Facade::ISwitchSession>;

 public:
  rt::Ref<Facade::IGoBackInfo> GetCurrent() const final { return HasFailed() ? _before.current : _current; }
  // Goes back to the nearest module.
  Session GoBack(Facade::Animation anim) final { return GoBack(Facade::Tag::Module, std::move(anim)); }
  Session GoBack(Facade::Tag tag, Facade::Animation anim) override;
  Session GoRoot(Facade::Animation anim) override;
  rt::Ref<Facade::IGoBackInfo> Peek(Facade::Tag tag) override;
  void Clear() final;
  void SetCurrentScene(const std::string& sceneName, Facade::Tag tag) override;
  void SetCurrentScene(const std::string& appId, const std::string& sceneName, Facade::Tag tag) override;
  void TagCurrentScene(Facade::Tag tag) override;

 protected:
  // Derived classes may use this hook; nothing here calls it.
  virtual bool WillStopTrace(const Info&, const Info&, int& /*index*/) { return false; }
  // Pops the stack down to the first entry that matches, and returns a session to it. Returns null, and leaves the
  // stack as it is, when none matches.
  Session GoBackInternal(const rt::Delegate<bool(const Info&)>& match, Facade::Animation anim);
  Info PeekStack() const { return _stack.empty() ? nullptr : _stack.back(); }
  // These throw IndexOutOfRangeException when there is none. The second gives the last one it takes.
  Info Pop();
  Info Pop(int count);
  void Push(Info sgbi) { _stack.push_back(std::move(sgbi)); }
  void CompactStack();
  // Where compacting stops, -1 for nowhere.
  int TraceSource(const Info& current) const;
  void PrintDebugInfo(const std::string& /*actionName*/) {}

 private:
  Session MakeSession(const Info& target, Facade::Animation anim);
  bool HasFailed() const;
  void ReturnIfFailed();

  std::vector<Info> _stack;  // the latest last
  Info _current;
  // How it was before this session went back. Kept until a scene is there: after a failure the child may try again.
  struct Before {
    Session session;
    Info target;
    std::vector<Info> stack;
    Info current;
  } _before;
  Info _failed;  // the target that could not be reached last
};

}  // namespace ZQV::Impl::Scene::Nimbo
