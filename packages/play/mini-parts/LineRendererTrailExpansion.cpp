#include "play/mini-parts/LineRendererTrailExpansion.h"

#include "engine/core/Describe.h"
#include "engine/render/LineRenderer.h"
#include "engine/tasks/Time.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/math/Segment.h"

namespace App::Main::TinyModule {

RT_CLASS(LineRendererTrailExpansion, RT_BASES(rt::Behaviour), RT_FIELD(m_Positions).Hidden().With(rt::Serialized),
         RT_FIELD(m_Alpha).Hidden().With(rt::Serialized), RT_FIELD(m_Damping).Hidden().With(rt::Serialized),
         RT_FIELD(m_Frame).Hidden().With(rt::Serialized), RT_FIELD(m_FallBackWeight).Hidden().With(rt::Serialized),
         RT_PROPERTY(Positions), RT_PROPERTY(Alpha), RT_PROPERTY(Damping), RT_PROPERTY(Frame),
         RT_PROPERTY(FallBackWeight), RT_PROPERTY(IsDirty));

// Shown elsewhere than it was hidden, it would reach across the screen. It may still be moved before its next frame.
void LineRendererTrailExpansion::OnEnabled() {
  _isDirty = true;
  OnLateFrame();
  _isDirty = true;
}

// By now the object has been moved by whatever moves it in this frame.
void LineRendererTrailExpansion::OnLateFrame() {
  if (m_Positions.size() < 2) return;
  if (_isDirty || _current.size() != m_Positions.size()) Rebuild();
  _current[0] = GetTransform()->GetPosition();
  const float step = 1.0f / float(GetFrame());
  for (_timer += rt::Time::GetDeltaTime(); _timer >= step; _timer -= step) Step(step);

  rt::Ref<rt::LineRenderer> line = GetComponent<rt::LineRenderer>();
  line->positions = _current;
  if (!line->useWorldSpace)
    for (rt::Vector3& position : line->positions) position = GetTransform()->InverseTransformPoint(position);
}

void LineRendererTrailExpansion::Rebuild() {
  const size_t count = m_Positions.size();
  _timer = 0;
  _current = m_Positions;
  for (rt::Vector3& position : _current) position += GetTransform()->GetPosition();
  _velocities.assign(count, {});
  _restSegments.clear();
  for (size_t i = 1; i < count; ++i) _restSegments.push_back(m_Positions[i] - m_Positions[i - 1]);
  _corrections.resize(2 * (count - 1));
  _isDirty = false;
}

void LineRendererTrailExpansion::Step(float seconds) {
  const int last = static_cast<int>(_restSegments.size());
  // Two neighbours correct each point as if they were alone. Stiffer ones would overshoot more with each step.
  const float alpha = std::max(m_Alpha, seconds * seconds);
  auto fallBack = [&](int i) {
    _working[i + 1] = Lerp(_working[i + 1], _current[i] + _restSegments[i], m_FallBackWeight);
  };
  auto move = [&](int i) {
    _current[i] = _working[i];
    _working[i] += _velocities[i] * seconds * (1 - m_Damping);
  };
  auto constrain = [&](int i) {
    Corvane::Math::Segment segment{_working[i], _working[i + 1]};
    segment.ToLength(_restSegments[i].Magnitude(), i == 0 ? 0 : 1, 1, alpha, seconds);
    _corrections[2 * i] = segment.A - _working[i];
    _corrections[2 * i + 1] = segment.B - _working[i + 1];
  };
  auto correct = [&](int i, rt::Vector3 correction) {
    _working[i] += correction;
    _velocities[i] = (_working[i] - _current[i]) / seconds;
  };
  _working = _current;
  Corvane::Core::RunParallel(fallBack, last);
  Corvane::Core::RunParallel(move, last + 1);
  Corvane::Core::RunParallel(constrain, last);
  if (last > 1) {
    Corvane::Core::RunParallel([&](int i) { correct(i + 1, _corrections[2 * i + 2] + _corrections[2 * i + 1]); },
                               last - 1);
    correct(last, _corrections.back());
  }
  _current = _working;
}

}  // namespace App::Main::TinyModule
