#include "app-3d/hotfix-core/math/Vectors.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"

namespace Hotfix::Core {

RT_CLASS(Vec2, RT_FIELD(x), RT_FIELD(y));
RT_CLASS(Vec2i, RT_FIELD(x), RT_FIELD(y));
RT_CLASS(Vec3, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z));
RT_CLASS(Vec3i, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z));

std::string Vec2::ToString() const { return rt::Format("Vec2({0:F3}, {1:F3})", x, y); }
std::string Vec2i::ToString() const { return rt::Format("Vec2i({0}, {1})", x, y); }
std::string Vec3::ToString() const { return rt::Format("Vec3({0:F3}, {1:F3}, {2:F3})", x, y, z); }
std::string Vec3i::ToString() const { return rt::Format("Vec3i({0}, {1}, {2})", x, y, z); }

}  // namespace Hotfix::Core
