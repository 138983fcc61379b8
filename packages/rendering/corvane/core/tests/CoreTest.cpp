/*
 * Checks the array jobs, containers, event caster, material handling and mathematical helpers
 * against plain serial code, slower standard functions or results worked out by hand. Random input
 * comes from fixed seeds, so a failure can be repeated. Several tests choose their start values so
 * that an element skipped or handled twice ends with a different number. The caster and the
 * graphics capabilities are shared by the whole process, and the tests change them in place.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"
#include "engine/physics/Collider2D.h"
#include "rendering/corvane/core/ArrayJobs.h"
#include "rendering/corvane/core/EventCaster.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/core/SceneExtensions.h"
#include "rendering/corvane/core/ShapeExtensions.h"
#include "rendering/corvane/core/VectorExtensions.h"

namespace Corvane {
namespace {

TEST(ArrayJobs, EqualTheirSerialLoops) {
  rt::SeededRandom random(7);
  // The counts lie on, just below and just above several powers of two, where work split into
  // blocks has its edge cases.
  for (int count : {1, 2, 7, 8, 9, 15, 16, 17, 35, 37, 63, 64, 65, 100'000}) {
    rt::ScopedArray<rt::Vector3> points(count), moved(count);
    // Taking 1 away yields negative coordinates too, for which rounding down and cutting off the
    // fraction differ.
    for (auto& point : points) point = random.NextVector3() * 8 - rt::Vector3::One();
    // The box starts at a real point, because a default one would pull the origin into the union.
    Math::Box3D box(points[0], points[0]);
    for (auto point : points) box.Merge({point, point});
    EXPECT_LT(Distance(Vector3ArrayExtension::GetBounds(points).Max(), box.maximum), 1e-4f);
    rt::ScopedArray<rt::Vector2> flat(count);
    std::ranges::transform(points, flat.begin(), &rt::Vector3::XY);
    // The second slice looks at x and y inside the 3D points, skipping each z, and must give the
    // same bounds as the packed copy.
    for (auto slice :
         {rt::NativeSlice<rt::Vector2>(flat), rt::NativeSlice<rt::Vector3>(points).WithStride<rt::Vector2>(0)})
      EXPECT_EQ(Vector2ArrayExtension::ComputeBounds(slice),
                (rt::Vector4{box.minimum.x, box.minimum.y, box.maximum.x, box.maximum.y}));

    auto matrix = rt::Matrix4x4::TRS({1, 2, 3}, rt::Quaternion::Euler(10, 20, 30), {1, 2, 1});
    // The copy's handle goes in as the dependency, so no element is scaled before it has been
    // copied; completing the outer job finishes both.
    Vector3ArrayExtension::MadAsync(moved, {2, 3, 4}, {1, 0, 0}, NativeArrayExtension::CopyAsync(points, moved))
        .Complete();
    Matrix4x4Extension::MultiplyPoints(matrix, moved, 0, count);
    rt::ScopedArray cells(Vector2ArrayExtension::GetIndices(flat, 0.5f, rt::Allocator::Temp));
    for (int i = 0; i < count; ++i) {
      ASSERT_EQ(moved[i], matrix.MultiplyPoint3x4(points[i] * rt::Vector3{2, 3, 4} + rt::Vector3::Right()));
      // A cell size of 0.5 means doubling and rounding down: -0.3 belongs to cell -1, not 0.
      ASSERT_EQ(cells[i].y, std::floor(points[i].y * 2));
    }
  }
  // An empty array is fine for Jitter, whereas GetIndices refuses it.
  Vector3ArrayExtension::Jitter({}, 1, 1);
  EXPECT_THROW(Vector3ArrayExtension::GetIndices({}, 1, rt::Allocator::Temp), rt::ArgumentNullException);
}

TEST(ArrayJobs, TheSmallOnesTouchEachElementOnce) {
  // The calling thread counts as one more worker. The counts below lie around twice this number.
  int threads = rt::GetJobWorkerCount() + 1;
  for (int count : {0, 1, 2 * threads - 1, 2 * threads, 2 * threads + 1, 1001}) {
    SCOPED_TRACE(count);
    rt::ScopedArray<float> floats(count);
    // The copy has one spare element at each end, which must still be 0 afterwards.
    rt::ScopedArray<int> ints(count), copies(count + 2);
    rt::ScopedArray<rt::Vector2> twos(count);
    rt::ScopedArray<rt::Vector3> threes(count);
    rt::ScopedArray<rt::Vector4> fours(count);
    FloatArrayExtension::Initialize(floats, 2);
    // 2 * 3 + 1 is 7. A skipped element would stay 2, and one handled twice would become 22.
    FloatArrayExtension::Mad(floats, 3, 1);
    IntArrayExtension::Clear(ints, 5, true);
    NativeArrayExtension::CopyAsync(ints, copies, 0, 1, count).Complete();
    // Zero times anything plus (1, 2) gives (1, 2); the next call makes that (3, 7).
    Vector2ArrayExtension::Mad(twos, {9, 9}, {1, 2});
    rt::JobHandle handle;
    Vector2ArrayExtension::Mad(twos, {2, 3}, {1, 1}, handle);
    // This overload only schedules the work, so the handle must be completed before the array is
    // read.
    handle.Complete();
    Vector3ArrayExtension::Jitter(threes, 11, 2);
    // The first round turns 0 into 1 whatever the factors are; only the second shows them, as (2,
    // 3, 4, 5).
    for (int again = 0; again < 2; ++again) Vector4ArrayExtension::Mad(fours, {1, 2, 3, 4}, {1, 1, 1, 1});
    EXPECT_EQ(std::ranges::count(floats, 7), count);
    EXPECT_EQ(std::count(copies.begin() + 1, copies.end() - 1, 5), count);
    EXPECT_EQ(copies[0] + copies[count + 1], 0);
    EXPECT_EQ(std::ranges::count(twos, rt::Vector2{3, 7}), count);
    EXPECT_EQ(std::ranges::count(fours, rt::Vector4{2, 3, 4, 5}), count);
    EXPECT_THROW(NativeArrayExtension::SetValuesAsync(ints, 1, count, 0), rt::IndexOutOfRangeException);
    if (count == 0) continue;
    rt::ScopedArray cells(Vector3ArrayExtension::GetIndices(threes, 0.5f, rt::Allocator::Temp));
    for (int i = 0; i < count; ++i) {
      // Each element draws from its own generator, made from the seed plus its index, so the
      // result does not depend on which thread ran it. The elements began at 0, so they hold the
      // bare offset, scaled to twice the strength and shifted down by it.
      ASSERT_FLOAT_EQ(threes[i].z, rt::SeededRandom::FromIndex(11 + i).NextVector3().z * 4 - 2);
      ASSERT_EQ(cells[i].z, std::floor(threes[i].z * 2));
    }
  }
}

TEST(ArrayJobs, AMergeMissesNoBoxWhereverItLies) {
  for (int count : {1, 17, 18, 19, 39}) {
    // One box with a size moves through every place among empty ones, so leaving out any index
    // leaves the union empty for some value of far.
    for (int far = 0; far < count; ++far) {
      rt::ScopedArray<rt::Bounds> boxes(count);
      boxes[far].extents = {1, 2, 3};
      BoundsArrayExtension::Merge(boxes);
      ASSERT_EQ(boxes[0].extents, (rt::Vector3{1, 2, 3})) << far << " of " << count;
    }
  }
  std::vector meshes{rt::New<rt::Mesh>(), rt::New<rt::Mesh>()};
  meshes[1]->SetVertices(std::vector<rt::Vector3>{{1, 1, 1}, {3, 5, 1}});
  // There is one box more than there are meshes.
  rt::ScopedArray<rt::Bounds> boxes(3);
  MeshExtension::ComputeBounds(meshes, boxes);
  EXPECT_EQ(boxes[1].center, (rt::Vector3{2, 3, 1}));
}

TEST(EdgeColliders, ARingMeetsHalfwayOrOverlaps) {
  std::vector<rt::Ref<rt::EdgeCollider2D>> ring;
  for (rt::Vector3 place : {rt::Vector3{0, 0, 0}, {4, 0, 0}, {0, 8, 0}}) {
    ring.push_back(SceneObjectExtension::RequireComponent<rt::EdgeCollider2D>(rt::New<rt::SceneObject>("link")));
    ring.back()->GetTransform()->SetPosition(place);
  }
  // The scale shows that the points are in each collider's own space, where world distances are
  // halved.
  ring[2]->GetTransform()->SetLocalScale({2, 2, 2});
  using Points = std::vector<rt::Vector2>;
  // A single link has no neighbour, so it keeps its two points.
  Collider2DArrayExtension::AsCircle(std::span(ring).first(1), false);
  EXPECT_EQ(ring[0]->points.size(), 2u);
  Collider2DArrayExtension::AsCircle(ring, false);
  // The points run from the way to the previous link, over the link itself, to the way to the
  // next. The neighbours of the first are at (0, 8) and (4, 0), and halfway there is (0, 4) and
  // (2, 0).
  EXPECT_EQ(ring[0]->points, (Points{{0, 4}, {0, 0}, {2, 0}}));
  Collider2DArrayExtension::AsCircle(ring, true);
  // With overlap the points reach the neighbours. From (0, 8) these are (4, -8) and (0, -8) away,
  // which the scale of 2 halves.
  EXPECT_EQ(ring[2]->points, (Points{{2, -4}, {0, 0}, {0, -4}}));
}

TEST(ArrayJobs, MoveTransformsAndKeepTheirDepth) {
  std::vector<rt::Ref<rt::Transform>> transforms;
  rt::ScopedArray<rt::Vector2> wanted(40), found(40);
  for (int i = 0; i < 40; ++i) {
    transforms.push_back(rt::New<rt::SceneObject>("node")->GetTransform());
    // Every odd node hangs below the even one before it, so moving a parent also moves a child
    // whose own position must still come out right.
    if (i % 2) transforms[i]->SetParent(transforms[i - 1]);
    wanted[i] = {float(i), 1};
  }
  TransformArrayExtension::SetTRS(transforms, {0, 0, 2}, rt::Quaternion::Identity(), rt::Vector3::One());
  TransformArrayExtension::SetPositions(transforms, wanted);
  TransformArrayExtension::GetPositions(transforms, found);
  EXPECT_TRUE(std::ranges::equal(wanted, found));
  // The child's depth of 2 adds to its parent's 2, and setting 2D positions must leave that sum
  // alone.
  EXPECT_EQ(transforms[39]->GetPosition().z, 4);
}

TEST(Containers, GrowPackAndRefuse) {
  rt::ScopedArray list(rt::NativeArray<int>{});
  // The loop has no step of its own; Add advances the count.
  for (int count = 0; count < 13;) NativeArrayExtension::Add(list, count, count, rt::Allocator::Temp);
  // The array grows ahead of the count, so 13 elements leave it with room for 18.
  EXPECT_EQ(list.GetLength(), 18);
  EXPECT_EQ(list[3], 3);
  EXPECT_THROW(NativeArrayExtension::Copy(list, list, -1, 0, 1), rt::IndexOutOfRangeException);
  rt::ScopedArray<rt::Vector4> slots(5);
  NativeArrayBuilder<rt::Vector4> builder;
  // One vector and a matrix of four fill the five slots exactly, and the last float of the
  // identity matrix lands in slots[4].w.
  builder.Bind(slots).Push(rt::Vector4{}).Push(rt::Matrix4x4::Identity());
  EXPECT_EQ(slots[4].w, 1);
  // The builder is already full here, so this exception shows that an unsuitable size is reported
  // before the lack of room.
  EXPECT_THROW(builder.Push(1), rt::ArgumentException);
  EXPECT_THROW(builder.Push(rt::Vector4{}), rt::IndexOutOfRangeException);
  // The stride of 2 makes the keys 1, 3 and 5, and the result counts keys, not integers.
  EXPECT_EQ(ListExtension::BinarySearch<int>({1, 0, 3, 0, 5, 0}, 3, 2), 1);
  // A missing key gives the complement of the place where it would go: 4 belongs at 2, and ~2 is
  // -3.
  EXPECT_EQ(ListExtension::BinarySearch<int>({1, 0, 3, 0, 5, 0}, 4, 2), -3);
}

TEST(Containers, ViewsAndBytesStayInsideTheirArrays) {
  std::vector<rt::Vector4> slots(6);
  // A matrix from slot 2 covers slots 2 to 5, the last ones; from slot 3 it would need a seventh.
  Vector4ArrayExtension::GetData<rt::Matrix4x4>(slots, 2, 0) = rt::Matrix4x4::Identity();
  EXPECT_EQ(slots[5].w, 1);
  EXPECT_THROW(Vector4ArrayExtension::GetData<rt::Matrix4x4>(slots, 3, 0), rt::IndexOutOfRangeException);
  // Without a start slot the index counts whole matrices, so 1 means slots 4 to 7.
  EXPECT_THROW(Vector4ArrayExtension::GetData<rt::Matrix4x4>(slots, 1), rt::IndexOutOfRangeException);
  std::vector<uint8_t> bytes(10, 0xFF);
  EXPECT_EQ(ByteArrayExtension::CopyFrom(bytes, 7, 4), 4);
  EXPECT_EQ(ByteArrayExtension::Convert<int>(bytes, 4), 7);
  // Four bytes from 7 would end at 10, one past the last index.
  EXPECT_THROW(ByteArrayExtension::Convert<int>(bytes, 7), rt::IndexOutOfRangeException);
  std::vector<int> ints(4);
  ByteArrayExtension::CopyTo(bytes, ints);
  // Ten bytes fill two integers and the low half of a third; the rest keeps its zeros.
  EXPECT_EQ(ints, (std::vector{-1, 7, 0xFFFF, 0}));
  ListExtension::UnorderRemoveAt(ints, 0);
  // The last element, 0, has moved into the gap.
  EXPECT_EQ(ints, (std::vector{0, 7, 0xFFFF}));

  rt::ScopedArray shuffled(rt::NativeArray<int>(ints, rt::Allocator::Temp));
  // Seed 0 leaves the order as it is.
  NativeArrayExtension::Random(shuffled, 0);
  EXPECT_TRUE(std::ranges::equal(shuffled, ints));
  std::set<std::vector<int>> orders;
  for (uint32_t seed = 1; seed < 100; ++seed) {
    // The multiplier spreads neighbouring seeds over all 32 bits. It is odd, so the wrapped
    // product is 0 for none of them.
    NativeArrayExtension::Random(shuffled, seed * 2654435761u);
    orders.emplace(shuffled.begin(), shuffled.end());
  }
  // Three different values have 3! = 6 orders, and 99 shuffles must meet them all.
  EXPECT_EQ(orders.size(), 6u);
}

// Listens for the one message and passes it to a function that each test sets. It must be set
// before a dispatch, since calling an empty std::function throws.
class Receiver : public rt::Object, public EventCaster::IReceiver {
  RT_LOCAL_OBJECT(Receiver)
  std::function<void()> onMessage;
  std::vector<int> GetListenMessages() const override { return {Core::Events::RENDER_PIPELINE_CHANGE()}; }
  void ExecuteMessage(int, EventCaster::Data) override { onMessage(); }
};

TEST(EventCaster, WhoIsRemovedDuringADispatchStillGetsIt) {
  auto first = rt::New<Receiver>(), second = rt::New<Receiver>();
  std::string heard;
  first->onMessage = [&] { heard += 'a', Core::GetCaster().Unregister(second); };
  second->onMessage = [&] { heard += 'b'; };
  // The first receiver is registered twice but must hear each message once.
  for (const auto& receiver : {first, second, first}) Core::GetCaster().Register(receiver);
  for (int i = 0; i < 2; ++i) Core::GetCaster().Dispatch("ON_RENDER_PIPELINE_CHANGE");
  // The first round gives "ab", although the second receiver is removed before its turn; the next
  // round gives only "a".
  EXPECT_EQ(heard, "aba");
}

TEST(Core, EnsureKeepsAMaterialUntilItIsDestroyed) {
  auto shader = rt::Shader::Find("Sprites/Default");
  rt::Ref<rt::Material> slot;
  EXPECT_FALSE(Core::Ensure(slot, nullptr, rt::HideFlags::None));
  auto first = Core::Ensure(slot, shader, rt::HideFlags::None);
  // The same shader keeps the material and only brings its flags up to date.
  EXPECT_EQ(Core::Ensure(slot, shader, rt::HideFlags::Hidden), first);
  EXPECT_EQ(first->GetHideFlags(), rt::HideFlags::Hidden);
  // A null shader gives the material up, and DestroyDue then carries out the destruction, after
  // which even the reference still held here tests false.
  Core::Ensure(slot, nullptr, rt::HideFlags::None);
  rt::DestroyDue(0, 1);
  EXPECT_FALSE(first);
  // The slot must now get a new material instead of the destroyed one.
  EXPECT_TRUE(Core::Ensure(slot, shader, rt::HideFlags::None));
}

TEST(GraphicsInfo, FallsBackByTheDevice) {
  rt::GraphicsCapabilities::Get().blendsIntoR11G11B10F = false;
  EXPECT_EQ(GraphicsInfo::Get().HDRFormatNoAlpha, rt::TextureFormat::RGBA16F);
  EXPECT_EQ(GraphicsInfo::Get().SingleRWFormat, rt::TextureFormat::R32F);
  EXPECT_FALSE(GraphicsInfo::Get().SupportedShadowArrayTextures);
}

TEST(Extensions, AgreeWithPlainMathematics) {
  rt::SeededRandom random(3);
  for (int i = 0; i < 200; ++i) {
    rt::Vector3 unit = random.NextVector3(), direction = (unit * 2 - rt::Vector3::One()).Normalized();
    EXPECT_NEAR(FloatExtension::FastAcos(direction.x), std::acos(direction.x), 1e-3);
    EXPECT_NEAR(FloatExtension::FastATan(direction.y * 3), std::atan(direction.y * 3), 2e-3);
    EXPECT_LT(
        Distance(Vector2Extension::UnpackOctQuadEncode(Vector3Extension::PackOctQuadEncode(direction)), direction),
        1e-5);
    // Ten bits an axis make 1024 steps, and what went in as z comes back as x.
    EXPECT_EQ(UIntExtension::DecodeMorton(Vector3Extension::ToMorton(unit)).x, std::floor(unit.z * 1024));
    auto rigid = rt::Matrix4x4::TRS(unit, rt::Quaternion::Euler(direction * 90), rt::Vector3::One());
    EXPECT_LT(Distance((Matrix4x4Extension::FastInverse(rigid) * rigid).MultiplyPoint(unit), unit), 1e-5);
    // At a pitch of 90 degrees rounding can push the sine past 1, where a plain arcsine gives NaN.
    const rt::Quaternion upright = rt::Quaternion::Euler(90, direction.y * 180, 0);
    EXPECT_NEAR(QuaternionExtension::ToEuler(upright).x, rt::kPi / 2, 1e-3);
    rt::Bounds box{direction, unit};
    EXPECT_LT(Distance(Matrix4x4Extension::Multiply(rigid, box).Max(), TransformBounds(rigid, box).Max()), 1e-5);
  }
  // The largest x sets all of its 16 bits, which take the odd places, while y leaves the even ones
  // at 0.
  EXPECT_EQ(Vector2Extension::GetMorton({2, 0}, 2), 0xAAAAAAAA);
  EXPECT_EQ(IntExtension::Repeat(-1, 0, 10), 9);
  // Unlike the integer version, this one lets the upper bound stand.
  EXPECT_EQ(FloatExtension::Repeat(10, 0, 10), 10);
  using enum RectCompareResult;
  for (auto [other, result] : {std::pair{rt::Rect{2, 2, 2, 2}, Contain},
                               {{5, 5, 10, 10}, Intersect},
                               {{20, 20, 1, 1}, Separation},
                               {{-1, -1, 12, 12}, Becontained}})
    EXPECT_EQ(RectExtension::Compare({0, 0, 10, 10}, other), result);
}

TEST(Extensions, PlanesAndProjectionsAgreeWithTheirPoints) {
  rt::SeededRandom random(5);
  auto point = [&] { return random.NextVector3() * 2 - rt::Vector3::One(); };
  for (int i = 0; i < 200; ++i) {
    rt::Plane plane{point().Normalized(), point().x};
    rt::Bounds box{point(), random.NextVector3() / 2};
    rt::Vector3 corners[8], p = point();
    BoundsExtension::SetupCorners(box, corners);
    auto above = std::ranges::count_if(corners, [&](rt::Vector3 corner) { return plane.DistanceTo(corner) > 0; });
    // The difference is 1 with all corners above the plane, -1 with none, and 0 when the plane
    // cuts the box.
    EXPECT_EQ(BoundsExtension::PlaneTest(box, plane), (above == 8) - (above == 0));
    EXPECT_EQ(BoundsExtension::PlaneOutside(box, plane), above > 0);
    auto rigid = rt::Matrix4x4::TRS(point(), rt::Quaternion::Euler(point() * 90), rt::Vector3::One());
    // A rigid motion keeps the distance to the plane and mirroring negates it, so one comparison
    // covers both functions.
    EXPECT_NEAR(Matrix4x4Extension::MultiplyPlane(rigid, plane).DistanceTo(rigid.MultiplyPoint(p)),
                -plane.DistanceTo(PlaneExtension::GetMirrorPoint(plane, p)), 1e-5);

    rt::ScopedArray faces(rt::NativeArray<rt::Plane>{});
    BoundsExtension::GetPlanes(box, rt::Allocator::Temp, faces);
    // The factors lie between -1 and 1, which keeps the point within the box.
    rt::Vector3 within = box.center + box.extents * p;
    float nearest = INFINITY;
    // The faces look inwards, so distances from inside are positive and the smallest leads to the
    // surface.
    for (const rt::Plane& face : faces) nearest = std::min(nearest, face.DistanceTo(within));
    EXPECT_NEAR(Distance(BoundsExtension::GetClosestSurfacePoint(box, within), within), nearest, 1e-5);
  }
  float near, far, fov, aspect;
  Matrix4x4Extension::ResolvePerspectivePropertices(rt::Matrix4x4::Perspective(50, 2, 1, 9), near, far, fov, aspect);
  EXPECT_LT((rt::Vector4{near, far, fov, aspect} - rt::Vector4{1, 9, 50, 2}).XYZ().Magnitude(), 1e-3);
  // 30 of the 90 degrees is a third of the way, so the length also goes a third of the way from 1
  // to 4, which is 2. The turn is clockwise, hence the minus.
  EXPECT_TRUE(
      NearlyEqual(Vector2Extension::SMoveTowards({1, 0}, {0, -4}, 30), Vector2Extension::Rotate({2, 0}, -rt::kPi / 6)));
  // Opposite vectors have no single way round, and a straight blend would pass through zero.
  EXPECT_NEAR(Vector2Extension::SLerp({1, 0}, {-1, 0}, 0.5f).Magnitude(), 1, 1e-5);

  // Red is the column and green the row, so a blended sample shows its own weights.
  const rt::Color texels[] = {{0, 0, 0, 0}, {1, 0, 0, 0}, {0, 1, 0, 0}, {1, 1, 0, 0}};
  EXPECT_EQ(UnsafeColorUtility::Sample(texels, {0.25f, 0.125f}, {2, 2}, true), (rt::Color{0.5f, 0.25f, 0, 0}));
  // This lies past the last texel and must stay on it, just as NaN and -9 below must end at the
  // first.
  EXPECT_EQ(UnsafeColorUtility::Sample(texels, {1, 1}, {2, 2}, true), texels[3]);
  EXPECT_EQ(UnsafeColorUtility::Sample(texels, {NAN, -9}, {2, 2}, false), texels[0]);
}

TEST(Extensions, JobsShareOneMinimumAndMaximum) {
  rt::Vector3 low, high;
  auto widen = [&](int i) {
    // All jobs compete for the same floats. NaN must never get in, and the 1 here and the -1 below
    // must not replace the 0 already there.
    Vector3Extension::AtomicMin(&low, {float(-i), NAN, 1});
    Vector3Extension::AtomicMax(&high, {float(i), NAN, -1});
  };
  Core::RunParallel(widen, 10'000);
  EXPECT_EQ(low, (rt::Vector3{-9999, 0, 0}));
  EXPECT_EQ(high, (rt::Vector3{9999, 0, 0}));
}

}  // namespace
}  // namespace Corvane
