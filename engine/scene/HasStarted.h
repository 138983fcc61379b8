#pragma once

namespace rt {

class Behaviour;

// Whether the behaviour's OnStarted has been called, or is being called now. Its first OnEnabled comes before that.
bool HasStarted(const Behaviour& behaviour);

}  // namespace rt
