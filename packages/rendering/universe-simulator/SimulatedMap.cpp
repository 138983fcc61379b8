#include "rendering/universe-simulator/SimulatedMap.h"

#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/rendering/generators/ExecuteAtOnce.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"

namespace UniverseSimulator {

namespace Commands = ::Corvane::CommandBufferExtension;

void SimulatedMap::Create(const rt::Ref<rt::Shader>& shader, const rt::RenderTextureDescriptor& descriptor,
                          rt::Color content) {
  Dispose();
  ::Corvane::Core::Ensure(_material, shader, ::Corvane::Rendering::kHideAndDontSave);
  _texture = rt::RenderTexture::GetTemporary(descriptor);
  ::Corvane::Rendering::ExecuteAtOnce([&](rt::CommandBuffer& command) {
    Commands::SetColorTarget(command, _texture, false);
    Commands::SetViewport(command, *_texture);
    command.ClearRenderTarget(false, true, content);
  });
}

void SimulatedMap::Dispose() {
  rt::RenderTexture::ReleaseTemporary(std::exchange(_texture, nullptr));
  rt::DestroyImmediate(std::exchange(_material, nullptr));
}

void SimulatedMap::Change(Copy copy, rt::LoadAction load, const std::function<void(rt::CommandBuffer&)>& draw) const {
  if (!_material || !_texture) return;
  rt::RenderTextureDescriptor descriptor = _texture->GetDescriptor();
  descriptor.filterMode = copy.filter;
  ::Corvane::Rendering::ExecuteAtOnce([&](rt::CommandBuffer& command) {
    command.GetTemporaryRT(copy.name, descriptor);
    if (::Corvane::GraphicsInfo::Get().SupportedCopyTexture)
      command.CopyTexture(_texture, copy.name);
    else
      command.Blit(_texture, copy.name);
    Commands::SetColorTarget(command, _texture, load == rt::LoadAction::Load);
    Commands::SetViewport(command, *_texture);
    draw(command);
    command.ReleaseTemporaryRT(copy.name);
  });
}

}  // namespace UniverseSimulator
