#include "rendering/corvane/rendering/RenderTarget.h"

#include <gtest/gtest.h>

#include "engine/graphics/CommandBuffer.h"

namespace Corvane::Rendering {

TEST(RenderTarget, AllWaysToNameATargetAreEqualAndHashAlike) {
  auto texture = rt::New<rt::RenderTexture>(rt::RenderTextureDescriptor{.width = 1, .height = 1});
  rt::PropertyId id("_Scratch");
  const std::vector<RenderTarget> groups[] = {{"_Scratch", id.value, rt::TargetId(id)},
                                              {RenderTarget::CameraTarget(), -1, rt::TargetId::CameraTarget()},
                                              {texture, rt::TargetId(texture)},
                                              {RenderTarget::None(), rt::TargetId()}};
  std::hash<RenderTarget> hash;
  for (auto& group : groups) {
    for (const RenderTarget& target : group) {
      for (auto& other : groups) EXPECT_EQ(target == other[0], &other == &group);
      EXPECT_EQ(hash(target), hash(group[0]));
    }
  }
}

}  // namespace Corvane::Rendering
