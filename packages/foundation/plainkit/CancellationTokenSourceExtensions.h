#pragma once
#include "engine/tasks/CancelToken.h"

namespace Plainkit {

// Cancels the source unless that has happened already, and disposes it. None is ignored.
inline void Terminate(const rt::Ref<rt::CancelSource>& tokenSrc) {
  if (tokenSrc.IsNull()) return;
  if (!tokenSrc->IsCancelled()) tokenSrc->Cancel();
  tokenSrc->Dispose();
}

}  // namespace Plainkit
