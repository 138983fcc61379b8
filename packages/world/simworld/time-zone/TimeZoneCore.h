#pragma once
#include <memory>

#include "engine/core/Enum.h"
#include "foundation/plainkit/SimpleEvent.h"
#include "scripting/quilox/core/TimeSession.h"

namespace Kestrum::Nimbo::SimWorld {

using ::Quillfox::TimeSession;

class TimeZoneMember;

// Which of the engine's calls a pass through the clocks comes from.
enum class TimeZoneUpdateType { Update = 0, FixedUpdate = 1, LateUpdate = 2 };
RT_ENUM(TimeZoneUpdateType, Update, FixedUpdate, LateUpdate)

// A node in the tree of the world's clocks: a zone, or a member of one. Each pass brings it a time, which it scales and
// hands on to the members below it. Where a node is paused, it and all below it stand still.
//
// Members may be added, moved, paused and disposed from within a pass. One that has left is not visited any more; one
// that has come is visited from the next pass on. A pass allocates nothing, and passes over those that have nothing to
// do in it, so that thousands of resting clocks cost next to nothing.
class TimeZoneCore : public rt::Object {
  RT_OBJECT(TimeZoneCore)
  TimeZoneCore();
  ~TimeZoneCore() override;
  // The zone's name; that of the zone that a member was last placed under.
  virtual const std::string& GetName() const = 0;
  // A zone has none, nor has a member that was not placed yet.
  virtual rt::Ref<TimeZoneCore> GetParent() const { return nullptr; }
  bool GetPaused() const { return _paused; }
  float GetTimeScale() const { return _timeScale; }
  void SetTimeScale(float value) { _timeScale = value; }
  const rt::Ref<Plainkit::SimpleEventOf<bool>>& GetOnPauseStateChanged() const { return Made(_onPauseStateChanged); }

  // Gives everything below the node the same state, but stops at members that have it already.
  void SetPauseState(bool paused);
  // One pass. Whoever calls it keeps a Ref to the node meanwhile.
  void Update(TimeZoneUpdateType updateType, const TimeSession& time);
  // Takes the member from where it was. A disposed member stays out.
  void AddChild(const rt::Ref<TimeZoneMember>& mem);
  void RemoveChild(const rt::Ref<TimeZoneMember>& mem);

 protected:
  virtual void DoUpdate(TimeZoneUpdateType updateType, const TimeSession& time) {}

  // Has the node visited by passes of this kind, for itself or for somebody below it.
  void TakePart(TimeZoneUpdateType updateType) { TakePart(PassesOf(updateType)); }

  // Most clocks have no listeners for most of their events, so an event is made when somebody first asks for it.
  template <class Event>
  static const rt::Ref<Event>& Made(rt::Ref<Event>& event) {
    if (event.IsNull()) event = rt::New<Event>();
    return event;
  }

 private:
  // A set of kinds of passes.
  using Passes = uint8_t;
  static Passes PassesOf(TimeZoneUpdateType updateType) { return static_cast<Passes>(1 << (int(updateType) & 7)); }
  void TakePart(Passes passes);
  // Visits those that take part in all of these passes.
  template <class F>
  void ForEachMember(Passes passes, F visit);
  bool TakeOut(const TimeZoneMember& mem);

  struct Members;
  std::unique_ptr<Members> _members;  // made with the first one: most clocks have none below them
  float _timeScale = 1;
  bool _paused = false;
  Passes _passes = 0;  // in which it takes part
  mutable rt::Ref<Plainkit::SimpleEventOf<bool>> _onPauseStateChanged;
};

// A named clock of the world.
class TimeZone : public TimeZoneCore {
  RT_OBJECT(TimeZone)
  explicit TimeZone(std::string name) : _name(std::move(name)) {}
  const std::string& GetName() const override { return _name; }

 private:
  const std::string _name;
};

}  // namespace Kestrum::Nimbo::SimWorld
