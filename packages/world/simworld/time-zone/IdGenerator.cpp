/*
 * Starts the counter from the low 32 bits of the clock's tick count.
 */
#include "world/simworld/time-zone/IdGenerator.h"

#include "engine/text/DateTime.h"

namespace Kestrum::Nimbo::SimWorld {

IdGenerator::IdGenerator() : _counter(static_cast<uint32_t>(rt::DateTime::UtcNow().GetTicks())) {}

}  // namespace Kestrum::Nimbo::SimWorld
