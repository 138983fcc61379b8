/*
 * Tests the sorting, the bounding volume hierarchies and the hash grid, on the CPU and, where
 * there is a device version, on the GPU. Inputs are made on the CPU, uploaded into structured
 * buffers and read back for comparison. The jobs are checked first for a valid result, and then
 * serve as the reference that the device build must match exactly. Trees are also checked by
 * walking them from the root, which needs no reference. The constructors' refusals are compared by
 * their message text.
 */
#include <random>

#include "engine/assets/Resources.h"
#include "engine/core/Exception.h"
#include "engine/graphics/GraphicsDevice.h"
#include "rendering/corvane/math/Hierarchy.h"
#include "rendering/corvane/math/SpatialHashGrid.h"

namespace Corvane::Math {
namespace {

using Sorting::Pair;

rt::Ref<rt::ComputeShader> Kernels() { return rt::Resources::Load<rt::ComputeShader>(Sorting::kKernelsPath); }

template <class T>
rt::Ref<rt::GraphicsBuffer> Upload(const std::vector<T>& elements) {
  // The stride is the size of one element, which the sorter checks against the format it expects.
  auto buffer =
      rt::New<rt::GraphicsBuffer>(rt::GraphicsBuffer::Target::Structured, int(elements.size()), int(sizeof(T)));
  buffer->SetData(elements);
  return buffer;
}
template <class T>
std::vector<T> Download(const rt::Ref<rt::GraphicsBuffer>& buffer) {
  std::vector<uint8_t> bytes = rt::GraphicsDevice::Get().ReadBuffer(*buffer);
  std::vector<T> elements(bytes.size() / sizeof(T));
  // Copying bytes needs a trivially copyable T and a buffer whose size is a whole multiple of
  // sizeof(T).
  std::memcpy(elements.data(), bytes.data(), bytes.size());
  return elements;
}
std::vector<Pair> RandomPairs(int count, uint32_t mask) {
  // Seeding with the count gives the same pairs on each run. The mask sets how many distinct keys
  // there can be, from one at 0 to eight at 7, and y records the original place.
  std::mt19937 random(count);
  std::vector<Pair> pairs;
  for (int i = 0; i < count; ++i) pairs.push_back({uint32_t(random() & mask), uint32_t(i)});
  return pairs;
}
std::vector<Pair> SortedBy(std::vector<Pair> pairs, uint32_t mask) {
  // As y rises through the input, breaking ties by it gives just the order of a stable sort.
  std::ranges::sort(pairs, {}, [=](Pair pair) { return std::pair(pair.x & mask, pair.y); });
  return pairs;
}

// Expects every box to be reached once from the root, and every node's box to be the union of those below it.
void ExpectHierarchy(std::span<const Box3D> given, std::span<const Pair> tree, std::span<const Box3D> boxes) {
  // Nodes below the number of boxes are leaves, where y is the index of a box. The inner nodes
  // follow, and there x and y are the two children.
  std::vector<int> seen(given.size());
  int wrong = 0;
  std::function<Box3D(uint32_t)> visit = [&](uint32_t node) {
    Box3D box = node < given.size() ? given[tree[node].y] : Box3D::Merge(visit(tree[node].x), visit(tree[node].y));
    if (node < given.size()) ++seen[tree[node].y];
    // The comparison is exact, as a union only picks minima and maxima and never rounds. Counting
    // the mismatches keeps a broken tree from printing thousands of failures.
    wrong += box != boxes[node];
    return box;
  };
  // The root is the first inner node; a single box has none, so its leaf is the root.
  visit(given.size() > 1 ? given.size() : 0);
  EXPECT_EQ(wrong, 0);
  EXPECT_EQ(seen, std::vector<int>(given.size(), 1));
}

TEST(Sort, TheJobSortsAlsoManyEqualKeys) {
  for (int count : {0, 1, 2, 3, 1000, 100000}) {
    for (uint32_t mask : {0u, 7u, ~0u}) {
      std::vector<Pair> given = RandomPairs(count, mask), pairs = given;
      Sorting::CPU::Execute(pairs.data(), count).Complete();
      EXPECT_TRUE(std::ranges::is_sorted(pairs, {}, &Pair::x));
      // Ordering by y again must bring back the input, which shows that no pair was lost, doubled
      // or altered. Stability is not asked of the job.
      std::sort(pairs.begin(), pairs.end(), [](Pair a, Pair b) { return a.y < b.y; });
      EXPECT_TRUE(pairs == given);
    }
  }
}

TEST(Sort, TheDeviceSortsStablyAndLeavesTheRestAlone) {
  // Both share the shader, and the large one works in several steps.
  Sorting::GPU large(Kernels(), 32768), small(Kernels(), 128);
  for (bool full : {false, true}) {
    // Without the full flag only the low 16 bits of a key count, so the expected order masks the
    // rest away.
    std::vector<Pair> given = RandomPairs(full ? 128 : 32768, ~0u), expected = SortedBy(given, full ? ~0u : 0xFFFFu);
    // One pair beyond the sorter's count. Its key is the smallest possible, so it would move to
    // the front if the sort reached past its range.
    given.push_back({0, 7});
    expected.push_back({0, 7});
    auto buffer = Upload(given);
    (full ? small : large).Execute(buffer, full);
    EXPECT_TRUE(Download<Pair>(buffer) == expected);
  }
}

template <class E = rt::ArgumentException>
std::string RefusalOf(auto attempt) {
  try {
    attempt();
  } catch (const E& error) {
    return error.GetMessage();
  }
  return "accepted";
}

TEST(Sort, WrongCountsAndBuffersAreRefused) {
  // These are negative, zero, a power of 2 that is too small, two that are no powers of 2, and one
  // above the maximum.
  for (int count : {-128, 0, 64, 100, 192, 524288}) {
    std::string text = count > 262144 ? "the buffer count is too large. the maximum buffer count on non-DX is 262144."
                                      : "the buffer count must be a power of 2 and greater than 128.";
    EXPECT_EQ(RefusalOf([&] { Sorting::GPU(Kernels(), count); }), text);
    EXPECT_EQ(RefusalOf([&] { BoundingVolumeHierarchy::GPU(Kernels(), count); }), text);
  }
  EXPECT_EQ(RefusalOf([] { Sorting::GPU(nullptr, 128); }), "there is no suitable kernel available in the compute.");
  // 256 ints fill as many bytes as 128 pairs, so only the stride can give the buffer away.
  EXPECT_EQ(RefusalOf([] { Sorting::GPU(Kernels(), 128).Execute(Upload(std::vector<int>(256)), true); }),
            "the format of this buffer is not supported.");
  EXPECT_EQ(RefusalOf([] { BinaryRadixTree::GPU(Kernels(), 1); }), "the leaf count must be a power of 2.");
  // The jobs also need a power of 2, but have no lower limit of 128: other tests build them for 1
  // and 2.
  EXPECT_EQ(RefusalOf([] { BoundingVolumeHierarchy::CPU(3); }), "the buffer count must be a power of 2.");
  EXPECT_EQ(RefusalOf<rt::IndexOutOfRangeException>([] { BoundingVolumeHierarchy::CPU(4).Execute({}); }),
            "the length of boxes array is too few.");
}

void ExpectTheDeviceToBuildWhatTheJobsBuild(std::initializer_list<int> counts) {
  for (int count : counts) {
    SCOPED_TRACE(count);
    std::vector<Box3D> given;
    for (int i = 0; i < count; ++i) {
      uint32_t cell = i * 2654435761u;  // An odd factor keeps the cells distinct.
      // The low 30 bits give three coordinates of 10 bits, and the half puts the centre in the
      // middle of its cell. With distinct cells no two boxes tie, so the order of the leaves is
      // settled by position alone.
      rt::Vector3 center =
          rt::Vector3{(cell & 1023) + .5f, (cell >> 10 & 1023) + .5f, (cell >> 20 & 1023) + .5f} / 1024;
      // Every seventh box is a mere point, the others reach up to 6/64 from the centre.
      rt::Vector3 extents = rt::Vector3::One() * (i % 7 / 64.f);
      given.emplace_back(center - extents, center + extents);
    }
    rt::ScopedArray<Box3D> native(rt::NativeArray<Box3D>(given, rt::Allocator::TempJob));
    BoundingVolumeHierarchy::CPU jobs(count);
    jobs.Execute(native).Complete();
    // Above this count the two builds are only compared with each other.
    if (count <= 4096) ExpectHierarchy(given, jobs.GetTree(), jobs.GetBoxes());
    BoundingVolumeHierarchy::GPU device(Kernels(), count);
    device.Execute(Upload(given));
    EXPECT_TRUE(std::ranges::equal(Download<Pair>(device.GetTree()), jobs.GetTree()));
    EXPECT_TRUE(std::ranges::equal(Download<Box3D>(device.GetBoxes()), jobs.GetBoxes()));
  }
}

// From 65,536 on, a level of the scan can be too long for one group and too short for one in each step.
TEST(Hierarchy, TheDeviceBuildsWhatTheJobsBuild) { ExpectTheDeviceToBuildWhatTheJobsBuild({128, 1024, 65536}); }

// It takes too long for every run; --gtest_also_run_disabled_tests includes it.
TEST(Hierarchy, DISABLED_TheDeviceBuildsWhatTheJobsBuildAtAllOtherCounts) {
  ExpectTheDeviceToBuildWhatTheJobsBuild({256, 512, 2048, 4096, 8192, 16384, 32768, 131072, 262144});
}

TEST(Hierarchy, EqualCodesAndCentresOutsideTheCubeStillMakeATree) {
  for (int count : {1, 2, 256}) {
    std::vector<Box3D> given;
    // The centres repeat -1.5, 0.5 and 2.5 in x, so 256 boxes share three positions. The height i
    // still tells them apart.
    for (int i = 0; i < count; ++i) given.emplace_back(rt::Bounds{{i % 3 * 2 - 1.5f, 0, 0}, {1, float(i), 1}});
    rt::ScopedArray<Box3D> native(rt::NativeArray<Box3D>(given, rt::Allocator::TempJob));
    BoundingVolumeHierarchy::CPU jobs(count);
    // The second run starts from the arrays the first one filled, and must not be disturbed by
    // them.
    for (int again = 0; again < 2; ++again) jobs.Execute(native).Complete();
    ExpectHierarchy(given, jobs.GetTree(), jobs.GetBoxes());
    // A centre below the cube is clamped to its edge, so the smallest code is 0.
    EXPECT_EQ(jobs.GetTree()[0].x, 0u);
    if (count < 128) continue;
    BoundingVolumeHierarchy::GPU device(Kernels(), count);
    for (int again = 0; again < 2; ++again) device.Execute(Upload(given));
    ExpectHierarchy(given, Download<Pair>(device.GetTree()), Download<Box3D>(device.GetBoxes()));
  }
}

TEST(HashGrid, FindsEveryObjectOfACellHighestFirst) {
  std::mt19937 random(1);
  std::vector<rt::Vector3Int> cells;
  for (int i = 0; i < 300; ++i) cells.push_back({int(random() % 9) - 4, int(random() % 5), -int(random() % 3)});
  // This extreme coordinate would overflow if it were negated.
  cells.push_back({INT_MIN, 0, 0});
  SpatialHashGrid grid(400, rt::Allocator::Persistent);
  grid.Setup(cells);
  for (rt::Vector3Int cell : cells) {
    std::vector<int> found, expected;
    auto objects = grid.Find(cell);
    for (int i; objects.Next(i);) {
      // Cells with the same hash share a chain, so Find can also return objects of other cells,
      // and the caller has to compare.
      if (cells[i] == cell) found.push_back(i);
    }
    for (int i = 300; i >= 0; --i) {
      if (cells[i] == cell) expected.push_back(i);
    }
    ASSERT_EQ(found, expected);
  }
  // One more object than the capacity given at construction.
  EXPECT_THROW(grid.Setup(std::vector<rt::Vector2Int>(401)), rt::ArgumentException);
  grid.Dispose();
  EXPECT_EQ(SpatialHashGrid::ToHash(rt::Vector2Int{1, 0}, 8), 7);
  EXPECT_EQ(SpatialHashGrid::ToHash(rt::Vector2Int{0, 1}, 8), 3);
}

}  // namespace
}  // namespace Corvane::Math
