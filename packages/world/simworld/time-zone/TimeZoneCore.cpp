#include "world/simworld/time-zone/TimeZoneCore.h"

#include <fmt/format.h>

#include <unordered_map>

#include "engine/core/Describe.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(TimeZoneCore, RT_GETTER(Name), RT_GETTER(Paused), RT_PROPERTY(TimeScale));
RT_CLASS(TimeZone, RT_BASES(TimeZoneCore));

struct TimeZoneCore::Members {
  // Who leaves makes a gap here, which the next tidying closes.
  std::vector<rt::Ref<TimeZoneMember>> list;
  std::vector<Passes> passes;                    // of each: most are passed over without being touched
  std::unordered_map<uint32_t, size_t> places;   // in these lists, by the members' ids
  std::vector<rt::Ref<TimeZoneMember>> leaving;  // kept until nobody walks the list: their own step may be running
  size_t gaps = 0;
  int walks = 0;

  void Tidy() {
    // What goes here dies when the lists are whole: its destructors may come back to this node.
    const std::vector<rt::Ref<TimeZoneMember>> gone = std::exchange(leaving, {});
    size_t count = 0;
    for (size_t i = 0; i < list.size(); ++i) {
      if (list[i].IsNull()) continue;
      places[list[i]->GetId()] = count;
      passes[count] = passes[i];
      std::swap(list[count++], list[i]);
    }
    list.resize(count);
    passes.resize(count);
    gaps = 0;
  }
};

TimeZoneCore::TimeZoneCore() = default;
TimeZoneCore::~TimeZoneCore() = default;

template <class F>
void TimeZoneCore::ForEachMember(Passes passes, F visit) {
  if (!_members) return;
  struct Walk {
    Members& members;
    explicit Walk(Members& of) : members(of) { ++members.walks; }
    ~Walk() {
      if (--members.walks == 0 && members.gaps > 0) members.Tidy();
    }
  } walk(*_members);
  for (size_t i = 0, count = _members->list.size(); i < count; ++i) {
    if ((_members->passes[i] & passes) != passes) continue;
    if (TimeZoneMember* member = _members->list[i].Get()) visit(*member);
  }
}

void TimeZoneCore::TakePart(Passes passes) {
  if ((_passes & passes) == passes) return;
  _passes |= passes;
  const rt::Ref<TimeZoneCore> parent = GetParent();
  if (parent.IsNull()) return;
  parent->_members->passes[parent->_members->places.at(static_cast<TimeZoneMember*>(this)->GetId())] = _passes;
  parent->TakePart(_passes);
}

void TimeZoneCore::SetPauseState(bool paused) {
  if (_paused == paused) return;
  const rt::Ref<TimeZoneCore> self(this);
  _paused = paused;
  // The event tells no change that one of its listeners makes, so all of them hear the new state afterwards. Two that
  // never agree must not hold up the frame.
  bool told = !paused;
  for (int rounds = 0; rounds < 8 && told != _paused && !_onPauseStateChanged.IsNull(); ++rounds)
    _onPauseStateChanged->Trigger(told = _paused);
  ForEachMember(0, [&](TimeZoneMember& member) {
    // A listener may have changed its mind.
    if (_paused == paused) member.SetPauseState(paused);
  });
}

void TimeZoneCore::Update(TimeZoneUpdateType updateType, const TimeSession& time) {
  if (_paused) return;
  const TimeSession own(time.GetGlobalTimeScale(), _timeScale, _timeScale * time.GetDeltaTime(),
                        time.GetUnscaledDeltaTime());
  DoUpdate(updateType, own);
  ForEachMember(PassesOf(updateType), [&](TimeZoneMember& member) { member.Update(updateType, own); });
}

void TimeZoneCore::AddChild(const rt::Ref<TimeZoneMember>& mem) {
  if (mem.IsNull()) throw rt::ArgumentNullException("mem");
  if (mem->GetDestroyed()) return;
  const uint32_t id = mem->GetId();
  if (!_members) _members = std::make_unique<Members>();
  if (const auto place = _members->places.find(id); place != _members->places.end()) {
    if (_members->list[place->second] == mem) return;
    throw rt::ArgumentException(fmt::format("Member with ID {} already exists in this TimeZoneCore.", id));
  }
  for (rt::Ref<TimeZoneCore> node(this); !node.IsNull(); node = node->GetParent()) {
    if (node == mem) throw rt::ArgumentException("a clock cannot be below itself", "mem");
  }
  if (const rt::Ref<TimeZoneCore> previous = mem->GetParent(); !previous.IsNull()) previous->TakeOut(*mem);
  _members->places.emplace(id, _members->list.size());
  _members->list.push_back(mem);
  _members->passes.push_back(mem->_passes);
  mem->SetParent(this);
  TakePart(mem->_passes);
}

void TimeZoneCore::RemoveChild(const rt::Ref<TimeZoneMember>& mem) {
  const rt::Ref<TimeZoneMember> kept = mem;
  if (!kept.IsNull() && TakeOut(*kept)) kept->SetParent(nullptr);
}

bool TimeZoneCore::TakeOut(const TimeZoneMember& mem) {
  if (!_members) return false;
  const auto place = _members->places.find(mem.GetId());
  if (place == _members->places.end() || _members->list[place->second].Get() != &mem) return false;
  rt::Ref<TimeZoneMember> leaving = std::move(_members->list[place->second]);
  _members->places.erase(place);
  ++_members->gaps;
  if (_members->walks > 0)
    _members->leaving.push_back(std::move(leaving));
  else if (_members->gaps > _members->list.size() / 2)
    _members->Tidy();
  return true;
}

}  // namespace Kestrum::Nimbo::SimWorld
