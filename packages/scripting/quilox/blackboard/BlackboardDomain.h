#pragma once
#include "engine/scene/Scene.h"
#include "engine/tasks/Task.h"
#include "scripting/quilox/blackboard/Blackboard.h"

namespace Quillfox {

// Loads the container of a blackboard, by LoadAsync or by Load as it says itself. It may answer with none.
template <class Key>
class IBlackboardLoader : public rt::Interface {
 public:
  virtual bool GetIsAsyncOperation() const = 0;
  virtual rt::Task<rt::Ref<IBlackboardContainer>> LoadAsync(Key key) = 0;
  virtual rt::Ref<IBlackboardContainer> Load(const Key& key) = 0;
  virtual void Unload(const Key& key) = 0;
};

// Its key is the name of the domain.
class ILongTermBlackboardLoader : public IBlackboardLoader<std::string> {
  RT_INTERFACE(ILongTermBlackboardLoader)
};

class ISceneBlackboardLoader : public IBlackboardLoader<rt::Ref<rt::Scene>> {
  RT_INTERFACE(ISceneBlackboardLoader)
};

// Loads nothing.
class DefaultLongTermBlackboardLoader : public rt::Object, public ILongTermBlackboardLoader {
  RT_OBJECT(DefaultLongTermBlackboardLoader)
  bool GetIsAsyncOperation() const override { return false; }
  rt::Task<rt::Ref<IBlackboardContainer>> LoadAsync(std::string name) override;
  rt::Ref<IBlackboardContainer> Load(const std::string& name) override { return nullptr; }
  void Unload(const std::string& name) override {}
};

// The two well-known blackboards of the running app: the long-term one and that of the current scene. They come from
// the loaders of VariablesConfig; where a loader has none, a TempBlackboard stands in.
class BlackboardDomain : public rt::Object {
  RT_OBJECT(BlackboardDomain)
  explicit BlackboardDomain(std::string name);
  static rt::Ref<BlackboardDomain> GetCurrent();
  static void SetCurrent(rt::Ref<BlackboardDomain> domain);
  static void SetDomain(rt::Ref<BlackboardDomain> domain) { SetCurrent(std::move(domain)); }
  // Returns the domains that are in use, which is the current one at most.
  static std::vector<rt::Ref<BlackboardDomain>> GetDomains();

  // Loads the long-term blackboard, once: a call that has failed counts too.
  rt::Task<> Initialize();
  // Replaces the scene's container and unloads nothing. Of two calls that overlap, the later one holds.
  rt::Task<> SwitchSceneBlackboard(rt::Ref<rt::Scene> scene);

  const std::string& GetName() const { return _name; }
  rt::Ref<Blackboard> GetLongTerm() const { return _longTerm ? _longTerm->GetBlackboard() : nullptr; }
  rt::Ref<Blackboard> GetCurrentScene() const { return _currentScene ? _currentScene->GetBlackboard() : nullptr; }
  const rt::Ref<IBlackboardContainer>& GetLongTermContainer() const { return _longTerm; }
  void SetLongTermContainer(rt::Ref<IBlackboardContainer> container) { _longTerm = std::move(container); }
  const rt::Ref<IBlackboardContainer>& GetCurrentSceneContainer() const { return _currentScene; }
  void SetCurrentSceneContainer(rt::Ref<IBlackboardContainer> container) { _currentScene = std::move(container); }

 private:
  void Adopt(rt::Ref<IBlackboardContainer>& slot, rt::Ref<IBlackboardContainer> loaded);

  const std::string _name;
  rt::Ref<IBlackboardContainer> _longTerm, _currentScene;
  bool _initialized = false;
  uint64_t _switches = 0;
};

}  // namespace Quillfox
