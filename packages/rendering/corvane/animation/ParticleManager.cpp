#include "rendering/corvane/animation/ParticleManager.h"

#include "engine/core/Describe.h"
#include "engine/math/Random.h"
#include "engine/scene/Transform.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "rendering/corvane/animation/internal/ParticleJobs.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/debug/GizmosHelper.h"

namespace Corvane::Particles {

RT_CLASS(ParticleManager, RT_BASES(rt::Behaviour, rt::IEditorHooks), RT_FIELD(m_Duration), RT_FIELD(m_Looping),
         RT_FIELD(m_MinimumLifeTime), RT_FIELD(m_MaximumLiftTime), RT_FIELD(m_RateOverTime), RT_FIELD(m_RateCurve),
         RT_FIELD(m_Speed), RT_FIELD(m_SpeedCurve), RT_FIELD(m_MinimumSize), RT_FIELD(m_MaximumSize),
         RT_FIELD(m_MinimumEulerAngles), RT_FIELD(m_MaximumEulerAngles), RT_FIELD(m_SizeCurve),
         RT_FIELD(m_AxisAngleSpeed), RT_FIELD(m_DensityCurve), RT_FIELD(m_BaseGradient).With(rt::ByReference),
         RT_FIELD(m_MaximumParticles), RT_FIELD(m_Alignment), RT_FIELD(m_Shape), RT_FIELD(m_Ellipse),
         RT_FIELD(m_Track), RT_METHOD(Play), RT_METHOD(Pause), RT_METHOD(Stop));

void ParticleManager::Play() {
  if (!GetEnabled()) return;
  m_TotalTimer = m_EmitTimer = 0;
  m_State = STATES::PLAYING;
}

void ParticleManager::Pause() {
  if (GetEnabled()) m_State = STATES::PAUSING;
}

void ParticleManager::Stop() {
  if (!GetEnabled()) return;
  Complete();
  m_State = STATES::STOPPING;
  m_ElementCount = 0;
}

void ParticleManager::Complete() {
  std::exchange(m_AsyncHandle, {}).Complete();
  m_Readers.Complete();
}

std::span<const ParticleElement> ParticleManager::GetElements() {
  Complete();
  return {m_Elements.data(), size_t(m_ElementCount)};
}

void ParticleManager::OnCreated() {
  for (rt::SeededRandom& random : m_Randoms) random = rt::SeededRandom::FromIndex(rt::Random::Range(1, INT32_MAX));
}

void ParticleManager::OnEnabled() {
  m_TotalTimer = m_EmitTimer = 0;
  m_IsDirty = true;
}

void ParticleManager::OnDisabled() {
  Complete();
  m_ElementCount = 0;
  m_Elements = std::vector<ParticleElement>();
  m_PreviousElements = std::vector<ParticleElement>();
  DisposeCurves();
}

void ParticleManager::OnFrame() {
  Complete();
  if (m_State != STATES::PLAYING) return;
  // Its object may have been carried on since its own frame.
  if (m_Track && m_Track->IsActiveAndEnabled() && m_Track->GetIsDynamic()) m_Track->Refresh();
  if (std::exchange(m_IsDirty, false)) ReadCurves();
  const int alive = m_ElementCount, born = ComputeEmitCount(alive);
  if (alive + born > 0) {
    const Basic basic = CreateBasic();
    std::swap(m_PreviousElements, m_Elements);
    m_Elements.resize(alive + born);
    if (alive > 0) RefreshParticles(alive, basic);
    if (born > 0) Emit(born, basic);
    if (m_Track) m_Track->AddReader(m_AsyncHandle);
  }
  AdvanceTimers();
}

void ParticleManager::ReadCurves() {
  m_SizeEvaluator.Reset(m_SizeCurve);
  m_SpeedEvaluator.Reset(m_SpeedCurve);
  m_DensityEvaluator.Reset(m_DensityCurve);
  m_ColorEvaluator.Dispose();
  if (m_BaseGradient) m_ColorEvaluator = Math::ColorGradient::Constructor(*m_BaseGradient);
}

void ParticleManager::DisposeCurves() {
  for (Math::HermiteSingle* curve : {&m_SizeEvaluator, &m_SpeedEvaluator, &m_DensityEvaluator}) curve->Dispose();
  m_ColorEvaluator.Dispose();
}

// The emit timer carries the unspent part of a particle into the next frame. What a silent time or the maximum has held
// back is not made up for.
int ParticleManager::ComputeEmitCount(int alive) {
  const bool emits = m_TotalTimer < m_Duration && m_MinimumLifeTime >= 0.001f;
  const float rate = emits ? m_RateOverTime * m_RateCurve.Evaluate(m_TotalTimer / m_Duration) : 0;
  if (!(rate >= 0.001f)) {
    m_EmitTimer = 0;
    return 0;
  }
  const int count =
      std::clamp(rt::ToInt(std::floor(rate * m_EmitTimer)), 0, std::max(m_MaximumParticles, alive) - alive);
  m_EmitTimer = std::min(m_EmitTimer - count / rate, 1 / rate);
  return count;
}

Basic ParticleManager::CreateBasic() {
  Basic basic{.minimum_life_time = m_MinimumLifeTime,
              .maximum_lift_time = std::max(m_MinimumLifeTime, m_MaximumLiftTime),
              .minimum_size = m_MinimumSize,
              .maximum_size = m_MaximumSize,
              .minimum_euler_angles = m_MinimumEulerAngles,
              .maximum_euler_angles = m_MaximumEulerAngles,
              .speed = m_Speed,
              .randoms = m_Randoms.data(),
              .world_to_local = GetTransform()->GetWorldToLocalMatrix(),
              .alignment = m_Alignment,
              .axis_angle_speed = m_AxisAngleSpeed,
              .size = m_SizeEvaluator,
              .speed_factor = m_SpeedEvaluator,
              .density = m_DensityEvaluator,
              .color = m_ColorEvaluator};
  if (!m_Track || m_Track->GetTrack().GetCount() < 2) return basic;
  basic.track = m_Track->GetTrack();
  basic.angle_evaluator = m_Track->GetAngleEvaluator();
  rt::Vector3 start, tangent;
  basic.track.Evaluate(0, 0, start, tangent);
  basic.position = GetTransform()->InverseTransformPoint(start);
  basic.rotation = rt::Quaternion::LookRotation(GetTransform()->InverseTransformDirection(tangent));
  return basic;
}

// The survivors keep their order: if it changed with each frame, transparent ones would flicker.
void ParticleManager::RefreshParticles(int count, const Basic& basic) {
  const RefreshParticlesJob job{m_PreviousElements.data(), m_Elements.data(), rt::Time::GetDeltaTime(), basic};
  auto removeDead = [elements = std::span(m_Elements).first(count), alive = &m_ElementCount] {
    const auto dead = std::ranges::remove_if(elements, [](auto& particle) { return !(particle.life_time > 0); });
    *alive = int(elements.size() - dead.size());
  };
  m_AsyncHandle = rt::Schedule(removeDead, Core::ScheduleParallel(job, count, m_AsyncHandle));
}

void ParticleManager::Emit(int count, const Basic& basic) {
  EmitJob job{m_Elements.data(), &m_ElementCount, basic};
  if (m_Shape == SHAPES::ELLIPSE) job.ellipse = m_Ellipse;
  const rt::JobHandle emission = Core::ScheduleParallel(job, count, m_AsyncHandle);
  m_AsyncHandle = rt::Schedule([total = &m_ElementCount, count] { *total += count; }, emission);
}

void ParticleManager::AdvanceTimers() {
  m_TotalTimer += rt::Time::GetDeltaTime();
  m_EmitTimer += rt::Time::GetDeltaTime();
  if (m_Looping && m_TotalTimer >= m_Duration) m_TotalTimer = m_Duration > 0 ? std::fmod(m_TotalTimer, m_Duration) : 0;
}

void ParticleManager::OnDrawGizmosSelected() {
  if (m_Shape != SHAPES::ELLIPSE) return;
  const rt::Transform& place = *GetTransform();
  GizmosHelper::Draw(place.GetPosition(), {place.GetRight(), place.GetUp(), place.GetForward()}, m_Ellipse, 40);
}

}  // namespace Corvane::Particles
