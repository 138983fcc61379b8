#include "engine/animation/Playable.h"

#include <cmath>

#include "engine/animation/PlayableGraph.h"
#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/scene/content/Authored.h"

namespace rt {

RT_CLASS(PlayableBehaviour, RT_MARK(Serializable));
RT_CLASS(Playable, RT_FIELD(time), RT_FIELD(duration), RT_FIELD(speed));
RT_CLASS(PlayableNotification);
RT_CLASS(NotificationReceiver);

Ref<PlayableBehaviour> PlayableBehaviour::Clone() const {
  Ref<PlayableBehaviour> copy = Cast<PlayableBehaviour>(GetType().Make());
  for (const Type::Ancestor& ancestor : GetType().GetAncestors()) {
    void* from = Type::Cast(const_cast<PlayableBehaviour*>(this), *ancestor.type);
    void* to = Type::Cast(copy.Get(), *ancestor.type);
    for (const Member& member : ancestor.type->GetOwnMembers()) {
      if (member.kind != MemberKind::Field || member.readOnly) continue;
      if (auto assign = member.GetType().GetOps().assign) assign(member.AddressIn(to), member.AddressIn(from));
    }
  }
  return copy;
}

Ref<PlayableGraph> Playable::GetGraph() const { return _graph.Lock(); }
bool Playable::IsValid() const { return bool(GetGraph()); }

void Playable::Pause() {
  _isPaused = true;
  Rest();
}

size_t Playable::Checked(int index) const {
  if (index < 0 || index >= GetInputCount()) throw ArgumentOutOfRangeException("index", "There is no such input.");
  return index;
}

void Playable::SetInputCount(int count) {
  if (count < 0) throw ArgumentOutOfRangeException("count");
  for (int i = count; i < GetInputCount(); ++i) DisconnectInput(i);
  _inputs.resize(count);
}

void Playable::SetInputWeight(int index, float weight) {
  _inputs[Checked(index)].weight = std::isfinite(weight) ? weight : 0;
}

void Playable::CheckSource(const Ref<Playable>& source) const {
  if (!source) throw ArgumentNullException("source");
  if (!(source->_graph == _graph)) throw ArgumentException("The playable is of another graph.", "source");
  if (source->_consumer.IsAlive()) throw ArgumentException("The playable is an input already.", "source");
  for (const Playable* above = this; above; above = above->_consumer.Lock().Get())
    if (above == source.Get()) throw ArgumentException("The playable would be its own input.", "source");
}

void Playable::ConnectInput(int index, Ref<Playable> source) {
  if (source && GetInput(index) == source) return;
  CheckSource(source);
  Input& input = _inputs[Checked(index)];
  if (input.source) input.source->_consumer = nullptr;
  source->_consumer = this;
  input.source = std::move(source);
}

void Playable::DisconnectInput(int index) {
  if (Ref<Playable> source = std::move(_inputs[Checked(index)].source)) source->_consumer = nullptr;
}

int Playable::AddInput(Ref<Playable> source, float weight) {
  CheckSource(source);
  const int index = GetInputCount();
  SetInputCount(index + 1);
  ConnectInput(index, std::move(source));
  SetInputWeight(index, weight);
  return index;
}

template <class... Parameters, class... Arguments>
void Playable::Tell(void (PlayableBehaviour::*call)(const Ref<Playable>&, Parameters...),
                    const Arguments&... arguments) {
  if (Ref<PlayableBehaviour> behaviour = _behaviour)
    Guarded([&] { (behaviour.Get()->*call)(this, arguments...); }, behaviour.Get());
}

template <class Visit>
void Playable::ForInputs(const FrameData& frame, Visit visit) {
  for (size_t i = 0; i < _inputs.size(); ++i) {
    const auto [source, weight] = _inputs[i];
    if (source) visit(*source, FrameData{frame.deltaTime, weight, frame.effectiveWeight * weight});
  }
}

double Playable::GetEffectiveSpeed() const {
  const Ref<Playable> consumer = _consumer.Lock();
  return consumer ? speed * consumer->GetEffectiveSpeed() : speed;
}

void Playable::Start() {
  if (!std::exchange(_isStarted, true)) Tell(&PlayableBehaviour::OnGraphStart);
}

void Playable::Advance(double seconds) {
  if (_isPaused || !std::isfinite(seconds * speed)) return;
  time += seconds * speed;
  ForInputs({}, [&](Playable& input, const FrameData&) { input.Advance(seconds * speed); });
}

void Playable::Prepare(const FrameData& frame) {
  if (_isPaused || !_isStarted) return;
  if (!std::exchange(_isRunning, true)) Tell(&PlayableBehaviour::OnBehaviourPlay, frame);
  // Each call may have paused it, or one above it.
  if (_isRunning) Tell(&PlayableBehaviour::PrepareFrame, frame);
  ForInputs(frame, [&](Playable& input, const FrameData& itsFrame) {
    if (_isRunning) input.Prepare(itsFrame);
  });
}

void Playable::Process(const FrameData& frame, const Ref<EngineObject>& playerData) {
  if (!_isRunning) return;
  ForInputs(frame, [&](Playable& input, const FrameData& itsFrame) { input.Process(itsFrame, playerData); });
  if (_isRunning) Tell(&PlayableBehaviour::ProcessFrame, frame, playerData);
}

void Playable::Rest() {
  if (!std::exchange(_isRunning, false)) return;
  Ref<Playable> self = this;
  ForInputs({}, [](Playable& input, const FrameData&) { input.Rest(); });
  Tell(&PlayableBehaviour::OnBehaviourPause, FrameData{0, 0, 0});
}

void Playable::Stop() {
  Rest();
  if (std::exchange(_isStarted, false)) Tell(&PlayableBehaviour::OnGraphStop);
}

void Playable::Release() {
  Tell(&PlayableBehaviour::OnPlayableDestroy);
  _behaviour = nullptr;
  _graph = nullptr;
  SetInputCount(0);
}

}  // namespace rt
