/*
 * Lets passes name a target by number, by string or by engine handle, and hands the engine a
 * TargetId in each case. Construction from a number or a name keeps the id beside the handle. The
 * swappable pair holds two such targets and an index that decides which one is read.
 */
#pragma once
#include "engine/graphics/TargetId.h"

namespace Corvane::Rendering {

// A target that is known by a shader property's id, or only by the engine's handle.
class RenderTarget {
 public:
  static RenderTarget CameraTarget() { return kCameraId; }
  static RenderTarget None() { return {}; }

  RenderTarget() = default;
  RenderTarget(int id) : m_ID(id), m_RTID(id == kCameraId ? rt::TargetId::CameraTarget() : rt::PropertyId(id)) {}
  RenderTarget(std::string_view name) : RenderTarget(rt::PropertyId(name).value) {}
  RenderTarget(const char* name) : RenderTarget(std::string_view(name)) {}
  RenderTarget(rt::TargetId identifier) : m_RTID(std::move(identifier)) {}
  template <std::derived_from<rt::Texture> T>
  RenderTarget(const rt::Ref<T>& texture) : m_RTID(texture) {}

  operator const rt::TargetId&() const { return m_RTID; }
  explicit operator int() const { return m_ID; }
  bool operator==(const RenderTarget& other) const {
    // Ids decide only when both sides have one. A camera target built from the engine's handle has
    // no id, yet it still equals CameraTarget(), because the handles are compared then.
    return m_ID != kNoId && other.m_ID != kNoId ? m_ID == other.m_ID : m_RTID == other.m_RTID;
  }

 private:
  static constexpr int kCameraId = -1, kNoId = -2;
  int m_ID = kNoId;
  rt::TargetId m_RTID;
};

// Two targets for effects that read one, write the other, and then swap them.
class SwappableRenderTarget {
 public:
  SwappableRenderTarget() = default;
  SwappableRenderTarget(RenderTarget read, RenderTarget write) : m_RT0(std::move(read)), m_RT1(std::move(write)) {}
  // Only the index changes, so a reference taken earlier still names the same target, now in the
  // other role.
  void Swap() { m_ReadIndex = 1 - m_ReadIndex; }
  const RenderTarget& GetReadBuffer() const { return m_ReadIndex == 0 ? m_RT0 : m_RT1; }
  const RenderTarget& GetWriteBuffer() const { return m_ReadIndex == 0 ? m_RT1 : m_RT0; }

 private:
  RenderTarget m_RT0, m_RT1;
  int m_ReadIndex = 0;
};

}  // namespace Corvane::Rendering

template <>
struct std::hash<Corvane::Rendering::RenderTarget> : std::hash<rt::TargetId> {};
