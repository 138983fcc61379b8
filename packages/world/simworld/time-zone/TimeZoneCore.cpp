#include "world/simworld/time-zone/TimeZoneCore.h"

#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::TimeZoneCore, RT_GETTER(Name), RT_GETTER(Paused), RT_PROPERTY(TimeScale));
RT_CLASS(Kestrum::Nimbo::SimWorld::TimeZone, RT_BASES(Kestrum::Nimbo::SimWorld::TimeZoneCore));

namespace Kestrum::Nimbo::SimWorld {

template <class F>
void TimeZoneCore::ForEachMember(F visit) {
  if (_members.empty()) return;
  struct Walk {
    TimeZoneCore& node;
    explicit Walk(TimeZoneCore& of) : node(of) { ++node._walks; }
    ~Walk() {
      if (--node._walks == 0 && node._gaps > 0) node.Tidy();
    }
  } walk(*this);
  for (size_t i = 0, count = _members.size(); i < count; ++i) {
    if (TimeZoneMember* member = _members[i].Get()) visit(*member);
  }
}

void TimeZoneCore::Tidy() {
  // What goes here dies when the lists are whole: its destructors may come back to this node.
  const std::vector<rt::Ref<TimeZoneMember>> leaving = std::exchange(_leaving, {});
  std::erase_if(_members, [](const rt::Ref<TimeZoneMember>& member) { return member.IsNull(); });
  for (size_t i = 0; i < _members.size(); ++i) _places[_members[i]->GetId()] = i;
  _gaps = 0;
}

void TimeZoneCore::SetPauseState(bool paused) {
  if (_paused == paused) return;
  const rt::Ref<TimeZoneCore> self(this);
  _paused = paused;
  if (!_onPauseStateChanged.IsNull()) _onPauseStateChanged->Trigger(paused);
  ForEachMember([&](TimeZoneMember& member) {
    // A listener may have changed its mind.
    if (_paused == paused) member.SetPauseState(paused);
  });
}

void TimeZoneCore::Update(TimeZoneUpdateType updateType, const TimeSession& time) {
  if (_paused) return;
  const TimeSession own(time.GetGlobalTimeScale(), _timeScale, _timeScale * time.GetDeltaTime(),
                        time.GetUnscaledDeltaTime());
  DoUpdate(updateType, own);
  ForEachMember([&](TimeZoneMember& member) { member.Update(updateType, own); });
}

void TimeZoneCore::AddChild(const rt::Ref<TimeZoneMember>& mem) {
  if (mem.IsNull()) throw rt::ArgumentNullException("mem");
  if (mem->GetDestroyed()) return;
  const uint32_t id = mem->GetId();
  if (const auto place = _places.find(id); place != _places.end()) {
    if (_members[place->second] == mem) return;
    throw rt::ArgumentException(fmt::format("Member with ID {} already exists in this TimeZoneCore.", id));
  }
  for (rt::Ref<TimeZoneCore> node(this); !node.IsNull(); node = node->GetParent()) {
    if (node == mem) throw rt::ArgumentException("a clock cannot be below itself", "mem");
  }
  if (const rt::Ref<TimeZoneCore> previous = mem->GetParent(); !previous.IsNull()) previous->TakeOut(*mem);
  _places.emplace(id, _members.size());
  _members.push_back(mem);
  mem->SetParent(this);
}

void TimeZoneCore::RemoveChild(const rt::Ref<TimeZoneMember>& mem) {
  const rt::Ref<TimeZoneMember> kept = mem;
  if (!kept.IsNull() && TakeOut(*kept)) kept->SetParent(nullptr);
}

bool TimeZoneCore::TakeOut(const TimeZoneMember& mem) {
  const auto place = _places.find(mem.GetId());
  if (place == _places.end() || _members[place->second].Get() != &mem) return false;
  rt::Ref<TimeZoneMember> leaving = std::move(_members[place->second]);
  _places.erase(place);
  ++_gaps;
  if (_walks > 0)
    _leaving.push_back(std::move(leaving));
  else if (_gaps > _members.size() / 2)
    Tidy();
  return true;
}

}  // namespace Kestrum::Nimbo::SimWorld
