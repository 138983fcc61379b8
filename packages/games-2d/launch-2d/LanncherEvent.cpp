#include "games-2d/launch-2d/LanncherEvent.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/StateReset.h"
#include "foundation/union-sampler/TimeSampler.h"

namespace Kestrum::E2d::Launcher {
namespace {

using Entry = std::pair<LanncherEvent::ActionName, LanncherEvent::Handler>;

rt::OrderedMap<std::string, std::vector<Entry>> m_Handlers;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { m_Handlers.clear(); });

// Returns null for a type that nobody knows.
std::vector<Entry>* FindHandlers(const std::string& actionType) {
  const auto found = m_Handlers.find(actionType);
  return found == m_Handlers.end() ? nullptr : &found->second;
}

}  // namespace

bool LanncherEvent::AddHandler(const std::string& actionType, const ActionName& action, Handler handler) {
  if (!handler) return false;
  std::vector<Entry>& handlers = m_Handlers[actionType];
  if (std::ranges::find(handlers, action, &Entry::first) != handlers.end()) return false;
  handlers.emplace_back(action, std::move(handler));
  return true;
}

bool LanncherEvent::RemoveHandler(const std::string& actionType, const ActionName& action) {
  std::vector<Entry>* handlers = FindHandlers(actionType);
  return handlers && std::erase_if(*handlers, [&](const Entry& entry) { return entry.first == action; }) > 0;
}

void LanncherEvent::ClearHandlers(const std::string& actionType) {
  if (std::vector<Entry>* handlers = FindHandlers(actionType)) handlers->clear();
}

void LanncherEvent::Clear() { m_Handlers.clear(); }

rt::Task<bool> LanncherEvent::TryTrigger(std::string actionType, std::string action, std::string message) {
  const auto scope = Zaziv::Sampler::TimeSampler::Get("TryTrigger " + actionType + "." + action);
  const std::vector<Entry>* handlers = FindHandlers(actionType);
  if (!handlers) co_return false;
  const auto found =
      std::ranges::find_if(*handlers, [&](const Entry& entry) { return !entry.first || *entry.first == action; });
  if (found == handlers->end()) co_return false;
  const Handler handler = found->second;
  try {
    co_await handler(std::move(message));
    co_return true;
  } catch (...) {
    rt::LogException(std::current_exception());
  }
  co_return false;
}

}  // namespace Kestrum::E2d::Launcher
