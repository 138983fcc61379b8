#include "scripting/quilox/blackboard/BlackboardMaster.h"

#include "engine/core/StateReset.h"
#include "engine/device/Application.h"

namespace Quillfox {
namespace {

struct BlackboardInfo {
  rt::Ref<Blackboard> bb;
  bool allowDuplicatedId;
};
std::map<std::string, std::vector<BlackboardInfo>, std::less<>> registry;
const rt::StateReset reset(rt::Until::ProcessEnds, &BlackboardMaster::Cleanup);

std::span<const BlackboardInfo> EntriesOf(std::string_view id) {
  auto found = registry.find(id);
  if (found == registry.end()) return {};
  return found->second;
}

}  // namespace

void BlackboardMaster::Register(const rt::Ref<Blackboard>& blackboard, bool allowDuplicatedId) {
  if (!blackboard) throw rt::ArgumentNullException("blackboard");
  const std::string& id = blackboard->GetId();
  if (id.empty()) throw rt::ArgumentNullException("blakcboard.Id");
  if (registry.empty()) {
    rt::Application::onQuit.Remove(&Cleanup);
    rt::Application::onQuit.Add(&Cleanup);
  }
  std::vector<BlackboardInfo>& entries = registry[id];
  if (std::ranges::any_of(entries, [&](const BlackboardInfo& entry) { return entry.bb == blackboard; })) return;
  if (!entries.empty() && !(entries.front().allowDuplicatedId && allowDuplicatedId))
    throw rt::ArgumentException("duplicated id:" + id);
  entries.push_back({blackboard, allowDuplicatedId});
}

void BlackboardMaster::Unregister(const rt::Ref<Blackboard>& blackboard) {
  auto found = blackboard ? registry.find(blackboard->GetId()) : registry.end();
  if (found == registry.end()) return;
  std::erase_if(found->second, [&](const BlackboardInfo& entry) { return entry.bb == blackboard; });
  // Else everything that was ever spawned would leave its random id behind.
  if (found->second.empty()) registry.erase(found);
}

rt::Ref<Blackboard> BlackboardMaster::Get(std::string_view id) {
  auto entries = EntriesOf(id);
  return entries.empty() ? nullptr : entries.front().bb;
}

std::vector<rt::Ref<Blackboard>> BlackboardMaster::GetAll(std::string_view id) {
  std::vector<rt::Ref<Blackboard>> all;
  for (const BlackboardInfo& entry : EntriesOf(id)) all.push_back(entry.bb);
  return all;
}

void BlackboardMaster::PurgeEmptyList() {
  std::erase_if(registry, [](const auto& entry) { return entry.second.empty(); });
}

void BlackboardMaster::Cleanup() { std::exchange(registry, {}); }

}  // namespace Quillfox
