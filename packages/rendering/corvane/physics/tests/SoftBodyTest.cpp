/*
 * Lets deformed bodies run for many steps and checks that they return to rest or at least stay
 * near it. The 3D tests call the phases by hand, while the 2D tests schedule Solve and Apply,
 * mostly as one long chain that is completed before the vertices are read. Deformations are
 * applied after Initialize, so that the shape at rest is the undeformed one.
 */
#include "rendering/corvane/physics/SoftBody.h"

#include <gtest/gtest.h>

#include "rendering/corvane/mesh/TrianglulationMesh.h"
#include "rendering/corvane/physics/SoftBody2D.h"

namespace Corvane::Physics {
namespace {

constexpr float kStep = 1 / 60.f;

// The caller has to dispose the returned body. The pinned corner lies at y = 0, so the squeeze
// leaves it in place.
SoftBody MakeSqueezedOctahedron() {
  std::vector<rt::Vector3> corners{{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  std::vector faces{0, 2, 4, 2, 1, 4, 1, 3, 4, 3, 0, 4, 2, 0, 5, 1, 2, 5, 3, 1, 5, 0, 3, 5};
  rt::ScopedArray vertices(rt::NativeArray<rt::Vector3>(corners, rt::Allocator::Temp));
  rt::ScopedArray indices(rt::NativeArray<int>(faces, rt::Allocator::Temp));
  Shape::TetrahedronMesh mesh(vertices, indices, 2, 0);
  SoftBody body;
  body.Initialize(mesh);
  // The body has its own copy by now.
  mesh.Dispose();
  body.isFixed[0] = 1;
  for (auto& vertex : body.mesh.vertices) vertex.y *= 0.6f;
  return body;
}

// Damping could hide a gain of energy, so the body also runs without.
TEST(SoftBody, ASqueezedOneReturnsToItsShapeAndGainsNoEnergy) {
  for (float damping : {0.f, 0.1f}) {
    SCOPED_TRACE(damping);
    SoftBody body = MakeSqueezedOctahedron();
    // A body without tetrahedra would pass the checks below without being tested.
    ASSERT_GE(body.mesh.GetNumTetrahedrons(), 4);
    body.damping = damping;
    float earlier = INFINITY;
    for (int period = 0; period < 4; ++period) {
      float motion = 0;
      for (int step = 0; step < 40; ++step) {
        body.MoveVertices(kStep);
        body.SolveTetrahedronEdges(kStep);
        body.SolveTetrahedronVolumes(kStep);
        body.UpdateVertices(kStep);
        for (auto velocity : body.velocities) motion += velocity.SqrMagnitude();
      }
      // Motion is summed over 40 steps, because energy swings between speed and strain within a
      // shorter time. The small allowance is for rounding once the body is nearly still.
      EXPECT_LT(motion, earlier * 1.01f + 1e-4f);
      earlier = motion;
    }
    for (int e = 0; e < body.mesh.GetNumEdges(); ++e)
      EXPECT_NEAR(body.mesh.GetEdgeLength(e), body.tetrahedronEdgeLengths[e], 0.01);
    // Exact equality is right here, since a pinned vertex has weight 0 and is not moved.
    EXPECT_EQ(body.mesh.vertices[0], body.originVertices[0]);
    body.Dispose();
  }
}

TEST(SoftBody, OneThatIsCaughtInItsFallAndLetGoStartsFromRest) {
  SoftBody body = MakeSqueezedOctahedron();
  // The passes are free, caught and let go. The second sets a speed of -10, which UpdateVertices
  // must clear while the vertices are pinned; otherwise the third would carry it on. The solvers
  // are left out, so the squeezed shape adds no motion of its own.
  for (int fixed : {0, 1, 0}) {
    std::ranges::fill(body.isFixed, fixed);
    std::ranges::fill(body.velocities, fixed ? rt::Vector3{0, -10, 0} : body.velocities[0]);
    body.MoveVertices(kStep);
    body.UpdateVertices(kStep);
  }
  for (auto velocity : body.velocities) EXPECT_LT(velocity.Magnitude(), 1e-3);
  body.Dispose();
}

TEST(SoftBody2D, ASqueezedOutlineSettlesBack) {
  Shape::TrianglulationMesh mesh(std::vector<rt::Vector2>{{0, 0}, {2, 0}, {2.5f, 1}, {1, 2}, {-0.5f, 1.2f}});
  mesh.Subdivide(0.5f);
  std::vector<rt::Vector2> vertices;
  std::vector<int> indices;
  mesh.GetVertices(vertices);
  mesh.GetIndices(indices);
  SoftBody2D body;
  body.Initialize(vertices, indices);
  // A flat mesh without holes has vertices + triangles - 1 edges: a pentagon of 3 triangles has 5
  // + 3 - 1 = 7. A shared edge stored twice would break this.
  EXPECT_EQ(body.edgeLengths.size(), vertices.size() + indices.size() / 3 - 1);
  body.originCompilance = body.edgeCompilance = body.areaCompilance = 0.05f;
  body.damping = 0.1f;
  for (auto& vertex : body.vertices) vertex.y *= 0.7f;
  rt::JobHandle steps;
  // Each step depends on the one before, so the whole run is scheduled without waiting.
  for (int step = 0; step < 300; ++step) steps = body.Apply(kStep, body.Solve(kStep, steps));
  steps.Complete();
  for (int i = 0; i < body.vertices.GetLength(); ++i) EXPECT_LT(Distance(body.vertices[i], vertices[i]), 1e-3);
  body.Dispose();
}

// Stiff and fine bodies would fly apart, if a step did not bear in mind how stiff all of it is together.
TEST(SoftBody2D, OnePushedALittleMovesNoFurtherThanItWasPushed) {
  constexpr float kPush = 0.02f;
  // The loops make 4 * 2 * 3 * 2 * 2 = 96 bodies, from coarse and soft to fine and stiff.
  for (int corners : {4, 5, 10, 16})
    for (int finer : {0, 1})
      for (float damping : {0.f, 0.05f, 0.2f})
        for (float edge : {0.001f, 1.f})
          for (float area : {0.001f, 1.f}) {
            SCOPED_TRACE(fmt::format("{} corners, finer {}, damping {}, edge {}, area {}", corners, finer, damping, edge, area));
            std::vector<rt::Vector2> vertices;
            for (int i = 0; i < corners; ++i)
              vertices.push_back(rt::Vector2{std::cos(2 * rt::kPi * i / corners), std::sin(2 * rt::kPi * i / corners)} * 2);
            Shape::TrianglulationMesh mesh(vertices);
            for (int i = 0; i < finer; ++i) mesh.Subdivide(0.01f);
            std::vector<int> indices;
            // The final comparison needs the mesh's own points, including those that Subdivide
            // adds.
            mesh.GetVertices(vertices);
            mesh.GetIndices(indices);
            SoftBody2D body;
            body.Initialize(vertices, indices);
            body.originCompilance = 0.001f;
            body.edgeCompilance = edge;
            body.areaCompilance = area;
            body.damping = damping;
            // A body that was held as a whole is judged anew when it is let go.
            std::ranges::fill(body.dynamicWeights, 0);
            // With weights of 0 nothing responds, so the stiffness estimate stays unset and the
            // next step has to make it in full.
            body.Apply(kStep, body.Solve(kStep)).Complete();
            std::ranges::fill(body.dynamicWeights, 1);
            body.vertices[0].x += kPush;
            rt::JobHandle steps;
            for (int step = 0; step < 400; ++step) steps = body.Apply(kStep, body.Solve(kStep, steps));
            steps.Complete();
            for (int i = 0; i < body.vertices.GetLength(); ++i)
              EXPECT_LT(Distance(body.vertices[i], vertices[i]), kPush * 1.5f);
            body.Dispose();
          }
}

// A container with its usual settings.
TEST(SoftBody2D, HoldsTogetherWithoutDamping) {
  std::vector<rt::Vector2> vertices;
  for (int i = 0; i < 16; ++i)
    vertices.push_back(rt::Vector2{std::cos(2 * rt::kPi * i / 16), std::sin(2 * rt::kPi * i / 16)} * 2);
  Shape::TrianglulationMesh mesh(vertices);
  mesh.Subdivide(0.01f);
  std::vector<int> indices;
  mesh.GetVertices(vertices);
  mesh.GetIndices(indices);
  SoftBody2D body;
  body.Initialize(vertices, indices);
  // At 60 steps a second, a compliance of 1 adds 3600 to the weights an edge divides by, and 0.001
  // adds only 3.6. So the edges are soft while areas and origins are stiff.
  body.edgeCompilance = 1;
  body.originCompilance = body.areaCompilance = 0.001f;
  body.vertices[0].x += 0.02f;
  // The run lasts 20 seconds, long enough for a slow gain of energy to show. Damping is left at 0,
  // though Apply still uses its least value.
  for (int step = 0; step < 1200; ++step) body.Apply(kStep, body.Solve(kStep)).Complete();
  for (int i = 0; i < body.vertices.GetLength(); ++i) EXPECT_LT(Distance(body.vertices[i], vertices[i]), 0.1f);
  body.Dispose();
}

}  // namespace
}  // namespace Corvane::Physics
