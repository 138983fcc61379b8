#pragma once
#include "engine/math/Quaternion.h"
#include "world/simworld/Fwd.h"
#include "world/simworld/entity/data/ObservableRecord.h"

namespace Kestrum::Nimbo::SimWorld {

// Where an entity stands: relative to its parent entity, or in the world where it has none. A new record is all zero.
class EntityTransformData : public ObservableRecord {
  RT_OBJECT(EntityTransformData)
  EntityTransformData() = default;
  EntityTransformData(rt::Vector3 position, rt::Quaternion rotation, rt::Vector3 scale)
      : _position(position), _rotation(rotation), _scale(scale) {}

  rt::Vector3 GetPosition() const { return _position; }
  void SetPosition(rt::Vector3 position) { SetValue(_position, position, "Position"); }
  rt::Quaternion GetRotation() const { return _rotation; }
  void SetRotation(rt::Quaternion rotation) { SetValue(_rotation, rotation, "Rotation"); }
  rt::Vector3 GetScale() const { return _scale; }
  void SetScale(rt::Vector3 scale) { SetValue(_scale, scale, "Scale"); }
  // Copies what differs by more than rounding. The scale is always the local one.
  void SetTransform(const rt::Ref<rt::Transform>& transform, bool useLocalSpace);

 private:
  rt::Vector3 _position;
  rt::Quaternion _rotation;
  rt::Vector3 _scale;
};

}  // namespace Kestrum::Nimbo::SimWorld
