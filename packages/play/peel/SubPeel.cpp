/*
 * Collects the triangles that the cuts remove and bends them into a roll. Append stores them flat,
 * with a control for each cut and the nearest control of each corner; ApplyTransform moves
 * triangles and controls; Apply bends a copy, so the flat strip can go on growing. The indices in
 * m_Nearest stay valid because controls are only added until Clear drops everything.
 */
#include "play/peel/SubPeel.h"

#include "rendering/corvane/core/Core.h"

namespace App::Main::TinyModule::Peel {

using rt::Vector3;

void SubPeel::Append(const SourcePeel::Triangles& vertexDatas, Vector3 controlPoint, Vector3 controlTangent,
                     Vector3 controlNormal, float delta) {
  if (vertexDatas.empty()) return;
  const size_t oldTriangles = m_Triangles.size(), newest = m_Controls.size();
  m_Triangles.insert(m_Triangles.end(), vertexDatas.begin(), vertexDatas.end());
  m_Nearest.resize(m_Triangles.size());
  // Deltas of 0.1, 0.2 and 0.3 leave weights of 0.5, 0.3 and 0: the first delta finds no control
  // to add to.
  for (Control& control : m_Controls) control.weight += delta;
  m_Controls.push_back({controlPoint, controlTangent, controlNormal});
  m_MeshArea += SourcePeel::GetArea(vertexDatas);

  // The old triangles know their nearest among the old controls. A long strip has too many to compare them all anew.
  auto findNearest = [&](int i) {
    for (size_t k = 0; k < 3; ++k) {
      const Vector3 corner = m_Triangles[i][k].Position;
      auto getGap = [&](size_t control) { return (m_Controls[control].point - corner).SqrMagnitude(); };
      size_t& nearest = m_Nearest[i][k];
      // New triangles begin with index 0 from the resize and try all controls; old ones try the
      // newest alone. On a tie the older control stays.
      for (size_t control = size_t(i) < oldTriangles ? newest : 0; control <= newest; ++control)
        if (getGap(control) < getGap(nearest)) nearest = control;
    }
  };
  ::Corvane::Core::ScheduleParallel(findNearest, int(m_Triangles.size())).Complete();
}

void SubPeel::ApplyTransform(const rt::Matrix4x4& mat) {
  auto move = [&](int i) {
    // The normals can stay as they are, since Apply makes new ones from the bent positions.
    for (SourcePeel::VertexData& corner : m_Triangles[i]) corner.Position = mat.MultiplyPoint3x4(corner.Position);
  };
  ::Corvane::Core::ScheduleParallel(move, int(m_Triangles.size())).Complete();
  for (Control& control : m_Controls)
    control = {mat.MultiplyPoint3x4(control.point), mat.MultiplyVector(control.tangent),
               mat.MultiplyVector(control.normal), control.weight};
}

void SubPeel::Apply(const rt::Ref<rt::Mesh>& mesh, float radius, float maxLength, float tolerance) const {
  SourcePeel::Triangles bent = m_Triangles;
  auto bend = [&](int i) {
    std::array<const Control*, 3> controls;
    std::ranges::transform(m_Nearest[i], controls.begin(), [&](size_t control) { return &m_Controls[control]; });
    // Where the way has come round to its beginning, a triangle would be stretched over the whole roll.
    const auto [newest, oldest] = std::ranges::minmax(controls, {}, &Control::weight);
    if (oldest->weight - newest->weight > maxLength * tolerance) controls.fill(newest);
    for (size_t k = 0; k < 3; ++k) {
      SourcePeel::VertexData& corner = bent[i][k];
      const Vector3 offset = corner.Position - controls[k]->point;
      // The way from the newest cut back to this corner. With a radius of 0.1 and a maxLength of
      // 1, 0.157 behind is a quarter turn at a reach of 0.084, so the corner lands near (x, 0,
      // -0.084).
      const float behind = controls[k]->weight - Dot(offset, controls[k]->tangent);
      const float angle = behind / radius, reach = radius * (1 - behind / maxLength);
      corner.Position = {m_Controls.back().point.x - Dot(offset, Cross(controls[k]->normal, controls[k]->tangent)),
                         -reach * std::cos(angle), -reach * std::sin(angle)};
      corner.Normal = corner.Position.Normalized();
    }
  };
  ::Corvane::Core::ScheduleParallel(bend, int(bent.size())).Complete();
  SourcePeel::Write(std::move(bent), mesh);
}

}  // namespace App::Main::TinyModule::Peel
