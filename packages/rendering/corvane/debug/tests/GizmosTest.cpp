/*
 * Checks the recorded lines of a frustum and of ellipses by count and position.
 */
#include <gtest/gtest.h>

#include "engine/render/Gizmos.h"
#include "rendering/corvane/debug/GizmosHelper.h"

namespace Corvane {

TEST(GizmosHelper, AFrustumWidensAndAnEllipseCloses) {
  rt::Gizmos& gizmos = rt::Gizmos::Get();
  gizmos.isShown = true;
  GizmosHelper::Draw({}, rt::Vector3::Forward(), rt::Vector3::Up(), false, 90, 1, 3, 2);
  ASSERT_EQ(gizmos.lines.size(), 12u);
  EXPECT_TRUE(NearlyEqual(gizmos.lines[4].from, {-2, -1, 1}));
  EXPECT_TRUE(NearlyEqual(gizmos.lines[4].to, {-6, -3, 3}));
  EXPECT_EQ(gizmos.lines[4].color, (rt::Color{0, 1, 0, 1}));

  gizmos.lines.clear();
  // Zero samples and one sample draw nothing; nine give the eight lines.
  for (int samples : {0, 1, 9}) GizmosHelper::Draw({}, Math::Coordinates::identity, Math::Ellipse::identity, samples);
  ASSERT_EQ(gizmos.lines.size(), 8u);
  EXPECT_TRUE(NearlyEqual(gizmos.lines.front().from, gizmos.lines.back().to));
}

}  // namespace Corvane
