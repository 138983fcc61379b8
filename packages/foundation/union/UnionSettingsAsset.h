#pragma once
#include "engine/core/EngineObject.h"
#include "engine/core/Enum.h"

namespace Kestrum::Zaziv {

enum class FrameworkType { Unknown = 0, Only2D = 1, Only3D = 2, Both = 3 };
RT_ENUM(FrameworkType, Unknown, Only2D, Only3D, Both)

// An authored setting: which kinds of game the build serves.
class UnionSettingsAsset : public rt::EngineObject {
  RT_OBJECT(UnionSettingsAsset)
  FrameworkType GetFrameworkType() const { return m_FrameworkType; }

 private:
  FrameworkType m_FrameworkType = FrameworkType::Both;
};

}  // namespace Kestrum::Zaziv
