/*
 * Ids come from an atomic counter, so any thread may ask for one, and the shared instance is made
 * under a lock on first use.
 */
#include "saving/keelmoor/IdGenerator.h"

#include <fmt/format.h>

#include <mutex>

#include "engine/core/StateReset.h"
#include "engine/text/DateTime.h"

namespace Keelmoor::DefaultImpl {
namespace {
std::mutex lock;
rt::Ref<DefaultIdGenerator> shared;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { shared = nullptr; });
}  // namespace

rt::Ref<DefaultIdGenerator> DefaultIdGenerator::GetDefault() {
  std::lock_guard guard(lock);
  if (!shared) shared = rt::New<DefaultIdGenerator>();
  return shared;
}

std::string DefaultIdGenerator::GetId() {
  static std::atomic<uint32_t> baseValue = static_cast<uint32_t>(rt::DateTime::UtcNow().GetTicks());
  // The factor is odd, so different counter values give different products modulo 2^32: 1 gives
  // 0100002b, 2 gives 02000056.
  return fmt::format("{:08x}", ++baseValue * 0x0100002Bu);
}

}  // namespace Keelmoor::DefaultImpl
