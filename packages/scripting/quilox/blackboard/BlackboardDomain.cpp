#include "scripting/quilox/blackboard/BlackboardDomain.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "scripting/quilox/blackboard/VariablesConfig.h"

namespace Quillfox {

RT_CLASS(ILongTermBlackboardLoader);
RT_CLASS(ISceneBlackboardLoader);
RT_CLASS(DefaultLongTermBlackboardLoader, RT_BASES(ILongTermBlackboardLoader));
RT_CLASS(BlackboardDomain);

namespace {

rt::Ref<BlackboardDomain> current;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { current = nullptr; });

}  // namespace

rt::Task<rt::Ref<IBlackboardContainer>> DefaultLongTermBlackboardLoader::LoadAsync(std::string) { co_return nullptr; }

BlackboardDomain::BlackboardDomain(std::string name) : _name(std::move(name)) {
  if (_name.empty()) throw rt::ArgumentNullException("name");
}

rt::Ref<BlackboardDomain> BlackboardDomain::GetCurrent() { return current; }

void BlackboardDomain::SetCurrent(rt::Ref<BlackboardDomain> domain) { current = std::move(domain); }

std::vector<rt::Ref<BlackboardDomain>> BlackboardDomain::GetDomains() {
  if (!current) return {};
  return {current};
}

rt::Task<> BlackboardDomain::Initialize() {
  if (_initialized) co_return;
  struct End {
    bool& initialized;
    ~End() { initialized = true; }
  } end{_initialized};
  auto loader = VariablesConfig::GetLongTermBBLoader();
  if (!loader) throw rt::NullReferenceException("请先调用VariablesConfig.SetLongTermBBLoader");
  auto loaded = loader->GetIsAsyncOperation() ? co_await loader->LoadAsync(_name) : loader->Load(_name);
  // A call that overlapped with this one has finished first, and its blackboard may have been written to since.
  if (_initialized && _longTerm) co_return;
  Adopt(_longTerm, std::move(loaded));
}

rt::Task<> BlackboardDomain::SwitchSceneBlackboard(rt::Ref<rt::Scene> scene) {
  auto loader = VariablesConfig::GetSceneBBLoader();
  if (!loader) throw rt::NullReferenceException("请先调用VariablesConfig.SetSceneBBLoader");
  uint64_t thisSwitch = ++_switches;
  auto loaded = loader->GetIsAsyncOperation() ? co_await loader->LoadAsync(scene) : loader->Load(scene);
  if (thisSwitch == _switches) Adopt(_currentScene, std::move(loaded));
}

void BlackboardDomain::Adopt(rt::Ref<IBlackboardContainer>& slot, rt::Ref<IBlackboardContainer> loaded) {
  slot = loaded ? std::move(loaded) : rt::New<TempBlackboard>();
  slot->GetBlackboard()->SetDomain(this);
}

}  // namespace Quillfox
