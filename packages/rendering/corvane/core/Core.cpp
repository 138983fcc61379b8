#include "rendering/corvane/core/Core.h"

#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/device/Device.h"
#include "engine/graphics/Material.h"
#include "engine/graphics/ShaderSupport.h"
#include "rendering/corvane/core/EventCaster.h"

namespace Corvane {
namespace {

std::atomic<int> processorCount = 0;

// The ids of names stay: their users keep them in constants.
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  processorCount = 0;
  Core::GetCaster() = {};
});
const rt::ModuleRelease release([](const rt::Module& module) { Core::GetCaster().UnregisterAll(module); });

}  // namespace

int ApplicationInfo::GetProcessorCount() {
  if (processorCount == 0) processorCount = std::max(rt::Device::Get().processorCount, 1);
  return processorCount;
}

EventCaster& Core::GetCaster() {
  static EventCaster* m_Caster = new EventCaster;
  return *m_Caster;
}

int Core::GetID(std::optional<std::string_view> name) {
  static std::map<std::string, int, std::less<>> m_NameIDMap;
  if (!name) return -1;
  auto found = m_NameIDMap.find(*name);
  if (found == m_NameIDMap.end()) found = m_NameIDMap.emplace(*name, static_cast<int>(m_NameIDMap.size())).first;
  return found->second;
}

int Core::Events::RENDER_PIPELINE_CHANGE() {
  static const int id = GetID("ON_RENDER_PIPELINE_CHANGE");
  return id;
}

rt::Ref<rt::Material> Core::Ensure(rt::Ref<rt::Material>& slot, const rt::Ref<rt::Shader>& shader,
                                   rt::HideFlags flags) {
  if (slot && (slot->GetShader() || shader) && slot->GetShader() != shader) Core::Destroy(slot);
  if (!slot && shader && rt::IsSupported(*shader)) slot = rt::New<rt::Material>(shader);
  if (slot) slot->SetHideFlags(flags);
  return slot;
}

int Core::ComputeInnerloopBatchCount(int count) { return std::max(1, count / (rt::GetJobWorkerCount() + 1)); }

}  // namespace Corvane
