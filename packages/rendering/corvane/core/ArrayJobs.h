#pragma once
#include "engine/math/Matrix.h"
#include "rendering/corvane/core/NativeArrayExtension.h"

namespace rt {
class Mesh;
}

// Bulk work on native arrays, on all cores. What returns a handle borrows its arrays until that is completed; the
// others wait. A returned array is the caller's. "Mad" multiplies every element, then adds to it.
namespace Corvane {

namespace BoundsArrayExtension {
// Leaves the union of all boxes in the first one, and partial unions in the others.
rt::JobHandle MergeAsync(rt::NativeArray<rt::Bounds> boxes, rt::JobHandle dependency = {});
inline void Merge(rt::NativeArray<rt::Bounds> boxes) { MergeAsync(boxes).Complete(); }
}  // namespace BoundsArrayExtension

namespace FloatArrayExtension {
void Mad(rt::NativeArray<float> array, float multiply, float add);
void Initialize(rt::NativeArray<float> array, float value);
// Both ends belong to a range; an empty one gives not-a-number. The variance is that of a whole population.
float Avg(std::span<const float> array, int start, int end);
float Variance(std::span<const float> array, float average, int start, int end);
inline float Variance(std::span<const float> array, int start, int end) {
  return Variance(array, Avg(array, start, end), start, end);
}
inline float Avg(std::span<const float> array) { return Avg(array, 0, std::ssize(array) - 1); }
inline float Variance(std::span<const float> array) { return Variance(array, 0, std::ssize(array) - 1); }
}  // namespace FloatArrayExtension

namespace IntArrayExtension {
void Clear(rt::NativeArray<int> array, int value, bool useJob);
}

namespace Matrix4x4Extension {
void MultiplyPoints(const rt::Matrix4x4& matrix, std::span<rt::Vector3> points, int index, int count);
}

namespace MeshExtension {
enum class VertexAttributeFormat {
  Float32,
  Float16,
  UNorm8,
  SNorm8,
  UNorm16,
  SNorm16,
  UInt8,
  SInt8,
  UInt16,
  SInt16,
  UInt32,
  SInt32
};
inline constexpr int VertexAttributeFormatByteSizes[] = {4, 2, 1, 1, 2, 2, 1, 1, 2, 2, 4, 4};
int ByteSize(VertexAttributeFormat format);
// A mesh without vertices gets the zero box.
void ComputeBounds(std::span<const rt::Ref<rt::Mesh>> meshes, rt::NativeArray<rt::Bounds> boxes);
}  // namespace MeshExtension

namespace Vector2ArrayExtension {
void Mad(rt::NativeArray<rt::Vector2> array, rt::Vector2 multiply, rt::Vector2 add);
// Does not wait: the job's handle takes the place of the dependency.
void Mad(rt::NativeArray<rt::Vector2> array, rt::Vector2 multiply, rt::Vector2 add, rt::JobHandle& dependency);
// Returns the grid cell of each point.
rt::NativeArray<rt::Vector2Int> GetIndices(rt::NativeArray<rt::Vector2> array, float cellSize, rt::Allocator allocator);
// Makes the array `bound`, whose first element will be (min x, min y, max x, max y). An empty slice makes none.
rt::JobHandle ComputeBoundsAsync(rt::NativeSlice<rt::Vector2> points, rt::NativeArray<rt::Vector4>& bound,
                                 const rt::JobHandle& dependency = {});
// An empty slice gives zero.
rt::Vector4 ComputeBounds(rt::NativeSlice<rt::Vector2> points, const rt::JobHandle& dependency = {});
}  // namespace Vector2ArrayExtension

// Asking for the bounds or the cells of no vertices is an ArgumentNullException.
namespace Vector3ArrayExtension {
using Vertices = rt::NativeArray<rt::Vector3>;
rt::JobHandle MadAsync(Vertices array, rt::Vector3 multiply, rt::Vector3 add, const rt::JobHandle& dependency = {});
inline void Mad(Vertices array, rt::Vector3 multiply, rt::Vector3 add) { MadAsync(array, multiply, add).Complete(); }
// Needs exactly one box for every two vertices, rounded up, and leaves the result in the first.
rt::JobHandle GetBoundsAsync(Vertices vertices, rt::NativeArray<rt::Bounds> boxes,
                             const rt::JobHandle& dependency = {});
rt::Bounds GetBounds(Vertices vertices);
// Moves each coordinate by up to `size` either way, alike for equal seeds.
rt::JobHandle JitterAsync(Vertices vertices, uint32_t seed, float size, const rt::JobHandle& dependency = {});
inline void Jitter(Vertices vertices, uint32_t seed, float size) { JitterAsync(vertices, seed, size).Complete(); }
rt::JobHandle GetIndicesAsync(Vertices vertices, rt::NativeArray<rt::Vector3Int> indices, float cellSize,
                              const rt::JobHandle& dependency = {});
rt::NativeArray<rt::Vector3Int> GetIndices(Vertices vertices, float cellSize, rt::Allocator allocator);
}  // namespace Vector3ArrayExtension

namespace Vector4ArrayExtension {
void Mad(rt::NativeArray<rt::Vector4> array, rt::Vector4 multiply, rt::Vector4 add);
}

}  // namespace Corvane
