#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/scene/EditorHooks.h"
#include "rendering/corvane/animation/JobReaders.h"
#include "rendering/corvane/math/Curves.h"

namespace Corvane::Particles {

// A point of the track on its object's parent. Its own first child is the handle of its tangent.
class ParticleTrackPoint : public rt::Behaviour {
  RT_OBJECT(ParticleTrackPoint)
  // Particles are twisted by so many degrees here, times their manager's axis angle speed. They turn about the manager's
  // forward axis: let that point along the path.
  float GetAngle() const { return m_Angle; }
  void SetAngle(float degrees) { m_Angle = degrees; }

 private:
  float m_Angle = 0;
};

// A path in the world for particles to follow: a spline through the points on its object's children.
class ParticleTrack : public rt::Behaviour, public rt::IEditorHooks {
  RT_OBJECT(ParticleTrack)
  ~ParticleTrack() override { DisposeCurves(); }

  // A dynamic track refreshes itself in every frame.
  bool GetIsDynamic() const { return m_IsDynamic; }
  void SetIsDynamic(bool isDynamic) { m_IsDynamic = isDynamic; }
  // Builds the curves anew, and gives each point without a handle one. With fewer than two points they are empty.
  void Refresh();

  // Copies of these are good until the next refresh or disable, which waits for the jobs named to AddReader.
  const Math::InterpolatingArray3D& GetTrack() const { return m_Track; }
  const Math::InterpolatingArray& GetAngleEvaluator() const { return m_AngleEvaluator; }
  void AddReader(const rt::JobHandle& job) { m_Readers.Add(job); }

  void OnDrawGizmos() override;
  void OnDrawGizmosSelected() override;

 protected:
  void OnEnabled() override { Refresh(); }
  void OnFrame() override;
  void OnDisabled() override;

 private:
  void DisposeCurves();
  void DrawOutline() const;

  std::vector<rt::Ref<ParticleTrackPoint>> m_Points;
  Math::InterpolatingArray3D m_Track;
  Math::InterpolatingArray m_AngleEvaluator;
  bool m_IsDynamic = true;
  JobReaders m_Readers;
};

}  // namespace Corvane::Particles
