/*
 * Lists secure callbacks by module hash through weak references, and disposes those of a module
 * when it is marked dead. The marks are kept apart from the lists, so IsAlive still answers after
 * a list is gone.
 */
#include "foundation/core3d/SecureActionUtils.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"

namespace Kestrum::Zaziv::Core3D {

namespace {

using Actions = std::vector<rt::WeakRef<ISecureAction>>;
rt::OrderedMap<int32_t, bool> m_DeadHashs;
rt::OrderedMap<int32_t, Actions> m_HashToActions;

void DisposeAll(const Actions& actions) {
  for (const rt::WeakRef<ISecureAction>& action : actions) {
    if (auto alive = action.Lock()) alive->Dispose();
  }
}

}  // namespace

void SecureActionUtils::Add(int32_t assemblyHash, const rt::Ref<ISecureAction>& action) {
  Actions& actions = m_HashToActions[assemblyHash];
  // Clears out expired entries only when the vector is full, then makes room in proportion to the
  // survivors: 3 left of 8 reserve 14. This keeps both the list and the cost of cleaning small.
  if (actions.size() == actions.capacity()) {
    std::erase_if(actions, [](const rt::WeakRef<ISecureAction>& other) { return !other.IsAlive(); });
    actions.reserve(actions.size() * 2 + 8);
  }
  actions.push_back(action);
}

void SecureActionUtils::SetDead(int32_t assemblyHash, bool dead) {
  m_DeadHashs[assemblyHash] = dead;
  if (!dead) return;
  auto found = m_HashToActions.find(assemblyHash);
  if (found == m_HashToActions.end()) return;
  // Taken out of the map first, so that an Add during disposal cannot change the vector being
  // walked.
  Actions actions = std::move(found->second);
  m_HashToActions.erase(found);
  DisposeAll(actions);
}

bool SecureActionUtils::IsAlive(int32_t assemblyHash) {
  if (assemblyHash == 0) throw rt::ArgumentNullException("assemblyHash");
  auto found = m_DeadHashs.find(assemblyHash);
  return found == m_DeadHashs.end() || !found->second;
}

void SecureActionUtils::ClearEverything() {
  m_DeadHashs.clear();
  for (const auto& [hash, actions] : std::exchange(m_HashToActions, {})) DisposeAll(actions);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &SecureActionUtils::ClearEverything);

RT_CLASS(ISecureAction, RT_BASES(rt::IDisposable));

}  // namespace Kestrum::Zaziv::Core3D
