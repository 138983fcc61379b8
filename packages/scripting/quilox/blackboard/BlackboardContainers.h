#pragma once
#include "engine/scene/content/DataAsset.h"
#include "scripting/quilox/blackboard/BlackboardDomain.h"
#include "scripting/quilox/core/errors/ErrorCollectorOwner.h"

// The components and the asset that hold a blackboard and tie it to their own life. In content:
//
//   Quillfox.SceneBlackboard
//     _val:
//       _name: shop
//       _variables:
//         -
//           name: coins
//           variable: !Quillfox.IntRef
//             _referenceType: !Quillfox.BasicIntRefType
//               val: 3
namespace Quillfox {

// A component whose blackboard is initialised when it is created, and disposed and dropped when it is destroyed.
class BlackboardComponent : public ErrorCollectorOwner, public virtual IBlackboardContainer {
  RT_OBJECT(BlackboardComponent)
  rt::Ref<Blackboard> GetBlackboard() const override { return _val; }
  // Sets the blackboard of an object built in code. Call it before the object is first activated.
  void SetBlackboard(rt::Ref<Blackboard> blackboard) { _val = std::move(blackboard); }

 protected:
  explicit BlackboardComponent(std::string_view namePrefix);
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override;

 private:
  rt::Ref<Blackboard> _val;
};

class SimplyBlackboard : public BlackboardComponent {
  RT_OBJECT(SimplyBlackboard)
  SimplyBlackboard() : BlackboardComponent("simply") {}
};

// The blackboard of a scene, which serves its objects until the scene is unloaded, also those that end after it. A
// second one in the same scene fails when it is created.
class SceneBlackboard : public BlackboardComponent {
  RT_OBJECT(SceneBlackboard)
  SceneBlackboard() : BlackboardComponent("scene") {}
  // Returns a destroyed one while the others in its scene may still need it.
  static rt::Ref<SceneBlackboard> Get(const rt::Ref<rt::Scene>& scene);
  // Enter the component as the one of its scene, and give its id and its place to the next one.
  static void Validate(const rt::Ref<SceneBlackboard>& component);
  static void Destroy(const rt::Ref<SceneBlackboard>& component);

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override;

 private:
  static void OnSceneUnloaded(const rt::Ref<rt::Scene>& scene);
};

class SceneBlackboardLoader : public rt::Object, public ISceneBlackboardLoader {
  RT_OBJECT(SceneBlackboardLoader)
  bool GetIsAsyncOperation() const override { return false; }
  rt::Task<rt::Ref<IBlackboardContainer>> LoadAsync(rt::Ref<rt::Scene>) override { throw rt::NotSupportedException(); }
  rt::Ref<IBlackboardContainer> Load(const rt::Ref<rt::Scene>& scene) override { return SceneBlackboard::Get(scene); }
  void Unload(const rt::Ref<rt::Scene>& scene) override {}
};

// An asset whose blackboard lives until the game ends, whatever scenes come and go. No other blackboard may have its
// id.
class SharedBlackboard : public rt::DataAsset, public virtual IBlackboardContainer {
  RT_OBJECT(SharedBlackboard)
  rt::Ref<Blackboard> GetBlackboard() const override { return _val; }
  rt::Ref<IErrorCollector> GetErrorCollector() const override { return _errorCollector; }
  void SetErrorCollector(rt::Ref<IErrorCollector> collector) { _errorCollector = std::move(collector); }
  InitializeContext GetCurrentContext() { return {this, _errorCollector}; }
  // Initialises the blackboard, also one that was initialised before. Loading the asset does it once.
  void Initialize(bool onlyEssentials);

 protected:
  void OnEnabled() override;
  void OnDestroyed() override;

 private:
  rt::Ref<Blackboard> _val;
  rt::Ref<IErrorCollector> _errorCollector;
  bool _initialized = false;
};

// Offers the blackboard of a SharedBlackboard as its own; it neither initialises nor disposes it.
class SharedBlackboardRef : public rt::Component, public virtual IBlackboardContainer {
  RT_OBJECT(SharedBlackboardRef)
  rt::Ref<Blackboard> GetBlackboard() const override;
  rt::Ref<IErrorCollector> GetErrorCollector() const override { return _errorCollector; }
  void SetErrorCollector(rt::Ref<IErrorCollector> collector) { _errorCollector = std::move(collector); }
  // Sets the shared blackboard of an object built in code. Call it before the object is first activated.
  void SetSharedBlackboard(rt::Ref<SharedBlackboard> asset) { _sharedBlackboard = std::move(asset); }

 protected:
  void OnCreated() override;
  void OnDestroyed() override;

 private:
  rt::Ref<SharedBlackboard> _sharedBlackboard;
  rt::Ref<IErrorCollector> _errorCollector;
};

}  // namespace Quillfox
