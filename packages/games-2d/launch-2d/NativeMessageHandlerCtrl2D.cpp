/*
 * Joins the host's messages to the named events of the 2D layer: Startup registers the handler and
 * hooks the fallback, and ClearEverything undoes both in reverse order.
 */
#include "games-2d/launch-2d/NativeMessageHandlerCtrl2D.h"

#include "foundation/union/DizerUzevudu.h"
#include "services-2d/host-bridge/NativeMessageCallback.h"

namespace Kestrum::E2d::Launcher {

using Modules::Native::NativeMessageCallback;
using Zaziv::DizerUzevudu;

void NativeMessageHandlerCtrl2D::Startup() {
  DizerUzevudu::TryAddNativeHandler<NativeMessageCallback>();
  // Hooks only a receiver that exists at this moment.
  if (const auto receiver = DizerUzevudu::MessageReceiver) receiver->Fallback = &OnFallback;
}

void NativeMessageHandlerCtrl2D::OnFallback(const Zaziv::NativeMessage& message) {
  NativeMessageCallback::OnFallback(message);
}

void NativeMessageHandlerCtrl2D::ClearEverything() {
  if (const auto receiver = DizerUzevudu::MessageReceiver) receiver->Fallback = nullptr;
  DizerUzevudu::TryRemoveNativeHandler<NativeMessageCallback>();
}

}  // namespace Kestrum::E2d::Launcher
