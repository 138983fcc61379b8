/*
 * Draws a rope anew in every late frame, either as a line through its segments or as a tube. The
 * tube passes through a chain of steps that hand their results on in member vectors: ring centres
 * are sampled along the rope, a travelling frame sets a ring of vertices around each, and Commit
 * loads them into the mesh. Points are worked out in world space, so the holder is first brought
 * to the origin as far as its parents allow. Triangles are built again only when the number of
 * faces or rings changes.
 */
#include "play/rope/RopeDrawers.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::Rope {

RT_CLASS(VerletRopeLineDrawer, RT_BASES(rt::Behaviour), RT_MARK(rt::ExecutionOrder, "30000"), RT_FIELD(rope),
         RT_FIELD(holder));
RT_CLASS(VerletRopeMeshDrawer, RT_BASES(rt::Behaviour), RT_MARK(rt::ExecutionOrder, "30000"), RT_FIELD(rope),
         RT_FIELD(holder), RT_FIELD(ropeMaterial), RT_FIELD(ropeSectionMaterial), RT_FIELD(segFaces), RT_FIELD(radius),
         RT_FIELD(UVFill), RT_FIELD(reverseFill), RT_FIELD(length), RT_FIELD(resolution), RT_FIELD(startPoint),
         RT_FIELD(endPoint), RT_FIELD(isOnlyApplyStartRotation), RT_FIELD(isOnlyApplyEndRotation));

namespace {

// Serves as a distance in AreApart and as a share of the rope in CollectRingCenters.
constexpr float kSamePlace = 0.01f;
constexpr float kFinestResolution = 65536;  // Much smaller steps would no longer add up to the rope's end.

// Adds up the distances along the axes, so 0.004 on each of the three makes 0.012 and counts as
// apart.
bool AreApart(rt::Vector3 a, rt::Vector3 b) {
  return std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.z - b.z) > kSamePlace;
}

// A rope of one segment has no direction to draw in. Only the object's activity counts here, not
// whether the rope component is enabled.
bool IsVisible(const rt::Ref<VerletRope>& rope) {
  return rope && rope->segmentLength > 1 && rope->GetSceneObject()->GetActiveInHierarchy();
}

void ResetPlacement(rt::SceneObject& holder) {
  rt::Transform& transform = *holder.GetTransform();
  transform.SetPositionAndRotation({}, rt::Quaternion::Identity());
  // With its own scale at one, the lossy scale below is that of the parents alone. A parent scale
  // of 2 then gives a local scale of 0.5. If an axis is zero, the scale stays at one, as there is
  // no inverse.
  transform.SetLocalScale(rt::Vector3::One());
  // It may hang on a figure that has been made larger or smaller.
  const rt::Vector3 scale = transform.GetLossyScale();
  if (scale.x * scale.y * scale.z != 0) transform.SetLocalScale({1 / scale.x, 1 / scale.y, 1 / scale.z});
}

}  // namespace

// A copy's holder has come with what the original has drawn. So has that of the other drawer.
void VerletRopeLineDrawer::OnCreated() {
  if (holder) _lr = holder->GetComponent<rt::LineRenderer>();
  Erase();
}

void VerletRopeLineDrawer::OnLateFrame() {
  if (!IsVisible(rope)) return Erase();
  // The renderer is fetched when there is first something to draw, so a visible rope needs its
  // holder to be set.
  if (!_lr) _lr = holder->GetOrAddComponent<rt::LineRenderer>();
  _lr->useWorldSpace = true;
  _lr->positions.clear();
  for (int i = 0; i < rope->segmentLength; ++i) _lr->positions.push_back(rope->GetPositionByIndex(i));
}

// Switching off only the component leaves the last line standing; it goes when the object is
// hidden.
void VerletRopeLineDrawer::OnDisabled() {
  if (!GetSceneObject()->GetActiveInHierarchy()) Erase();
}

void VerletRopeLineDrawer::Erase() {
  if (_lr) _lr->positions.clear();
}

// Four faces give (1, 0), (0, 1), (-1, 0), (0, -1) and (1, 0) again. The axes start out facing +z,
// which BuildRings relies on for the start rotation.
void CurveFrame::Reset(int faces) {
  vertices.clear();
  for (int i = 0; i <= faces; ++i) {
    float angle = 2 * rt::kPi * float(i) / float(faces);
    vertices.push_back({std::cos(angle), std::sin(angle)});
  }
  position = {};
  tangent = {0, 0, 1};
  normal = {0, 1, 0};
  binormal = {-1, 0, 0};
}

// The new direction halves the bend: arriving along +x and leaving along +y gives (1, 1, 0). At
// either end of the rope the caller passes the centre twice, so that only one direction counts.
// The shortest turn from the old tangent carries the axes along, which keeps them from twisting.
void CurveFrame::Transport(rt::Vector3 previous, rt::Vector3 center, rt::Vector3 next) {
  rt::Vector3 way = (next - center).Normalized() + (center - previous).Normalized();
  if (way.Normalized() == rt::Vector3()) way = tangent;  // The rope folds back there.
  MoveTo(center, way, rt::Quaternion::FromTo(tangent, way));
}

// The turn is applied to the axes as they stand, so each ring builds on the one before.
void CurveFrame::MoveTo(rt::Vector3 center, rt::Vector3 way, rt::Quaternion turn) {
  position = center;
  tangent = way;
  normal = turn * normal;
  binormal = turn * binormal;
}

void VerletRopeMeshDrawer::OnCreated() {
  if (holder) _meshFilter = holder->GetComponent<rt::MeshFilter>();
  // On a copy, the filter still points to the original's mesh, which must be neither shown nor
  // changed from here.
  if (_meshFilter) _meshFilter->mesh = nullptr;
}

void VerletRopeMeshDrawer::OnLateFrame() {
  const bool isVisible = IsVisible(rope);
  if (isVisible) PrepareComponents();
  // Written so that a resolution or length of NaN erases the tube too.
  if (!(isVisible && resolution >= 1 && length > 0)) return Erase();
  CollectRingCenters(rt::Clamp01(length));
  BuildRings();
  Commit();
}

void VerletRopeMeshDrawer::OnDisabled() {
  if (!GetSceneObject()->GetActiveInHierarchy()) Erase();
}

void VerletRopeMeshDrawer::Erase() {
  // Clears only a mesh that has something in it. The zeroed pair makes the next Commit build the
  // triangles again.
  if (_mesh && std::exchange(_built, {}) != std::pair(0, 0)) _mesh->Clear();
}

void VerletRopeMeshDrawer::PrepareComponents() {
  // Repeated in each frame, since the parents may have moved or changed their scale.
  ResetPlacement(*holder);
  if (!_mesh) {
    _mesh = rt::New<rt::Mesh>();
    _mesh->SetName("verletRopeMesh");
    _built = {};
  }
  if (!_meshFilter) _meshFilter = holder->GetOrAddComponent<rt::MeshFilter>();
  _meshFilter->mesh = _mesh;
  if (!_meshRenderer) {
    _meshRenderer = holder->GetOrAddComponent<rt::MeshRenderer>();
    _givenMaterials = {};
  }
  const std::pair materials(ropeMaterial, ropeSectionMaterial);
  // Materials are handed over only when one of the two fields has changed. The first goes with the
  // tube, the second with the caps.
  if (std::exchange(_givenMaterials, materials) != materials)
    _meshRenderer->SetSharedMaterials({ropeMaterial, ropeSectionMaterial});
}

// Fills two lists in step: a centre and its texture coordinate for each ring.
void VerletRopeMeshDrawer::CollectRingCenters(float share) {
  _ropePoints.clear();
  _yFills.clear();
  auto add = [&](rt::Vector3 center, float along) {
    _ropePoints.push_back(center);
    _yFills.push_back(reverseFill ? share - along : along);
  };
  const rt::Vector3 first = rope->GetPositionByIndex(0), last = rope->GetPosition(share);
  // A transform that is already at the rope's end would add a second ring in the same place. The
  // end point also needs the whole rope to be drawn.
  _useStartPoint = startPoint && AreApart(startPoint->GetPosition(), first);
  _useEndPoint = endPoint && share >= 1 && AreApart(endPoint->GetPosition(), last);

  if (_useStartPoint) add(startPoint->GetPosition(), 0);
  add(first, 0);
  // With a resolution of 5 and a share of 0.5 the step is 0.2: rings come at 0, 0.2 and 0.4, and
  // the remaining 0.1 earns one more at 0.5. A rest below 0.01 gets none.
  const float step = 1 / std::min(resolution, kFinestResolution);
  float reached = 0;
  for (; reached + step < share; reached += step) add(rope->GetPosition(reached + step), reached + step);
  if (share - reached >= kSamePlace) add(last, share);
  if (_useEndPoint) add(endPoint->GetPosition(), share);
}

void VerletRopeMeshDrawer::BuildRings() {
  _verticies.clear();
  _normals.clear();
  _tangents.clear();
  _uvs.clear();
  _frame.Reset(segFaces);
  const int last = static_cast<int>(_ropePoints.size()) - 1;
  for (int ring = 0; ring <= last; ++ring) {
    // Ring 0 finds the axes as Reset left them, so the transform's full rotation can be applied.
    // The last ring has axes that are already turned and only needs the way from its tangent to
    // the new one.
    if (ring == 0 && _useStartPoint && isOnlyApplyStartRotation)
      _frame.MoveTo(startPoint->GetPosition(), startPoint->GetForward(), startPoint->GetRotation());
    else if (ring == last && _useEndPoint && isOnlyApplyEndRotation)
      _frame.MoveTo(endPoint->GetPosition(), endPoint->GetForward(),
                    rt::Quaternion::FromTo(_frame.tangent, endPoint->GetForward()));  // It does not wring the tube.
    else
      _frame.Transport(_ropePoints[std::max(ring - 1, 0)], _ropePoints[ring], _ropePoints[std::min(ring + 1, last)]);
    // The repeated last point of the circle is not used; BuildTriangles closes the ring by going
    // back to its first vertex.
    for (int j = 0; j < segFaces; ++j) {
      rt::Vector3 offset = (_frame.normal * _frame.vertices[j].x + _frame.binormal * _frame.vertices[j].y) * radius;
      rt::Vector3 around = Cross(_frame.tangent, offset);
      _verticies.push_back(_frame.position + offset);
      _normals.push_back(offset);
      _tangents.push_back({around.x, around.y, around.z, 1});
      // With 6 faces the first coordinate runs from 0 to 5/6. The second is kept from falling
      // below zero.
      _uvs.push_back({float(j) / float(segFaces), UVFill * std::max(_yFills[ring], 0.0f)});
    }
  }
}

void VerletRopeMeshDrawer::Commit() {
  const std::pair topology(segFaces, static_cast<int>(_ropePoints.size()));
  const bool isNew = std::exchange(_built, topology) != topology;
  // The old triangles may point to vertices that the new lists no longer have. Clearing before the
  // check below also removes the tube when the faces drop under three.
  if (isNew) _mesh->Clear();
  if (segFaces <= 2) return;
  // Has to come before the vertices and bounds are set, as the mesh takes both in the holder's
  // space.
  MoveIntoHolder();
  _mesh->SetVertices(_verticies);
  _mesh->SetNormals(_normals);
  _mesh->SetTangents(_tangents);
  _mesh->SetUVs(0, _uvs);
  rt::Bounds bounds{_verticies[0], {}};  // The mesh would copy its vertices to find them.
  for (rt::Vector3 vertex : _verticies) bounds.Encapsulate(vertex);
  _mesh->SetBounds(bounds);
  if (isNew) BuildTriangles(topology.first, topology.second);
}

// Below a figure that is both stretched and turned, the holder keeps a slant that no placement of its own takes away.
void VerletRopeMeshDrawer::MoveIntoHolder() {
  const rt::Matrix4x4& toWorld = holder->GetTransform()->GetLocalToWorldMatrix();
  if (toWorld == rt::Matrix4x4::Identity()) return;
  // Normals need the inverse transpose of the matrix that moves the points, and that is the
  // transpose of toWorld. If the holder doubles x, points have their x halved and normals have it
  // doubled.
  const rt::Matrix4x4 toHolder = toWorld.Inverse(), forNormals = toWorld.Transposed();
  for (rt::Vector3& vertex : _verticies) vertex = toHolder.MultiplyPoint3x4(vertex);
  for (rt::Vector3& normal : _normals) normal = forNormals.MultiplyVector(normal);
  for (rt::Vector4& tangent : _tangents) {
    const rt::Vector3 way = toHolder.MultiplyVector(tangent.XYZ());
    tangent = {way.x, way.y, way.z, tangent.w};
  }
}

void VerletRopeMeshDrawer::BuildTriangles(int faces, int rings) {
  std::vector<int> tube, caps;
  // The index of the last ring's first vertex. With a single ring it is 0 and no tube is made.
  const int end = (rings - 1) * faces;
  for (int ring = 0; ring < end; ring += faces) {
    for (int j = 0; j < faces; ++j) {
      // The remainder joins the last face to the first: with 6 faces, j = 5 goes back to 0.
      int a = ring + j, b = ring + (j + 1) % faces;
      tube.insert(tube.end(), {a, b, a + faces, a + faces, b, b + faces});
    }
  }
  // Each cap is a fan from its ring's first vertex, 4 triangles for 6 faces. The two run in
  // opposite order so that they face opposite ways. They share the tube's vertices and so its
  // normals.
  for (int i = 2; i < faces; ++i) caps.insert(caps.end(), {0, i, i - 1});
  for (int i = 2; i < faces; ++i) caps.insert(caps.end(), {end, end + i - 1, end + i});
  _mesh->SetSubMeshCount(2);
  _mesh->SetTriangles(tube, 0);
  _mesh->SetTriangles(caps, 1);
}

}  // namespace Kestrum::Nimbo::Rope
