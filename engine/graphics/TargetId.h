#pragma once
#include "engine/graphics/PropertyId.h"
#include "engine/graphics/Texture.h"

namespace rt {

// Names something to draw into or to sample: the camera's target, a texture, or whatever texture goes by a property's
// name when the command runs. Equal for equal names; can be a key.
struct TargetId {
  enum class Kind : uint8_t { None, CameraTarget, Property, Texture };

  TargetId() = default;
  TargetId(PropertyId property) : kind(Kind::Property), property(property.value) {}
  TargetId(Ref<Texture> texture) : kind(Kind::Texture), texture(std::move(texture)) {}
  template <std::derived_from<Texture> T>
  TargetId(const Ref<T>& texture) : TargetId(Ref<Texture>(texture)) {}
  // The screen, or the texture that the current camera renders to.
  static TargetId CameraTarget() {
    TargetId id;
    id.kind = Kind::CameraTarget;
    return id;
  }
  // One part of it: a mip level, and a slice or a cube's face (+x -x +y -y +z -z). Slice -1 binds all of them.
  TargetId At(int level, int part) const {
    TargetId id = *this;
    id.mipLevel = level;
    id.slice = part;
    return id;
  }
  bool operator==(const TargetId&) const = default;

  Kind kind = Kind::None;
  int property = 0;
  int mipLevel = 0;
  int slice = 0;
  Ref<Texture> texture;
};

}  // namespace rt

template <>
struct std::hash<rt::TargetId> {
  size_t operator()(const rt::TargetId& id) const {
    size_t hash = std::hash<rt::Ref<rt::Texture>>()(id.texture);
    for (int part : {static_cast<int>(id.kind), id.property, id.mipLevel, id.slice}) hash = hash * 31 + part;
    return hash;
  }
};
