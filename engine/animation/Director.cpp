#include "engine/animation/Director.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

RT_CLASS(rt::Playable, RT_FIELD(time), RT_FIELD(duration), RT_FIELD(speed));
RT_CLASS(rt::PlayableNotification);
RT_CLASS(rt::NotificationReceiver);
RT_CLASS(rt::Director, RT_BASES(rt::Behaviour), RT_MARK(rt::ExecutionOrder, "-29000"), RT_FIELD(playOnStart),
         RT_FIELD(isLooping), RT_GETTER(Root), RT_METHOD(Play), RT_METHOD(Pause), RT_METHOD(Stop));

namespace rt {

void Director::Stop() {
  _isPlaying = false;
  _root->time = 0;
}

void Director::OnStarted() {
  if (playOnStart) Play();
}

void Director::OnLateFrame() {
  if (!_isPlaying) return;
  _root->time = std::max(0.0, _root->time + _root->speed * Time::GetDeltaTime());
  if (_root->time < _root->duration) return;
  if (isLooping && _root->duration > 0) {
    _root->time = std::fmod(_root->time, _root->duration);
  } else {
    _root->time = _root->duration;
    _isPlaying = false;
  }
}

void Director::Notify(const Ref<PlayableNotification>& notification, const Box& context) {
  for (const Ref<Component>& component : GetComponents<Component>()) {
    Ref<NotificationReceiver> receiver = Cast<NotificationReceiver>(component);
    if (!receiver || !component->IsActiveAndEnabled()) continue;
    try {
      receiver->OnNotify(_root, notification, context);
    } catch (...) {
      LogException(std::current_exception(), component.Get());
    }
  }
}

}  // namespace rt
