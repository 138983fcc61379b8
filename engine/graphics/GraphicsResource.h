#pragma once
#include <memory>

#include "engine/core/EngineObject.h"

namespace rt {

// What the graphics device keeps of its own for a resource.
class DeviceObject {
 public:
  virtual ~DeviceObject() = default;
};

// Textures, meshes, shaders and buffers: plain data that can be made and changed without a device. The device makes its
// own object on first use, renews it when the data has changed, and frees it with the resource.
class GraphicsResource : public EngineObject {
  RT_OBJECT(GraphicsResource)

  // Frees what the device holds; it comes back with the next use.
  void Release() { deviceObject.reset(); }
  void DestroyImmediate() override;

  // Counts the changes of the data.
  uint32_t GetVersion() const { return _version; }
  std::unique_ptr<DeviceObject> deviceObject;  // the device's alone

 protected:
  GraphicsResource() = default;
  void MarkChanged() { ++_version; }

 private:
  uint32_t _version = 1;
};

}  // namespace rt
