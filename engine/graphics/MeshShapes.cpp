/*
 * Builds ready-made meshes: a cube, a quad, a sphere and a triangle that covers the screen. The
 * first three gather positions, normals, texture coordinates and indices in lists, cube and quad
 * through one routine that appends a rectangle. All of them end in the same step, which hands the
 * finished arrays to a new Mesh.
 */
#include "engine/graphics/MeshShapes.h"

namespace rt {

// A side's two axes, left to right and bottom to top as seen from outside.
static void AddSide(Vector3 right, Vector3 up, Vector3 outwards, std::vector<Vector3>& positions,
                    std::vector<Vector3>& normals, std::vector<Vector2>& uvs, std::vector<int>& triangles) {
  // Earlier sides are already in the lists, so corners 0 to 3 count from here: the cube's second
  // side uses vertices 4 to 7.
  int first = static_cast<int>(positions.size());
  for (Vector2 uv : {Vector2{0, 0}, Vector2{0, 1}, Vector2{1, 1}, Vector2{1, 0}}) {
    positions.push_back((right * (uv.x - 0.5f) + up * (uv.y - 0.5f)) + outwards);
    normals.push_back(outwards.Normalized());
    uvs.push_back(uv);
  }
  for (int corner : {0, 1, 2, 0, 2, 3}) triangles.push_back(first + corner);
}

static Ref<Mesh> Make(const char* name, std::span<const Vector3> positions, std::span<const Vector3> normals,
                      std::span<const Vector2> uvs, std::span<const int> triangles) {
  auto mesh = New<Mesh>();
  mesh->SetName(name);
  // Positions go first because they decide the vertex count that the other attributes must match.
  mesh->SetVertices(positions);
  mesh->SetNormals(normals);
  mesh->SetUVs(0, uvs);
  mesh->SetTriangles(triangles);
  return mesh;
}

Ref<Mesh> MakeCube() {
  std::vector<Vector3> positions, normals;
  std::vector<Vector2> uvs;
  std::vector<int> triangles;
  // In a left-handed space up x right points at the onlooker.
  auto side = [&](Vector3 right, Vector3 up) {
    AddSide(right, up, Cross(up, right) * 0.5f, positions, normals, uvs, triangles);
  };
  side({1, 0, 0}, {0, 1, 0});
  side({-1, 0, 0}, {0, 1, 0});
  side({0, 0, 1}, {0, 1, 0});
  side({0, 0, -1}, {0, 1, 0});
  side({1, 0, 0}, {0, 0, 1});
  side({1, 0, 0}, {0, 0, -1});
  return Make("Cube", positions, normals, uvs, triangles);
}

Ref<Mesh> MakeQuad() {
  std::vector<Vector3> positions, normals;
  std::vector<Vector2> uvs;
  std::vector<int> triangles;
  AddSide({1, 0, 0}, {0, 1, 0}, {}, positions, normals, uvs, triangles);
  // With a zero offset AddSide has no direction to take the normals from, so they are replaced
  // here.
  std::fill(normals.begin(), normals.end(), Vector3{0, 0, -1});
  return Make("Quad", positions, normals, uvs, triangles);
}

Ref<Mesh> MakeSphere(int segments) {
  int rows = std::max(segments / 2, 2), columns = std::max(segments, 3);
  std::vector<Vector3> positions, normals;
  std::vector<Vector2> uvs;
  std::vector<int> triangles;
  for (int row = 0; row <= rows; ++row) {
    // The last column repeats the places of the first with u = 1 instead of 0, so the texture
    // closes around the body. 24 segments give 13 * 25 vertices.
    for (int column = 0; column <= columns; ++column) {
      Vector2 uv{static_cast<float>(column) / columns, static_cast<float>(row) / rows};
      float turn = uv.x * 2 * kPi, rise = (uv.y - 0.5f) * kPi;
      Vector3 normal{std::cos(rise) * std::cos(turn), std::sin(rise), std::cos(rise) * std::sin(turn)};
      normals.push_back(normal);
      positions.push_back(normal * 0.5f);
      uvs.push_back(uv);
      if (row == rows || column == columns) continue;
      int corner = row * (columns + 1) + column, above = corner + columns + 1;
      // At a pole a whole row of vertices shares one point, so the triangle with its edge there
      // has no area and is left out.
      if (row > 0) triangles.insert(triangles.end(), {corner, above + 1, corner + 1});
      if (row < rows - 1) triangles.insert(triangles.end(), {corner, above, above + 1});
    }
  }
  return Make("Sphere", positions, normals, uvs, triangles);
}

Ref<Mesh> MakeFullScreenTriangle() {
  // The screen ends at 1, halfway from -1 to 3, and there uv has reached 1 of its 2.
  const Vector3 positions[] = {{-1, -1, 0}, {-1, 3, 0}, {3, -1, 0}};
  const Vector3 normals[] = {{0, 0, -1}, {0, 0, -1}, {0, 0, -1}};
  const Vector2 uvs[] = {{0, 0}, {0, 2}, {2, 0}};
  const int triangle[] = {0, 1, 2};
  return Make("Full Screen", positions, normals, uvs, triangle);
}

}  // namespace rt
