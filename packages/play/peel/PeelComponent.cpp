#include "play/peel/PeelComponent.h"

namespace App::Main::TinyModule::Peel {

using rt::Matrix4x4;
using rt::Quaternion;
using rt::Vector3;

constexpr float kShortestStep = 0.001f, kRollTolerance = 0.8f;
constexpr float kShortestTurn = 0.25f;  // of the radius

PeelComponent::PeelComponent(const rt::Ref<rt::SceneObject>& go, int32_t division, float minSubArea)
    : m_SourceFilter(go->GetComponent<rt::MeshFilter>()),
      m_SourceMesh(m_SourceFilter->mesh->Clone()),
      m_Division(division),
      m_MinSubArea(minSubArea) {
  m_SourcePeel.Read(m_SourceMesh);
  m_InitArea = m_SourcePeel.GetMeshArea();
  m_SourceFilter->mesh = m_SourceMesh;
}

void PeelComponent::Cull(const Config& config, Payload& payload) {
  if (m_IsDisposed) throw rt::ObjectDisposedException("PeelComponent");
  const auto transform = m_SourceFilter->GetTransform();
  Vector3 center = config.Center, normal = config.Normal;
  if (m_HasPrev) {
    const Vector3 move = transform->InverseTransformPoint(center) - m_PrevLocalCenter;
    payload = {transform->TransformVector(move).Normalized(), true};
    const bool isBackward =
        Dot((center - m_PrevCenter).Normalized(), config.Direction) < std::cos(config.ClampAngle * rt::kDegToRad);
    // The object may have turned under the knife all the same.
    if (isBackward && move.Magnitude() < config.MinInvCullLength)
      std::tie(center, normal) = std::pair(m_PrevCenter, m_PrevNormal);
    if (Distance(transform->InverseTransformPoint(center), m_PrevLocalCenter) < kShortestStep) return;
    if (!Cut(config, center, normal)) return;
  }
  m_PrevCenter = center;
  m_PrevNormal = normal;
  m_PrevLocalCenter = transform->InverseTransformPoint(center);
  if (!std::exchange(m_HasPrev, true)) m_TurnCenter = m_PrevLocalCenter;
}

bool PeelComponent::Cut(const Config& config, Vector3 center, Vector3 normal) {
  const auto transform = m_SourceFilter->GetTransform();
  const Vector3 local = transform->InverseTransformPoint(center), step = local - m_PrevLocalCenter;
  const float radius = config.Radius / std::abs(transform->GetLossyScale().x);
  const SourcePeel::Triangles removed = m_SourcePeel.Cull(local, radius, m_Division);
  if (removed.empty()) {
    // A slow knife may just not have reached the next triangles.
    if (step.Magnitude() < radius) return false;
    Detach();
    return true;
  }
  m_CurLength += step.Magnitude();
  m_SourcePeel.Apply(m_SourceMesh);

  // A finger trembles, so that only some length of its way tells where it goes.
  const Vector3 way = local - m_TurnCenter;
  const bool isLong = way.Magnitude() >= radius * kShortestTurn;
  if (isLong || m_PrevCheckDirections.empty()) m_Heading = way.Normalized();
  const Vector3 forward = transform->TransformVector(m_Heading).Normalized(), view = config.CameraZPlane.normal;
  const Vector3 seen = (forward - view * Dot(view, forward)).Normalized();
  auto turnsFrom = [&](Vector3 earlier) { return Dot(earlier, seen) < std::cos(config.MaxAngle * rt::kDegToRad); };
  if (m_CurLength > config.MaxTotalCullLength || (isLong && std::ranges::any_of(m_PrevCheckDirections, turnsFrom)))
    Detach();
  if (m_IsDisposed) return true;
  if (isLong) {
    m_PrevCheckDirections.push_back(seen);
    m_TurnCenter = local;
  }

  EnsurePiece(config);
  const Quaternion rotation = Quaternion::LookRotation(forward, normal);
  SetSubRotation(rotation);
  const Matrix4x4 toSub =
      Matrix4x4::TRS({0, 0, radius}, rotation.Inverse() * transform->GetRotation(), Vector3::One()) *
      Matrix4x4::TRS(-local, Quaternion::Identity(), Vector3::One());
  m_SubPeel.ApplyTransform(std::exchange(m_PrevToSub, toSub).Inverse());
  m_SubPeel.Append(removed, local, m_Heading, transform->InverseTransformVector(normal).Normalized(), step.Magnitude());
  m_SubPeel.ApplyTransform(toSub);
  if (m_SubPeel.GetMeshArea() > m_MinSubArea)
    m_SubPeel.Apply(m_SubFilter->mesh, radius, config.MaxTotalCullLength, kRollTolerance);
  return true;
}

void PeelComponent::EnsurePiece(const Config& config) {
  if (m_SubFilter) return;
  const auto piece = rt::New<rt::SceneObject>("Sub Peel");
  piece->GetTransform()->SetParent(config.Parent);
  piece->GetTransform()->SetLocalScale(piece->GetTransform()->GetLocalScale() *
                                       m_SourceFilter->GetTransform()->GetLossyScale());
  piece->AddComponent<rt::MeshRenderer>()->SetSharedMaterial(config.PeelMaterial);
  m_SubFilter = piece->AddComponent<rt::MeshFilter>();
  m_SubFilter->mesh = rt::New<rt::Mesh>();
}

void PeelComponent::Detach() {
  if (m_IsDisposed) return;
  rt::Ref<rt::MeshFilter> piece = std::exchange(m_SubFilter, nullptr);
  if (piece && m_SubPeel.GetMeshArea() < m_MinSubArea) rt::Destroy(std::exchange(piece, nullptr)->GetSceneObject());
  m_HasPrev = false;
  m_SubPeel.Clear();
  m_PrevCheckDirections.clear();
  m_CurLength = 0;
  m_PrevToSub = Matrix4x4::Identity();
  if (OnDetach) OnDetach(piece);
}

void PeelComponent::SetSubRotation(Quaternion rotation) const {
  if (m_SubFilter) m_SubFilter->GetTransform()->SetRotation(rotation);
}

void PeelComponent::SetSubPosition(Vector3 position) const {
  if (m_SubFilter) m_SubFilter->GetTransform()->SetPosition(position);
}

void PeelComponent::SetSubScale(Vector3 localScale) const {
  if (m_SubFilter) m_SubFilter->GetTransform()->SetLocalScale(localScale);
}

void PeelComponent::Dispose() {
  m_IsDisposed = true;
  m_SourcePeel.Clear();
  m_SubPeel.Clear();
  m_PrevCheckDirections = {};
}

}  // namespace App::Main::TinyModule::Peel
