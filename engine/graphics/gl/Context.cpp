#include "engine/graphics/gl/Context.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES3/gl32.h>
#include <malloc.h>

#include <cstdlib>

#include "engine/core/Exception.h"
#include "engine/core/Log.h"

namespace rt::gl {
namespace {

void MakeSurfacelessContext() {
  auto need = [](bool done, const char* step) {
    if (!done) throw NotSupportedException(fmt::format("No graphics device: {} fails with {:#x}", step, eglGetError()));
  };
  EGLDisplay display = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
  need(display != EGL_NO_DISPLAY, "opening the display");
  need(eglInitialize(display, nullptr, nullptr), "starting it");
  eglBindAPI(EGL_OPENGL_ES_API);
  const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_NONE};
  EGLConfig config = nullptr;
  EGLint count = 0;
  need(eglChooseConfig(display, wanted, &config, 1, &count) && count, "choosing a configuration");
  const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 2, EGL_NONE};
  EGLContext context = eglCreateContext(display, config, nullptr, version);
  need(context != EGL_NO_CONTEXT, "making an OpenGL ES 3.2 context");
  need(eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context), "using the context");
}

void GL_APIENTRY OnMessage(GLenum source, GLenum type, GLuint, GLenum, GLsizei length, const GLchar* text,
                           const void*) {
  // Compilers' errors are reported with the shader's name.
  if (type == GL_DEBUG_TYPE_ERROR && source != GL_DEBUG_SOURCE_SHADER_COMPILER)
    LogError("Graphics device: " + std::string(text, length));
}

}  // namespace

bool UseContext() {
  // The software device allocates and frees its buffers every frame: memory that goes back to the system each time
  // more than doubles a frame's cost.
  mallopt(M_MMAP_THRESHOLD, 1 << 30);
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  mallopt(M_TOP_PAD, 32 << 20);
  // Compiled shaders are kept in one folder for all programs.
  if (const char* home = std::getenv("HOME"))
    setenv("MESA_SHADER_CACHE_DIR", fmt::format("{}/.cache/kestrum-shaders", home).c_str(), 0);

  bool window = glGetString(GL_VERSION) != nullptr;
  if (!window) MakeSurfacelessContext();
  glEnable(GL_DEBUG_OUTPUT);
  glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
  glDebugMessageCallback(OnMessage, nullptr);
  return window;
}

bool IsSoftware() {
  static const bool isSoftware = [] {
    const std::string_view name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    return name.find("llvmpipe") != name.npos || name.find("softpipe") != name.npos;
  }();
  return isSoftware;
}

void WaitForDrawing() {
  if (IsSoftware()) glFinish();
}

}  // namespace rt::gl
