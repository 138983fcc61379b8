/*
 * Passes command lists and screen settings on to one executor, and copies pixels and buffers back
 * from the device. Both pixel readers go through PrepareReading(), which checks the target and the
 * area and binds the target for reading; after glReadPixels they call Restore() on the executor's
 * targets. ReadPixels() reads common byte formats directly and converts the result of ReadColors()
 * for the rest.
 */
#include "engine/graphics/GraphicsDevice.h"

#include "engine/core/Exception.h"
#include "engine/graphics/gl/Context.h"
#include "engine/graphics/gl/Executor.h"

namespace rt {

// Never destroyed: the context belongs to the process, and resources may die after everything else.
static GraphicsDevice* device = nullptr;

GraphicsDevice& GraphicsDevice::Get() {
  if (!device) device = new GraphicsDevice;
  return *device;
}
bool GraphicsDevice::Exists() { return device; }

// The executor is made in the body, after UseContext() has run. In the initializer list it would
// come first, because _executor is declared before _window.
GraphicsDevice::GraphicsDevice() : _window(gl::UseContext()) { _executor = std::make_unique<gl::Executor>(); }

void GraphicsDevice::Execute(const CommandBuffer& commands) { _executor->Run(commands.GetCommands()); }
void GraphicsDevice::EndFrame() { _executor->EndFrame(); }

bool GraphicsDevice::IsSoftware() const { return gl::IsSoftware(); }

void GraphicsDevice::SetScreenSize(int width, int height) { _executor->SetScreenSize(width, height); }
void GraphicsDevice::SetScreenSamples(int samples) { _executor->SetScreenSamples(samples); }
const Ref<RenderTexture>& GraphicsDevice::GetScreen() const { return _executor->GetScreen(); }

void GraphicsDevice::Present() {
  if (!_window) throw InvalidOperationException("There is no window to show the screen in");
  _executor->GetTargets().CopyToWindow({_executor->GetScreen()});
}

void GraphicsDevice::PrepareReading(const TargetId& target, const RectInt* area) {
  _executor->DeleteUnused();
  gl::Targets::Part part = _executor->PartOf(target);
  if (!part.texture) throw ArgumentException("There is no such target", "target");
  // Each mip level halves the size, down to 1: 256 x 64 at level 7 is 2 x 1.
  const int width = std::max(part.texture->GetWidth() >> part.mipLevel, 1);
  const int height = std::max(part.texture->GetHeight() >> part.mipLevel, 1);
  // Negative values are ruled out first, and the width is compared with what is left beside x, so
  // no sum can overflow. In a target 100 wide, x = 90 leaves 10, and a width of 20 is refused.
  if (area && (area->x < 0 || area->y < 0 || area->width < 0 || area->height < 0 || area->width > width - area->x ||
               area->height > height - area->y))
    throw ArgumentOutOfRangeException("area");
  _executor->GetTargets().Finish();
  _executor->GetTargets().BindForReading(part);
  gl::WaitForDrawing();
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
}

Image GraphicsDevice::ReadPixels(const TargetId& target) {
  Ref<Texture> texture = _executor->Find(target);
  if (!texture) throw ArgumentException("There is no such target", "target");
  return ReadPixels(target, {0, 0, std::max(texture->GetWidth() >> target.mipLevel, 1),
                             std::max(texture->GetHeight() >> target.mipLevel, 1)});
}

Image GraphicsDevice::ReadPixels(const TargetId& target, RectInt area) {
  Image image{area.width, area.height, {}};
  // An unknown target counts as None and so takes the path through ReadColors(), which calls
  // PrepareReading() before it asks for the format.
  TextureFormat format = _executor->Find(target) ? _executor->Find(target)->GetFormat() : TextureFormat::None;
  bool bytes = format == TextureFormat::RGBA8 || format == TextureFormat::RGBA8Srgb || format == TextureFormat::RGB24 ||
               format == TextureFormat::R8;
  if (!bytes) {
    for (Color color : ReadColors(target, area)) image.pixels.push_back(color.To32());
    return image;
  }
  // Comes before the resize, since a negative width or height cast to size_t would ask for a huge
  // amount of memory.
  PrepareReading(target, &area);
  image.pixels.resize(static_cast<size_t>(area.width) * area.height);
  glReadPixels(area.x, area.y, area.width, area.height, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
  _executor->GetTargets().Restore();
  return image;
}

std::vector<Color> GraphicsDevice::ReadColors(const TargetId& target, RectInt area) {
  PrepareReading(target, &area);
  std::vector<Color> colors(static_cast<size_t>(area.width) * area.height);
  TextureFormat format = _executor->Find(target)->GetFormat();
  GLint type = 0;
  // The answer depends on the framebuffer that is bound for reading, so this has to follow
  // PrepareReading().
  glGetIntegerv(GL_IMPLEMENTATION_COLOR_READ_TYPE, &type);
  // Integer targets can only be read as integers. Just red is filled in, and as a float it is
  // exact up to 2 ^ 24: 16777217 becomes 16777216.
  if (format == TextureFormat::R32UInt) {
    std::vector<std::array<uint32_t, 4>> numbers(colors.size());
    glReadPixels(area.x, area.y, area.width, area.height, GL_RGBA_INTEGER, GL_UNSIGNED_INT, numbers.data());
    for (size_t i = 0; i < colors.size(); ++i) colors[i].r = static_cast<float>(numbers[i][0]);
  } else if (type == GL_FLOAT || type == GL_HALF_FLOAT || format == TextureFormat::R11G11B10F) {
    // Writes straight into the colors, which relies on Color being four floats in the order r, g,
    // b, a.
    glReadPixels(area.x, area.y, area.width, area.height, GL_RGBA, GL_FLOAT, colors.data());
  } else {
    std::vector<Color32> pixels(colors.size());
    glReadPixels(area.x, area.y, area.width, area.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    std::transform(pixels.begin(), pixels.end(), colors.begin(), Color::From32);
  }
  _executor->GetTargets().Restore();
  return colors;
}

std::vector<uint8_t> GraphicsDevice::ReadBuffer(GraphicsBuffer& buffer) {
  std::vector<uint8_t> bytes(buffer.GetSize());
  glBindBuffer(GL_COPY_READ_BUFFER, gl::Prepare(buffer).buffer);
  // Mapped without GL_MAP_UNSYNCHRONIZED_BIT, so GL itself waits for pending work on the buffer
  // and no WaitForDrawing() is needed.
  const void* memory = glMapBufferRange(GL_COPY_READ_BUFFER, 0, static_cast<GLsizeiptr>(bytes.size()), GL_MAP_READ_BIT);
  if (!memory) throw IOException("The buffer cannot be read");
  std::memcpy(bytes.data(), memory, bytes.size());
  glUnmapBuffer(GL_COPY_READ_BUFFER);
  return bytes;
}

int GraphicsDevice::GetCompiledShaderCount() const { return gl::GetCompiledCount(); }

void WritePng(const TargetId& target, const std::string& path) {
  WritePng(GraphicsDevice::Get().ReadPixels(target), path);
}

}  // namespace rt
