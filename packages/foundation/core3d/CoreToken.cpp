#include "foundation/core3d/CoreToken.h"

#include "engine/core/StateReset.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"

namespace Kestrum::Zaziv::Core3D {

static rt::Ref<rt::CancelSource> m_TokenSource;

void CoreToken::Initialize() {
  ClearEverything();
  m_TokenSource = rt::New<rt::CancelSource>();
}

void CoreToken::ClearEverything() {
  // A callback that fails must not keep the next app from getting a source of its own.
  rt::Guarded([&] { SafeDispose(std::exchange(m_TokenSource, nullptr)); });
}

rt::Ref<rt::CancelSource> CoreToken::Create(std::vector<rt::CancelToken> tokens) {
  if (!m_TokenSource) throw rt::InvalidOperationException("CoreToken::Initialize has not run yet");
  tokens.insert(tokens.begin(), m_TokenSource->GetToken());
  return rt::CancelSource::Linked(std::move(tokens));
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &CoreToken::ClearEverything);

}  // namespace Kestrum::Zaziv::Core3D
