#pragma once
#include "engine/math/SeededRandom.h"
#include "rendering/corvane/animation/ParticleElement.h"
#include "rendering/corvane/animation/ParticleTrack.h"

namespace Corvane::Particles {

struct Basic;

// Sends out particles from a point or an ellipse, along its forward axis or a track, and ages them in jobs. They stay
// in the space of its object. A ParticleRenderer on the same object draws them. Main thread only.
class ParticleManager : public rt::Behaviour, public rt::IEditorHooks {
  RT_OBJECT(ParticleManager)
  enum class ALIGNMENTS { LOCAL, VELOCITY };
  enum class SHAPES { POINT, ELLIPSE };
  enum class STATES { PLAYING, PAUSING, STOPPING };

  // These do nothing while the component is disabled. Play starts the timers anew; Stop removes all particles.
  void Play();
  void Pause();
  void Stop();
  // The curves over a particle's life and the gradient are read again at the next step.
  void SetDirty() { m_IsDirty = true; }

  // Waits for the jobs that move the particles, and for those that read them.
  void Complete();
  // These wait as well. The particles stand in the order of their birth, and are good until the manager's next step,
  // Stop or disable, each of which waits for the jobs named to AddReader.
  std::span<const ParticleElement> GetElements();
  int GetElementCount() { return int(GetElements().size()); }
  void AddReader(const rt::JobHandle& job) { m_Readers.Add(job); }

  // One round of emission takes so many seconds; the rate curve runs from 0 to 1 across it.
  float GetDuration() const { return m_Duration; }
  void SetDuration(float seconds) { m_Duration = std::max(seconds, 0.0f); }
  bool GetLooping() const { return m_Looping; }
  void SetLooping(bool looping) { m_Looping = looping; }
  float GetRateOverTime() const { return m_RateOverTime; }
  void SetRateOverTime(float perSecond) { m_RateOverTime = std::max(perSecond, 0.0f); }
  rt::AnimationCurve& GetRateCurve() { return m_RateCurve; }
  int GetMaximumParticles() const { return m_MaximumParticles; }
  void SetMaximumParticles(int count) { m_MaximumParticles = std::max(count, 0); }
  SHAPES GetShape() const { return m_Shape; }
  void SetShape(SHAPES shape) { m_Shape = shape; }

  // Each particle draws its life time, size and rotation between these at birth.
  float GetMinimumLiftTime() const { return m_MinimumLifeTime; }
  void SetMinimumLiftTime(float seconds) { m_MinimumLifeTime = std::max(seconds, 0.0f); }
  float GetMaximumLiftTime() const { return m_MaximumLiftTime; }
  void SetMaximumLiftTime(float seconds) { m_MaximumLiftTime = std::max(seconds, 0.0f); }
  rt::Vector3 GetMinimumSize() const { return m_MinimumSize; }
  void SetMinimumSize(rt::Vector3 size) { m_MinimumSize = size; }
  rt::Vector3 GetMaximumSize() const { return m_MaximumSize; }
  void SetMaximumSize(rt::Vector3 size) { m_MaximumSize = size; }
  rt::Vector3 GetMinimumEulerAngles() const { return m_MinimumEulerAngles; }
  void SetMinimumEulerAngles(rt::Vector3 degrees) { m_MinimumEulerAngles = degrees; }
  rt::Vector3 GetMaximumEulerAngles() const { return m_MaximumEulerAngles; }
  void SetMaximumEulerAngles(rt::Vector3 degrees) { m_MaximumEulerAngles = degrees; }
  float GetSpeed() const { return m_Speed; }
  void SetSpeed(float speed) { m_Speed = std::max(speed, 0.0f); }

  // These run from 0 to 1 across a particle's life. Call SetDirty after changing them.
  rt::AnimationCurve& GetSpeedCurve() { return m_SpeedCurve; }
  rt::AnimationCurve& GetSizeCurve() { return m_SizeCurve; }
  const rt::Ref<rt::Gradient>& GetBaseGradient() const { return m_BaseGradient; }

  // It multiplies the angles of the track's points.
  float GetAxisAngleSpeed() const { return m_AxisAngleSpeed; }
  void SetAxisAngleSpeed(float factor) { m_AxisAngleSpeed = factor; }
  // With VELOCITY they look where they fly, and lie on their side: the Euler angles (0, 0, -90) turn them upright.
  ALIGNMENTS GetAlignment() const { return m_Alignment; }
  void SetAlignment(ALIGNMENTS alignment) { m_Alignment = alignment; }

  void OnValidate() override { SetDirty(); }
  void OnDrawGizmosSelected() override;

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnFrame() override;
  void OnDisabled() override;

 private:
  void ReadCurves();
  void DisposeCurves();
  int ComputeEmitCount(int alive);
  Basic CreateBasic();
  void RefreshParticles(int count, const Basic& basic);
  void Emit(int count, const Basic& basic);
  void AdvanceTimers();

  float m_Duration = 5;
  bool m_Looping = true;
  float m_MinimumLifeTime = 1, m_MaximumLiftTime = 1, m_RateOverTime = 5;
  rt::AnimationCurve m_RateCurve = rt::AnimationCurve::Constant(0, 1, 1);
  float m_Speed = 1;
  rt::AnimationCurve m_SpeedCurve = m_RateCurve;
  rt::Vector3 m_MinimumSize{1, 1, 1}, m_MaximumSize{1, 1, 1}, m_MinimumEulerAngles, m_MaximumEulerAngles;
  rt::AnimationCurve m_SizeCurve = m_RateCurve;
  float m_AxisAngleSpeed = 0;
  rt::AnimationCurve m_DensityCurve = m_RateCurve;
  rt::Ref<rt::Gradient> m_BaseGradient = rt::New<rt::Gradient>();
  int m_MaximumParticles = 1000;
  ALIGNMENTS m_Alignment = ALIGNMENTS::LOCAL;
  SHAPES m_Shape = SHAPES::POINT;
  Math::Ellipse m_Ellipse = Math::Ellipse::identity;
  rt::Ref<ParticleTrack> m_Track;

  float m_TotalTimer = 0, m_EmitTimer = 0;
  STATES m_State = STATES::PLAYING;
  bool m_IsDirty = true;

  // While m_AsyncHandle runs, these belong to its jobs. The two arrays change places in every step.
  std::array<rt::SeededRandom, rt::kMaxJobThreads> m_Randoms;
  std::vector<ParticleElement> m_PreviousElements, m_Elements;
  int m_ElementCount = 0;
  Math::HermiteSingle m_SizeEvaluator, m_SpeedEvaluator, m_DensityEvaluator;
  Math::ColorGradient m_ColorEvaluator;
  rt::JobHandle m_AsyncHandle;
  JobReaders m_Readers;
};
RT_ENUM(ParticleManager::ALIGNMENTS, LOCAL, VELOCITY)
RT_ENUM(ParticleManager::SHAPES, POINT, ELLIPSE)

}  // namespace Corvane::Particles
