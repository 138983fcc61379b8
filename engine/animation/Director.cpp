#include "engine/animation/Director.h"

#include <algorithm>
#include <cmath>

#include "engine/animation/internal/TimelinePlay.h"
#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/TakeOut.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(DirectorBinding, RT_FIELD(name), RT_FIELD(target));
RT_CLASS(Director, RT_BASES(Behaviour, ReferenceResolver), RT_MARK(ExecutionOrder, "-29000"), RT_FIELD(timeline),
         RT_FIELD(playOnStart), RT_FIELD(isLooping), RT_FIELD(bindings), RT_FIELD(references), RT_GETTER(Root),
         RT_METHOD(Play), RT_METHOD(Pause), RT_METHOD(Stop));

Director::Director() = default;
Director::~Director() = default;

void Director::Play() {
  if (IsDestroyed()) return;
  Ref<Director> self = this;
  if (_graph && !(_builtFrom == timeline)) Stop();
  if (!_graph) Build();
  if (!_graph) return;
  if (_root->time >= _root->duration) _root->time = 0;
  _isPlaying = true;
  Ref(_graph)->Play();
}

void Director::Pause() {
  _isPlaying = false;
  _root->Pause();
}

void Director::Stop() {
  _root->time = 0;
  End();
}

void Director::Build() {
  // A behaviour of the graph that is just being destroyed has asked for the next play: that graph keeps its root.
  if (_root->IsValid()) _root = New<Playable>();
  if (!_builtFrom.IsNull() && !(_builtFrom == timeline)) _root->time = _root->duration = 0;
  _builtFrom = timeline;
  _sentOnce.clear();
  _isFirstFrame = true;
  _graph = PlayableGraph::Create(GetName(), GraphTimeMode::Manual);
  _graph->SetResolver(this);
  _play = New<TimelinePlay>();
  _play->speedBefore = _root->speed;
  _graph->Add(_root, _play);
  if (Ref<TimelineAsset> asset = timeline) Ref(_play)->Build(*asset, _root, GetSceneObject());
}

void Director::End() {
  _isPlaying = false;
  if (const Ref<TimelinePlay> play = std::move(_play); !play.IsNull()) _root->speed = play->speedBefore;
  if (Ref<PlayableGraph> graph = std::move(_graph)) graph->Destroy();
}

Ref<EngineObject> Director::GetBinding(const Ref<TimelineTrack>& track) const {
  if (!track) return nullptr;
  auto found = std::ranges::find(bindings, WeakRef(track), &DirectorBinding::track);
  if (found == bindings.end())
    found = std::ranges::find_if(bindings, [&](auto& each) { return each.track.IsNull() && each.name == track->name; });
  return found != bindings.end() && found->target ? found->target : GetBinding(track->GetParent());
}

void Director::SetBinding(const Ref<TimelineTrack>& track, Ref<EngineObject> target) {
  if (!track) throw ArgumentNullException("track");
  TakeOut(bindings, [&](const DirectorBinding& each) { return each.track == WeakRef(track); });
  // In front, because a copy of the director knows its bindings by name alone.
  bindings.insert(bindings.begin(), {track->name, std::move(target), track});
}

Ref<EngineObject> Director::GetReference(std::string_view name) const {
  auto found = std::ranges::find(references, name, &DirectorBinding::name);
  return found != references.end() ? found->target : nullptr;
}

void Director::BindOutputs() {
  for (const TimelinePlay::Track& track : _play->GetTracks()) track.output->target = GetBinding(track.source);
}

// Whoever has made it may still set its timeline.
void Director::OnStarted() { OnEnabled(); }

void Director::OnEnabled() {
  if (HasStarted() && playOnStart) Play();
}

void Director::OnLateFrame() {
  const Ref<PlayableGraph> graph = _graph;
  if (!graph) _isPlaying = false;
  if (!_isPlaying) return;
  Ref<Director> self = this;
  const double from = std::isfinite(_root->time) ? _root->time : 0, duration = _root->duration;
  const double step = _root->speed * Time::GetDeltaTime();
  const double to = std::max(0.0, from + (std::isfinite(step) ? step : 0));
  const bool isOver = to >= duration, wraps = isOver && isLooping && duration > 0;
  const double now = _root->time = wraps ? std::fmod(to, duration) : std::min(to, duration);

  BindOutputs();
  _play->wraps = wraps;
  _root->Play();
  graph->EvaluateInPlace(Time::GetDeltaTime());
  if (!graph || _root->time != now) return;

  if (!SendNotifications(from, isOver ? std::nextafter(duration, INFINITY) : to)) return;
  if (wraps)
    SendNotifications(0, now);
  else if (isOver)
    End();
}

bool Director::SendNotifications(double from, double to) {
  const bool isFirst = std::exchange(_isFirstFrame, false);
  const Ref<PlayableGraph> graph = _graph;
  const Ref<TimelinePlay> play = _play;
  const double now = _root->time;
  for (const auto& [time, notification, output] : play->GetCues()) {
    const NotificationOptions options = notification->GetOptions();
    if (time >= to || (time < from && !(isFirst && options.isRetroactive))) continue;
    if (options.isSentOnce) {
      if (std::ranges::count(_sentOnce, notification)) continue;
      _sentOnce.push_back(notification);
    }
    Deliver(output ? output->target : Ref<EngineObject>(this), notification, {});
    if (!graph || _root->time != now) return false;
  }
  return true;
}

void Director::Notify(const Ref<PlayableNotification>& notification, const Box& context) {
  Deliver(this, notification, context);
}

void Director::Deliver(const Ref<EngineObject>& target, const Ref<PlayableNotification>& notification,
                       const Box& context) {
  Ref<Component> part = Cast<Component>(target);
  Ref<SceneObject> object = part ? part->GetSceneObject() : Cast<SceneObject>(target);
  if (!object) return;
  const Ref<Playable> origin = _root;
  for (const Ref<Component>& component : object->GetComponents<Component>()) {
    Ref<NotificationReceiver> receiver = Cast<NotificationReceiver>(component);
    if (receiver && component->IsActiveAndEnabled())
      Guarded([&] { receiver->OnNotify(origin, notification, context); }, component.Get());
  }
}

}  // namespace rt
