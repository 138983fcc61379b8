#include "rendering/corvane/animation/ParticleTrack.h"

#include "engine/core/Describe.h"
#include "engine/render/Gizmos.h"
#include "engine/scene/Transform.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Particles {

RT_CLASS(ParticleTrackPoint, RT_BASES(rt::Behaviour), RT_FIELD(m_Angle));
RT_CLASS(ParticleTrack, RT_BASES(rt::Behaviour, rt::IEditorHooks), RT_FIELD(m_IsDynamic));

namespace {

rt::Vector3 GetTangent(const rt::Ref<rt::Transform>& point, const std::vector<rt::Vector3>& positions, int index) {
  if (point->GetChildCount() > 0) return point->GetChild(0)->GetPosition() - positions[index];
  const int before = std::max(index - 1, 0), after = std::min(index + 1, int(positions.size()) - 1);
  const rt::Vector3 tangent = (positions[after] - positions[before]) * (0.5f / (after - before));
  const rt::Ref<rt::Transform> handle = rt::New<rt::SceneObject>("Tangent Handle")->GetTransform();
  handle->SetParent(point);
  handle->SetPosition(positions[index] + tangent);
  return tangent;
}

}  // namespace

void ParticleTrack::Refresh() {
  m_Readers.Complete();
  m_Points.clear();
  for (const rt::Ref<rt::Transform>& child : GetTransform()->GetChildren()) {
    if (auto point = child->GetComponent<ParticleTrackPoint>()) m_Points.push_back(point);
  }
  const int count = int(m_Points.size());
  if (count < 2) return DisposeCurves();

  auto positions = Core::List::Get<rt::Vector3>(), tangents = Core::List::Get<rt::Vector3>();
  auto angles = Core::List::Get<float>();
  for (const rt::Ref<ParticleTrackPoint>& point : m_Points) {
    positions.push_back(point->GetTransform()->GetPosition());
    angles.push_back(point->GetAngle());
  }
  for (int i = 0; i < count; ++i) tangents.push_back(GetTangent(m_Points[i]->GetTransform(), positions, i));
  m_Track.SetPositions(positions, count);
  m_Track.SetTangents(tangents, count);
  m_Track.CalculateSegmentsLength();
  m_AngleEvaluator.SetPositions(angles, count);
  m_AngleEvaluator.CatmullRom(0.5f);
  Core::List::Release(std::move(positions));
  Core::List::Release(std::move(tangents));
  Core::List::Release(std::move(angles));
}

void ParticleTrack::OnFrame() {
  if (m_IsDynamic) Refresh();
}

void ParticleTrack::OnDisabled() {
  DisposeCurves();
  m_Points.clear();
}

void ParticleTrack::DisposeCurves() {
  m_Readers.Complete();
  m_Track.Dispose();
  m_AngleEvaluator.Dispose();
}

void ParticleTrack::OnDrawGizmos() {
  if (m_IsDynamic) DrawOutline();
}
void ParticleTrack::OnDrawGizmosSelected() {
  if (!m_IsDynamic) DrawOutline();
}

// Draws the handles, the path, and along it spokes that turn with the twist.
void ParticleTrack::DrawOutline() const {
  constexpr int kSamples = 100;
  if (m_Track.GetCount() < 2) return;
  rt::Gizmos& gizmos = rt::Gizmos::Get();
  for (const rt::Ref<ParticleTrackPoint>& point : m_Points) {
    if (point && point->GetTransform()->GetChildCount() > 0)
      gizmos.DrawLine(point->GetTransform()->GetPosition(), point->GetTransform()->GetChild(0)->GetPosition());
  }
  rt::Vector3 previous, position, tangent;
  for (int i = 0; i < kSamples; ++i, previous = position) {
    int segment;
    float time, angle, slope;
    m_Track.CalculateSegmentInterpolation(i / (kSamples - 1.0f), segment, time);
    m_Track.Evaluate(segment, time, position, tangent);
    m_AngleEvaluator.Evaluate(segment, time, angle, slope);
    if (i > 0) gizmos.DrawLine(previous, position);
    const rt::Quaternion twist = rt::Quaternion::LookRotation(tangent) * rt::Quaternion::Euler(0, 0, angle);
    gizmos.DrawLine(position, position + twist * rt::Vector3{0, 0.2f, 0});
  }
}

}  // namespace Corvane::Particles
