#pragma once
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/signal-system/SignalBus.h"

namespace Quillfox {

// Emits the change of something that must not suffer from its listeners: what one of them throws is logged. Only
// changes that answer each other without end still reach the caller, as a StackOverflowException.
template <class TData>
void AnnounceChange(std::string_view topic, TData data) {
  try {
    SignalBus::Emit(topic, std::move(data));
  } catch (const rt::StackOverflowException&) {
    throw;
  } catch (...) {
    DLog::LogException(std::current_exception());
  }
}

}  // namespace Quillfox
