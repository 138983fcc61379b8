/*
 * Answers support questions by preparing each pass, or the one kernel asked for, through
 * gl::Prepare. Without a graphics device nothing is compiled and only the cheap checks count.
 */
#include "engine/graphics/ShaderSupport.h"

#include "engine/device/Device.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/gl/Programs.h"

namespace rt {
namespace {

// No textures are bound yet, so each NAME_FORMAT gets a format that every use of an image allows.
std::string DefineAnyFormats(std::string_view code) {
  // For "layout(RESULT_FORMAT) uniform image2D a;" the name starts after the bracket, which gives
  // "#define RESULT_FORMAT r32f"; a uimage gets r32ui. The #ifndef lets the same name occur many
  // times.
  constexpr std::string_view suffix = "_FORMAT";
  std::string defines;
  for (size_t at = code.find(suffix); at != code.npos; at = code.find(suffix, at + 1)) {
    const size_t start = code.find_last_of(" \t\n,(", at) + 1;
    const std::string_view declaration = code.substr(at, code.find(';', at) - at);
    defines += fmt::format("#ifndef {0}_FORMAT\n#define {0}_FORMAT {1}\n#endif\n", code.substr(start, at - start),
                           declaration.find("uimage") == declaration.npos ? "r32f" : "r32ui");
  }
  return defines;
}

}  // namespace

bool IsSupported(Shader& shader) {
  const int count = int(shader.GetPasses().size());
  for (int pass = 0; pass < count && GraphicsDevice::Exists(); ++pass) {
    if (!gl::Prepare(shader, pass, {}, {}, false)) return false;
  }
  return count > 0;
}

bool IsSupported(ComputeShader& shader, int kernel) {
  // The range is checked first because the kernel's code is looked up by this index below.
  if (!Device::Get().hasComputeShaders || kernel < 0 || kernel >= std::ssize(shader.GetKernels())) return false;
  return !GraphicsDevice::Exists() || gl::Prepare(shader, kernel, DefineAnyFormats(shader.GetKernels()[kernel].code));
}

}  // namespace rt
