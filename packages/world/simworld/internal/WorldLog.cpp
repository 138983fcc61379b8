#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

rt::Ref<Plainkit::Logger> GetWorldLogger() {
  return Plainkit::LoggerMan::GetOrCreateLogger("SimWorld", Plainkit::LogLevel::Info);
}

}  // namespace Kestrum::Nimbo::SimWorld
