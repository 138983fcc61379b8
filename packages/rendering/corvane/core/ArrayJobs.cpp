#include "rendering/corvane/core/ArrayJobs.h"

#include "engine/graphics/Mesh.h"
#include "rendering/corvane/core/VectorExtensions.h"
#include "rendering/corvane/core/Volumes.h"

namespace Corvane {
namespace {

constexpr auto kUninitialized = rt::NativeArrayOptions::UninitializedMemory;
constexpr int kMostBoxesForOneJob = 17;

template <class T>
struct MadJob {
  rt::NativeArray<T> array;
  T multiply, add;
  void Execute(int i) const { array.data()[i] = array.data()[i] * multiply + add; }
};

template <class J>
void RunInlineIfShort(J job, int count) {
  Core::ComputeInnerloopBatchCount(count) < 2 ? rt::RunInline(job, count) : Core::RunParallel(job, count);
}

rt::Bounds Union(const rt::Bounds& a, const rt::Bounds& b) {
  return Math::Box3D::Merge(Math::Box3D(a), Math::Box3D(b));
}

// Both are (min x, min y, max x, max y).
rt::Vector4 Union(rt::Vector4 a, rt::Vector4 b) {
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.z, b.z), std::max(a.w, b.w)};
}

template <class T>
rt::JobHandle UniteIntoFirst(rt::NativeArray<T> boxes, int count, const rt::JobHandle& dependency) {
  auto unite = [=] {
    for (int i = 1; i < count; ++i) boxes[0] = Union(boxes[0], boxes[i]);
  };
  return rt::Schedule(unite, dependency);
}

rt::Vector4 BoundGroup(rt::NativeSlice<rt::Vector2> points, int begin, int end) {
  auto boxOf = [](rt::Vector2 p) { return rt::Vector4{p.x, p.y, p.x, p.y}; };
  rt::Vector4 bound = boxOf(points[begin]);
  // Dense points go four at a time through the processor's vector registers.
  if (points.GetStride() == sizeof(rt::Vector2)) {
    using Lanes = float __attribute__((vector_size(32)));
    Lanes low{bound.x, bound.y, bound.x, bound.y, bound.x, bound.y, bound.x, bound.y}, high = low, next;
    for (; end - begin >= 4; begin += 4) {
      std::memcpy(&next, points.GetPointer() + begin, sizeof(next));
      low = next < low ? next : low;
      high = next > high ? next : high;
    }
    for (int i = 0; i < 8; i += 2) bound = Union(bound, {low[i], low[i + 1], high[i], high[i + 1]});
  }
  for (; begin < end; ++begin) bound = Union(bound, boxOf(points[begin]));
  return bound;
}

float MeanOf(std::span<const float> array, int start, int end, auto term) {
  if (end < start) return NAN;
  rt::CheckRange(start, int64_t{end} - start + 1, array.size());
  float sum = 0;
  for (int i = start; i <= end; ++i) sum += term(array[i]);
  return sum / (end - start + 1);
}

}  // namespace

rt::JobHandle BoundsArrayExtension::MergeAsync(rt::NativeArray<rt::Bounds> boxes, rt::JobHandle dependency) {
  int count = boxes.GetLength();
  if (count == 0) return dependency;
  for (; count > kMostBoxesForOneJob; count /= 2) {
    auto mergeHalves = [boxes, stride = count / 2, warpLast = count % 2 == 1](int i) {
      boxes[i] = Union(boxes[i], boxes[i + stride]);
      if (i == 0 && warpLast) boxes[0] = Union(boxes[0], boxes[2 * stride]);
    };
    dependency = Core::ScheduleParallel(mergeHalves, count / 2, dependency);
  }
  return UniteIntoFirst(boxes, count, dependency);
}

void FloatArrayExtension::Mad(rt::NativeArray<float> array, float multiply, float add) {
  Core::RunParallel(MadJob<float>{array, multiply, add}, array.GetLength());
}
void FloatArrayExtension::Initialize(rt::NativeArray<float> array, float value) {
  NativeArrayExtension::SetValuesAsync(array, 0, array.GetLength(), value).Complete();
}
float FloatArrayExtension::Avg(std::span<const float> array, int start, int end) {
  return MeanOf(array, start, end, std::identity());
}
float FloatArrayExtension::Variance(std::span<const float> array, float average, int start, int end) {
  return MeanOf(array, start, end, [=](float value) { return (value - average) * (value - average); });
}

void IntArrayExtension::Clear(rt::NativeArray<int> array, int value, bool useJob) {
  if (useJob) return NativeArrayExtension::SetValuesAsync(array, 0, array.GetLength(), value).Complete();
  std::ranges::fill(array, value);
}

void Matrix4x4Extension::MultiplyPoints(const rt::Matrix4x4& matrix, std::span<rt::Vector3> points, int index,
                                        int count) {
  rt::CheckRange(index, count, points.size());
  auto move = [matrix, first = points.data() + index](int i) { first[i] = matrix.MultiplyPoint3x4(first[i]); };
  count < 8 * ApplicationInfo::GetProcessorCount() ? rt::RunInline(move, count) : Core::RunParallel(move, count);
}

int MeshExtension::ByteSize(VertexAttributeFormat format) {
  rt::CheckRange(static_cast<int>(format), 1, std::size(VertexAttributeFormatByteSizes));
  return VertexAttributeFormatByteSizes[static_cast<int>(format)];
}

void MeshExtension::ComputeBounds(std::span<const rt::Ref<rt::Mesh>> meshes, rt::NativeArray<rt::Bounds> boxes) {
  auto bound = [=](int i) {
    std::vector<rt::Vector3> vertices = meshes[i]->GetVertices();
    Math::Box3D box = vertices.empty() ? Math::Box3D() : Math::Box3D(vertices[0], vertices[0]);
    for (rt::Vector3 vertex : vertices) box.Merge({vertex, vertex});
    boxes[i] = box;
  };
  Core::RunParallel(bound, static_cast<int>(std::min(meshes.size(), boxes.size())));
}

void Vector2ArrayExtension::Mad(rt::NativeArray<rt::Vector2> array, rt::Vector2 multiply, rt::Vector2 add) {
  RunInlineIfShort(MadJob<rt::Vector2>{array, multiply, add}, array.GetLength());
}
void Vector2ArrayExtension::Mad(rt::NativeArray<rt::Vector2> array, rt::Vector2 multiply, rt::Vector2 add,
                                rt::JobHandle& dependency) {
  dependency = Core::ScheduleParallel(MadJob<rt::Vector2>{array, multiply, add}, array.GetLength(), dependency);
}

rt::NativeArray<rt::Vector2Int> Vector2ArrayExtension::GetIndices(rt::NativeArray<rt::Vector2> array, float cellSize,
                                                                  rt::Allocator allocator) {
  if (array.GetLength() == 0) return {};
  rt::NativeArray<rt::Vector2Int> indices(array.GetLength(), allocator, kUninitialized);
  RunInlineIfShort([=](int i) { indices[i] = Vector2Extension::GetIndex(array[i], cellSize); }, array.GetLength());
  return indices;
}

rt::JobHandle Vector2ArrayExtension::ComputeBoundsAsync(rt::NativeSlice<rt::Vector2> points,
                                                        rt::NativeArray<rt::Vector4>& bound,
                                                        const rt::JobHandle& dependency) {
  bound = {};
  int count = points.GetLength();
  if (count == 0) return dependency;
  int groupSize = (count - 1) / std::min(count, 2 * ApplicationInfo::GetProcessorCount()) + 1;
  int groupCount = (count - 1) / groupSize + 1;
  bound = {groupCount, rt::Allocator::TempJob, kUninitialized};
  auto boundGroup = [=](int i) { bound[i] = BoundGroup(points, i * groupSize, std::min((i + 1) * groupSize, count)); };
  return UniteIntoFirst(bound, groupCount, rt::ScheduleParallel(boundGroup, groupCount, 1, dependency));
}

rt::Vector4 Vector2ArrayExtension::ComputeBounds(rt::NativeSlice<rt::Vector2> points, const rt::JobHandle& dependency) {
  rt::ScopedArray bound(rt::NativeArray<rt::Vector4>{});
  ComputeBoundsAsync(points, bound, dependency).Complete();
  return bound.IsCreated() ? bound[0] : rt::Vector4();
}

rt::JobHandle Vector3ArrayExtension::MadAsync(Vertices array, rt::Vector3 multiply, rt::Vector3 add,
                                              const rt::JobHandle& dependency) {
  return Core::ScheduleParallel(MadJob<rt::Vector3>{array, multiply, add}, array.GetLength(), dependency);
}

rt::JobHandle Vector3ArrayExtension::GetBoundsAsync(Vertices vertices, rt::NativeArray<rt::Bounds> boxes,
                                                    const rt::JobHandle& dependency) {
  int count = vertices.GetLength();
  if (count == 0) throw rt::ArgumentNullException("vertices");
  if (boxes.GetLength() != (count + 1) / 2) throw rt::IndexOutOfRangeException("One box is needed for two vertices.");
  auto boundPair = [=](int i) {
    rt::Vector3 a = vertices[2 * i], b = vertices[std::min(2 * i + 1, count - 1)];
    boxes[i] = rt::Bounds::FromMinMax(Math::Min(a, b), Math::Max(a, b));
  };
  return BoundsArrayExtension::MergeAsync(boxes, Core::ScheduleParallel(boundPair, boxes.GetLength(), dependency));
}

rt::Bounds Vector3ArrayExtension::GetBounds(Vertices vertices) {
  rt::ScopedArray<rt::Bounds> boxes((vertices.GetLength() + 1) / 2);
  GetBoundsAsync(vertices, boxes).Complete();
  return boxes[0];
}

rt::JobHandle Vector3ArrayExtension::JitterAsync(Vertices vertices, uint32_t seed, float size,
                                                 const rt::JobHandle& dependency) {
  auto jitter = [=](int i) {
    vertices[i] += (rt::SeededRandom::FromIndex(seed + i).NextVector3() * 2 - rt::Vector3::One()) * size;
  };
  return Core::ScheduleParallel(jitter, vertices.GetLength(), dependency);
}

rt::JobHandle Vector3ArrayExtension::GetIndicesAsync(Vertices vertices, rt::NativeArray<rt::Vector3Int> indices,
                                                     float cellSize, const rt::JobHandle& dependency) {
  if (vertices.GetLength() == 0) throw rt::ArgumentNullException("vertices");
  rt::CheckRange(0, vertices.GetLength(), indices.GetLength());
  auto findCell = [=](int i) { indices[i] = Vector3Extension::GetIndex(vertices[i], cellSize); };
  return Core::ScheduleParallel(findCell, vertices.GetLength(), dependency);
}

rt::NativeArray<rt::Vector3Int> Vector3ArrayExtension::GetIndices(Vertices vertices, float cellSize,
                                                                  rt::Allocator allocator) {
  rt::ScopedArray indices(rt::NativeArray<rt::Vector3Int>(vertices.GetLength(), allocator, kUninitialized));
  GetIndicesAsync(vertices, indices, cellSize).Complete();
  return indices.Keep();
}

void Vector4ArrayExtension::Mad(rt::NativeArray<rt::Vector4> array, rt::Vector4 multiply, rt::Vector4 add) {
  auto mad = [=](int i) {
    rt::Vector4& v = array[i];
    v = rt::Vector4{v.x * multiply.x, v.y * multiply.y, v.z * multiply.z, v.w * multiply.w} + add;
  };
  Core::RunParallel(mad, array.GetLength());
}

}  // namespace Corvane
