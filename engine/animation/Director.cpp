#include "engine/animation/Director.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/tasks/Time.h"

RT_CLASS(rt::Playable, RT_FIELD(time), RT_FIELD(duration), RT_FIELD(speed));
RT_CLASS(rt::PlayableNotification);
RT_CLASS(rt::NotificationReceiver);
RT_CLASS(rt::Director, RT_BASES(rt::Behaviour), RT_MARK(rt::ExecutionOrder, "-29000"), RT_FIELD(playOnStart),
         RT_FIELD(isLooping), RT_GETTER(Root), RT_METHOD(Play), RT_METHOD(Pause), RT_METHOD(Stop));

namespace rt {

void Playable::AddNotification(double time, Ref<PlayableNotification> notification, Box context) {
  if (!notification) throw ArgumentNullException("notification");
  auto place = std::ranges::upper_bound(_notifications, time, {}, &TimedNotification::time);
  _notifications.insert(place, {time, std::move(notification), std::move(context)});
}

void Director::Play() {
  if (_root->time >= _root->duration) _root->time = 0;
  _isPlaying = true;
}

void Director::Stop() {
  _isPlaying = false;
  _root->time = 0;
}

void Director::OnStarted() {
  if (playOnStart) Play();
}

void Director::OnLateFrame() {
  if (!_isPlaying) return;
  const double from = _root->time, duration = _root->duration;
  const double to = std::max(0.0, from + _root->speed * Time::GetDeltaTime());
  const bool isOver = to >= duration, wraps = isOver && isLooping && duration > 0;
  _root->time = wraps ? std::fmod(to, duration) : std::min(to, duration);
  if (!SendNotifications(from, isOver ? std::nextafter(duration, INFINITY) : to)) return;
  if (wraps)
    SendNotifications(0, _root->time);
  else if (isOver)
    _isPlaying = false;
}

bool Director::SendNotifications(double from, double to) {
  // Receivers may add more.
  std::vector<Playable::TimedNotification> due;
  for (const Playable::TimedNotification& each : _root->GetNotifications())
    if (each.time >= from && each.time < to) due.push_back(each);
  const double now = _root->time;
  for (const Playable::TimedNotification& each : due) {
    Notify(each.notification, each.context);
    if (_root->time != now || IsDestroyed()) return false;
  }
  return true;
}

void Director::Notify(const Ref<PlayableNotification>& notification, const Box& context) {
  for (const Ref<Component>& component : GetComponents<Component>()) {
    Ref<NotificationReceiver> receiver = Cast<NotificationReceiver>(component);
    if (!receiver || !component->IsActiveAndEnabled()) continue;
    Guarded([&] { receiver->OnNotify(_root, notification, context); }, component.Get());
  }
}

}  // namespace rt
