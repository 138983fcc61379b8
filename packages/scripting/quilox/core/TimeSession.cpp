/*
 * Keeps named clocks on two levels, groups and the watches in them, and turns a watch into the
 * time of one tick. Both levels use the same lookup, which creates a missing entry on request. The
 * groups live in one list in this file, emptied when the process ends.
 */
#include "scripting/quilox/core/TimeSession.h"

#include <bit>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Time.h"

namespace Quillfox {

RT_CLASS(TimeWatch);
RT_CLASS(TimeGroup);
RT_CLASS(ITimeSettings);

namespace {

std::vector<rt::Ref<TimeGroup>> _groups;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { std::exchange(_groups, {}); });

template <class T>
auto FindNamed(std::vector<rt::Ref<T>>& list, const std::string& name) {
  return std::ranges::find_if(list, [&](auto& each) { return rt::EqualsIgnoringCase(each->GetName(), name); });
}

template <class T>
rt::Ref<T> GetNamed(std::vector<rt::Ref<T>>& list, const std::string& name, bool create) {
  if (auto found = FindNamed(list, name); found != list.end()) return *found;
  return create ? list.emplace_back(rt::New<T>(name)) : nullptr;
}

// Both zeros are equal, and so must their hashes be.
uint32_t HashOf(float value) { return value == 0 ? 0 : std::bit_cast<uint32_t>(value); }

}  // namespace

int32_t TimeSession::GetHashCode() const {
  // A zero in one field makes the whole product 0, so such sessions share a hash and only
  // operator== tells them apart.
  return int32_t(HashOf(_globalTimeScale) * HashOf(_localTimeScale) * HashOf(_delta) * HashOf(_unscaledDelta));
}

TimeSession TimeWatch::CreateTimeSession() const {
  // A long frame counts as at most one second of real time before the watch scales it: 3 s at a
  // timeScale of 0.5 give 0.5.
  return {rt::Time::GetTimeScale(), timeScale, rt::Time::GetDeltaTime(),
          std::min(rt::Time::GetUnscaledDeltaTime(), 1.0f) * timeScale};
}

rt::Ref<TimeWatch> TimeGroup::GetWatch(const std::string& watchName, bool createIfNull) {
  return GetNamed(_watches, watchName, createIfNull);
}

rt::Ref<TimeGroup> TimeCtrl::GetGroup(const std::string& groupName, bool createIfNull) {
  if (groupName.empty()) throw rt::ArgumentNullException("groupName");
  return GetNamed(_groups, groupName, createIfNull);
}

void TimeCtrl::ClearGroup(const std::string& groupName) {
  if (groupName.empty()) return;
  // This drops only the list's Ref: a holder keeps the old group, while a later GetGroup can
  // create another of that name.
  if (auto found = FindNamed(_groups, groupName); found != _groups.end()) _groups.erase(found);
}

rt::Ref<TimeWatch> TimeCtrl::GetWatch(const std::string& groupName, const std::string& watchName, bool createIfNull) {
  rt::Ref<TimeGroup> group = GetGroup(groupName, createIfNull);
  return group ? group->GetWatch(watchName, createIfNull) : nullptr;
}

}  // namespace Quillfox
