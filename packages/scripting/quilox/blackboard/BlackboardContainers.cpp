#include "scripting/quilox/blackboard/BlackboardContainers.h"

#include "engine/assets/AssetBundle.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneManager.h"
#include "scripting/quilox/blackboard/BlackboardMaster.h"
#include "scripting/quilox/core/Util.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"

namespace Quillfox {

RT_CLASS(BlackboardComponent, RT_BASES(ErrorCollectorOwner, IBlackboardContainer), RT_FIELD(_val));
RT_CLASS(SimplyBlackboard, RT_BASES(BlackboardComponent), RT_MARK(rt::ExecutionOrder, "-10"));
RT_CLASS(SceneBlackboard, RT_BASES(BlackboardComponent), RT_MARK(rt::ExecutionOrder, "-100"));
RT_CLASS(SceneBlackboardLoader, RT_BASES(ISceneBlackboardLoader));
RT_CLASS(SharedBlackboard, RT_BASES(rt::DataAsset, IBlackboardContainer), RT_FIELD(_val));
RT_CLASS(SharedBlackboardRef, RT_BASES(rt::Component, IBlackboardContainer), RT_MARK(rt::ExecutionOrder, "-10"),
         RT_FIELD(_sharedBlackboard));

namespace {

std::unordered_map<rt::Ref<rt::Scene>, rt::Ref<SceneBlackboard>> instances;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { std::exchange(instances, {}); });

// They are in use by nobody between two scenes.
struct SharedOne {
  rt::Ref<SharedBlackboard> asset;
  std::string file;  // empty outside of bundles
};
std::vector<SharedOne> sharedOnes;
const rt::StateReset sharedReset([] {
  for (const auto& [asset, file] : std::exchange(sharedOnes, {}))
    if (rt::Ref<Blackboard> board = asset.IsNull() ? nullptr : asset->GetBlackboard()) board->ResetInitialized();
});

// Puts back the objects that lay on the blackboard and have gone with their bundle, as templates do.
void Renew(const Blackboard& board, const Blackboard& asLoaded) {
  for (const auto& [id, name] : asLoaded.GetAllVariableInfos()) {
    const rt::Ref<VariableReferenceBase> variable = board.GetVariable(name);
    const bool liesThere = variable && variable->GetRefType() && variable->GetRefType()->GetConstant();
    const auto object = liesThere ? rt::Cast<rt::EngineObject>(variable->GetRawValue().GetObject()) : nullptr;
    if (!object.IsNull() && !object) variable->SetRawValue(asLoaded.GetVariable(name)->GetRawValue());
  }
}

}  // namespace

BlackboardComponent::BlackboardComponent(std::string_view namePrefix)
    : _val(rt::New<Blackboard>(Util::GenerateId(namePrefix))) {}

void BlackboardComponent::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (_val) _val->Initialize(ctx, onlyEssentials);
}

// Dropped as well, because a variable in one of its scopes may refer to this component.
void BlackboardComponent::OnRelease() {
  if (_val) _val->Dispose();
  _val = nullptr;
}

rt::Ref<SceneBlackboard> SceneBlackboard::Get(const rt::Ref<rt::Scene>& scene) {
  auto found = instances.find(scene);
  return found == instances.end() ? nullptr : found->second;
}

void SceneBlackboard::Validate(const rt::Ref<SceneBlackboard>& component) {
  rt::Ref<rt::Scene> scene = component->GetSceneObject()->GetScene();
  std::string name = scene.IsNull() ? "" : scene->GetName();
  if (!scene) throw rt::InvalidOperationException("场景“" + name + "”无效，不能用于单例操作。");
  if (rt::Ref<SceneBlackboard> present = Get(scene))
    throw rt::Exception(fmt::format("场景“{}”中有多个“{}”单例。", name, component->GetType().GetFullName()));
  OnSceneUnloaded(scene);
  instances[scene] = component;
  rt::SceneManager::SceneUnloaded.Remove(&OnSceneUnloaded);
  rt::SceneManager::SceneUnloaded.Add(&OnSceneUnloaded);
}

void SceneBlackboard::OnSceneUnloaded(const rt::Ref<rt::Scene>& scene) {
  const rt::Ref<SceneBlackboard> last = Get(scene);
  // One that lives has moved to another scene.
  if (last || last.IsNull()) return;
  instances.extract(scene);
  last->BlackboardComponent::OnRelease();
}

// The component is looked for under every scene: its object may have moved since it was created.
void SceneBlackboard::Destroy(const rt::Ref<SceneBlackboard>& component) {
  auto found = std::ranges::find(instances, component, [](const auto& entry) { return entry.second; });
  if (found != instances.end()) {
    BlackboardMaster::Unregister(component->GetBlackboard());
    if (!found->first) OnSceneUnloaded(rt::Ref(found->first));
    return;
  }
  component->BlackboardComponent::OnRelease();
  if (rt::Ref<rt::Scene> scene = component->GetSceneObject()->GetScene())
    throw rt::Exception(
        fmt::format("尝试销毁场景“{}”中“{}”单例的无效实例。", scene->GetName(), component->GetType().GetFullName()));
}

void SceneBlackboard::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  Validate(this);
  BlackboardComponent::OnInitialize(ctx, onlyEssentials);
}

void SceneBlackboard::OnRelease() { Destroy(this); }

void SharedBlackboard::Initialize(bool onlyEssentials) {
  if (!_val) return;
  if (!onlyEssentials) _val->ResetInitialized();
  _val->DisallowDuplicateId();
  _val->Initialize(GetCurrentContext(), onlyEssentials);
}

void SharedBlackboard::OnEnabled() {
  if (!_errorCollector) _errorCollector = CentralErrorProcessor::CreateCollector(this);
  if (std::exchange(_initialized, true)) return;
  // The app closes the bundle between two scenes, and the next one makes the asset anew.
  const std::string file = rt::AssetBundle::FindFile(*this);
  for (const SharedOne& earlier : sharedOnes) {
    if (!earlier.asset || file.empty() || earlier.file != file) continue;
    const rt::Ref<Blackboard> own = std::exchange(_val, earlier.asset->_val);
    Renew(*_val, *own);
    return;
  }
  sharedOnes.push_back({this, file});
  Initialize(false);
}

void SharedBlackboard::OnDestroyed() {
  // That of an earlier asset goes with that one.
  if (_val && _val->GetRootObject().Get() == this) _val->Dispose();
  _val = nullptr;
  if (_errorCollector) _errorCollector->Dispose();
}

rt::Ref<Blackboard> SharedBlackboardRef::GetBlackboard() const {
  return _sharedBlackboard ? _sharedBlackboard->GetBlackboard() : nullptr;
}

void SharedBlackboardRef::OnCreated() {
  if (_sharedBlackboard && !_errorCollector)
    _errorCollector = CentralErrorProcessor::CreateCollector(_sharedBlackboard->GetErrorCollector(), this);
}

void SharedBlackboardRef::OnDestroyed() {
  if (_errorCollector) _errorCollector->Dispose();
}

}  // namespace Quillfox
