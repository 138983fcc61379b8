/*
 * Keeps the process's one advert network in a reference that Set replaces, Get hands out and a
 * registered reset clears.
 */
#include "engine/ads/AdNetwork.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"

namespace rt {
namespace {

Ref<AdNetwork> current;
const StateReset reset(Until::ProcessEnds, [] { current = nullptr; });

}  // namespace

Ref<AdNetwork> AdNetwork::Get() { return current; }
void AdNetwork::Set(Ref<AdNetwork> network) { current = std::move(network); }

RT_CLASS(AdNetwork);

}  // namespace rt
