/*
 * Carries out timeline markers as they are notified. OnNotify runs a marker's callbacks through
 * DispatchSignal, then sets its speed and lastly its jump on the graph's root playable. Callbacks
 * come from a map filled through AddEvent and from a list of engine events picked by index. Two
 * counters per marker let callbacks and jumps run out separately.
 */
#include "scene-tools/timeline-ext/EventMarker.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace Kestrum::Nimbo::Timeline {

RT_CLASS(EventMarker, RT_BASES(rt::TimelineMarker, rt::PlayableNotification), RT_FIELD(_retroactive),
         RT_FIELD(_emitOnce), RT_FIELD(_markerID), RT_FIELD(_jumpType), RT_FIELD(_jumpMarker).With(rt::ByReference),
         RT_FIELD(_jumpTime), RT_FIELD(_jumpCount), RT_FIELD(_setSpeed), RT_FIELD(_speed), RT_FIELD(_executeEventType),
         RT_FIELD(_targetEventIndex), RT_FIELD(_stringKey), RT_FIELD(_executeEventCount));
RT_CLASS(EventMarkerTrack, RT_BASES(rt::MarkerTrack));
RT_CLASS(EventMarkerReceiver, RT_BASES(rt::Behaviour, rt::NotificationReceiver), RT_FIELD(_engineEvents));

namespace {

// Counts one more run, if the limit leaves one.
bool TakeRun(int& runs, int limit) {
  // A negative limit lets the run through uncounted. A limit of 0 acts as 1; with 2, runs goes
  // from 0 to 1 to 2 and the third call is refused.
  if (limit < 0) return true;
  if (runs >= std::max(limit, 1)) return false;
  ++runs;
  return true;
}

}  // namespace

void EventMarkerReceiver::AddEvent(const std::string& key, rt::Action<> action, bool canOverride) {
  // An empty action still takes its key, though InvokeEvent skips it.
  if (!canOverride && _stringAction.contains(key)) return rt::LogError("存在相同StringKey!", this);
  _stringAction[key] = std::move(action);
}

void EventMarkerReceiver::InvokeEvent(const std::string& key) {
  // A copy is called, since the action may remove itself.
  if (auto found = _stringAction.find(key); found != _stringAction.end() && found->second)
    rt::Action<>(found->second)();
}

void EventMarkerReceiver::InvokeEngineEvent(int index) {
  if (index >= 0 && index < std::ssize(_engineEvents) && _engineEvents[index]) _engineEvents[index]->Invoke();
}

void EventMarkerReceiver::OnNotify(const rt::Ref<rt::Playable>& origin,
                                   const rt::Ref<rt::PlayableNotification>& notification, const rt::Box&) {
  const rt::Ref<EventMarker> marker = rt::Cast<EventMarker>(notification);
  if (!marker) return;
  // Keeps the receiver alive until the end, in case a callback drops the last other reference to
  // it.
  rt::Ref<EventMarkerReceiver> self = this;
  const rt::Ref<rt::PlayableGraph> graph = origin->GetGraph();
  DispatchSignal(marker);
  if (!graph) return;  // a callback has ended the play
  const rt::Ref<rt::Playable> root = graph->GetRootPlayable();
  if (marker->GetSetSpeed()) root->speed = marker->GetSpeed();
  if (marker->GetIsExecuteJump()) JumpTo(marker, *root);
}

void EventMarkerReceiver::DispatchSignal(const rt::Ref<EventMarker>& marker) {
  // Counted before the callbacks start, so one that leads back to this marker finds the run
  // already taken.
  if (!TakeRun(_executeDatas[marker]._executeEventCount, marker->GetExecuteEventCount())) return;
  if (marker->GetExecuteStringAction()) InvokeEvent(marker->GetStringKey());
  if (marker->GetExecuteEngineEvent()) InvokeEngineEvent(marker->GetTargetEventIndex());
}

void EventMarkerReceiver::JumpTo(const rt::Ref<EventMarker>& marker, rt::Playable& root) {
  using enum EventMarker::JumpType;
  // With a count of 2, a marker at 3 that jumps to 1 sends the play head back twice and lets it
  // pass the third time.
  if (!TakeRun(_executeDatas[marker]._jumpCount, marker->GetJumpCount())) return;
  // Compared in single precision, so that the duration itself, as an author writes it, is on the timeline.
  if (marker->GetMarkerJumpType() == JumpToTime && marker->GetJumpTime() <= float(root.duration))
    root.time = std::min<double>(marker->GetJumpTime(), root.duration);
  if (auto target = marker->GetJumpMarker(); target && marker->GetMarkerJumpType() == JumpToMarker)
    root.time = target->time;
}

}  // namespace Kestrum::Nimbo::Timeline
