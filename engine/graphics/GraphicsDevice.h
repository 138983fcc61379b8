#pragma once
#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/Image.h"

namespace rt {

namespace gl {
class Executor;
}

// The graphics device of the process, made on first use: on the context that a window has made current, else on one of
// its own without a window. The main thread's alone.
//
// The screen is a texture in both cases, so that any frame can be read back; Present() copies it to the window.
class GraphicsDevice {
 public:
  static GraphicsDevice& Get();
  // Tells whether the device has been made. The main loop asks before it draws for the screen, since nothing has to be
  // drawn where nobody looks.
  static bool Exists();

  void Execute(const CommandBuffer& commands);
  // Ends the frame: temporary targets that nobody released go back, and the textures bound last are finished.
  void EndFrame();

  // Pictures are drawn by the processor: what a graphics card does on the side costs time.
  bool IsSoftware() const;

  void SetScreenSize(int width, int height);
  // More than 1 for smooth edges.
  void SetScreenSamples(int samples);
  const Ref<RenderTexture>& GetScreen() const;
  bool HasWindow() const { return _window; }
  // Copies the screen to the window; the window's owner then swaps its buffers.
  void Present();

  // Waits for the device. Rows from the bottom; an area outside the target is an ArgumentOutOfRangeException.
  Image ReadPixels(const TargetId& target);
  Image ReadPixels(const TargetId& target, RectInt area);
  // The same in full range and precision.
  std::vector<Color> ReadColors(const TargetId& target, RectInt area);
  std::vector<uint8_t> ReadBuffer(GraphicsBuffer& buffer);

  // Variants of shaders compiled so far: each one costs its first frame milliseconds.
  int GetCompiledShaderCount() const;

 private:
  GraphicsDevice();
  void PrepareReading(const TargetId& target, const RectInt* area);

  std::unique_ptr<gl::Executor> _executor;
  bool _window;
};

// The picture of a texture or the screen as a PNG file.
void WritePng(const TargetId& target, const std::string& path);

}  // namespace rt
