#include <gtest/gtest.h>

#include "engine/graphics/Material.h"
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
  for (int count : {1, 2, 7, 8, 9, 15, 16, 17, 35, 37, 63, 64, 65, 100'000}) {
    rt::ScopedArray<rt::Vector3> points(count), moved(count);
    for (auto& point : points) point = random.NextVector3() * 8 - rt::Vector3::One();
    Math::Box3D box(points[0], points[0]);
    for (auto point : points) box.Merge({point, point});
    EXPECT_LT(Distance(Vector3ArrayExtension::GetBounds(points).Max(), box.maximum), 1e-4f);
    rt::ScopedArray<rt::Vector2> flat(count);
    std::ranges::transform(points, flat.begin(), &rt::Vector3::XY);
    for (auto slice :
         {rt::NativeSlice<rt::Vector2>(flat), rt::NativeSlice<rt::Vector3>(points).WithStride<rt::Vector2>(0)})
      EXPECT_EQ(Vector2ArrayExtension::ComputeBounds(slice),
                (rt::Vector4{box.minimum.x, box.minimum.y, box.maximum.x, box.maximum.y}));

    auto matrix = rt::Matrix4x4::TRS({1, 2, 3}, rt::Quaternion::Euler(10, 20, 30), {1, 2, 1});
    Vector3ArrayExtension::MadAsync(moved, {2, 3, 4}, {1, 0, 0}, NativeArrayExtension::CopyAsync(points, moved))
        .Complete();
    Matrix4x4Extension::MultiplyPoints(matrix, moved, 0, count);
    rt::ScopedArray cells(Vector2ArrayExtension::GetIndices(flat, 0.5f, rt::Allocator::Temp));
    for (int i = 0; i < count; ++i) {
      ASSERT_EQ(moved[i], matrix.MultiplyPoint3x4(points[i] * rt::Vector3{2, 3, 4} + rt::Vector3::Right()));
      ASSERT_EQ(cells[i].y, std::floor(points[i].y * 2));
    }
  }
  Vector3ArrayExtension::Jitter({}, 1, 1);
  EXPECT_THROW(Vector3ArrayExtension::GetIndices({}, 1, rt::Allocator::Temp), rt::ArgumentNullException);
}

TEST(ArrayJobs, MoveTransformsAndKeepTheirDepth) {
  std::vector<rt::Ref<rt::Transform>> transforms;
  rt::ScopedArray<rt::Vector2> wanted(40), found(40);
  for (int i = 0; i < 40; ++i) {
    transforms.push_back(rt::New<rt::SceneObject>("node")->GetTransform());
    if (i % 2) transforms[i]->SetParent(transforms[i - 1]);
    wanted[i] = {float(i), 1};
  }
  TransformArrayExtension::SetTRS(transforms, {0, 0, 2}, rt::Quaternion::Identity(), rt::Vector3::One());
  TransformArrayExtension::SetPositions(transforms, wanted);
  TransformArrayExtension::GetPositions(transforms, found);
  EXPECT_TRUE(std::ranges::equal(wanted, found));
  EXPECT_EQ(transforms[39]->GetPosition().z, 4);
}

TEST(Containers, GrowPackAndRefuse) {
  rt::ScopedArray list(rt::NativeArray<int>{});
  for (int count = 0; count < 13;) NativeArrayExtension::Add(list, count, count, rt::Allocator::Temp);
  EXPECT_EQ(list.GetLength(), 18);
  EXPECT_EQ(list[3], 3);
  EXPECT_THROW(NativeArrayExtension::Copy(list, list, -1, 0, 1), rt::IndexOutOfRangeException);
  rt::ScopedArray<rt::Vector4> slots(5);
  NativeArrayBuilder<rt::Vector4> builder;
  builder.Bind(slots).Push(rt::Vector4{}).Push(rt::Matrix4x4::Identity());
  EXPECT_EQ(slots[4].w, 1);
  EXPECT_THROW(builder.Push(1), rt::ArgumentException);
  EXPECT_THROW(builder.Push(rt::Vector4{}), rt::IndexOutOfRangeException);
  EXPECT_EQ(ListExtension::BinarySearch<int>({1, 0, 3, 0, 5, 0}, 3, 2), 1);
  EXPECT_EQ(ListExtension::BinarySearch<int>({1, 0, 3, 0, 5, 0}, 4, 2), -3);
}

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
  for (const auto& receiver : {first, second, first}) Core::GetCaster().Register(receiver);
  for (int i = 0; i < 2; ++i) Core::GetCaster().Dispatch("ON_RENDER_PIPELINE_CHANGE");
  EXPECT_EQ(heard, "aba");
}

TEST(Core, EnsureKeepsAMaterialUntilItIsDestroyed) {
  auto shader = rt::Shader::Find("Sprites/Default");
  rt::Ref<rt::Material> slot;
  EXPECT_FALSE(Core::Ensure(slot, nullptr, rt::HideFlags::None));
  auto first = Core::Ensure(slot, shader, rt::HideFlags::None);
  EXPECT_EQ(Core::Ensure(slot, shader, rt::HideFlags::Hidden), first);
  EXPECT_EQ(first->GetHideFlags(), rt::HideFlags::Hidden);
  Core::Ensure(slot, nullptr, rt::HideFlags::None);
  rt::DestroyDue(0, 1);
  EXPECT_FALSE(first);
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
    EXPECT_EQ(UIntExtension::DecodeMorton(Vector3Extension::ToMorton(unit)).x, std::floor(unit.z * 1024));
    auto rigid = rt::Matrix4x4::TRS(unit, rt::Quaternion::Euler(direction * 90), rt::Vector3::One());
    EXPECT_LT(Distance((Matrix4x4Extension::FastInverse(rigid) * rigid).MultiplyPoint(unit), unit), 1e-5);
    rt::Bounds box{direction, unit};
    EXPECT_LT(Distance(Matrix4x4Extension::Multiply(rigid, box).Max(), TransformBounds(rigid, box).Max()), 1e-5);
  }
  EXPECT_EQ(Vector2Extension::GetMorton({2, 0}, 2), 0xAAAAAAAA);
  EXPECT_EQ(IntExtension::Repeat(-1, 0, 10), 9);
  EXPECT_EQ(FloatExtension::Repeat(10, 0, 10), 10);
  using enum RectCompareResult;
  for (auto [other, result] : {std::pair{rt::Rect{2, 2, 2, 2}, Contain},
                               {{5, 5, 10, 10}, Intersect},
                               {{20, 20, 1, 1}, Separation},
                               {{-1, -1, 12, 12}, Becontained}})
    EXPECT_EQ(RectExtension::Compare({0, 0, 10, 10}, other), result);
}

}  // namespace
}  // namespace Corvane
