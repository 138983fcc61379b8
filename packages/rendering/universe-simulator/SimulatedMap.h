#pragma once
#include "engine/graphics/CommandBuffer.h"

namespace UniverseSimulator {

// A texture on the device and the material that changes it. Each change is carried out at once, and reads the old
// content from a temporary copy.
class SimulatedMap {
 public:
  SimulatedMap() = default;
  SimulatedMap(const SimulatedMap&) = delete;
  SimulatedMap& operator=(const SimulatedMap&) = delete;
  ~SimulatedMap() { Dispose(); }

  // Without a shader there is a texture, but nothing changes it.
  void Create(const rt::Ref<rt::Shader>& shader, const rt::RenderTextureDescriptor& descriptor, rt::Color content);
  void Dispose();
  const rt::Ref<rt::RenderTexture>& GetTexture() const { return _texture; }
  const rt::Ref<rt::Material>& GetMaterial() const { return _material; }

  // Shaders read the copy under the given name. With Load, what is not drawn over stays.
  struct Copy {
    rt::PropertyId name;
    rt::FilterMode filter;
  };
  // Binds the texture and has the function record the draws. It does nothing without a material.
  void Change(Copy copy, rt::LoadAction load, const std::function<void(rt::CommandBuffer&)>& draw) const;

 private:
  rt::Ref<rt::RenderTexture> _texture;
  rt::Ref<rt::Material> _material;
};

}  // namespace UniverseSimulator
