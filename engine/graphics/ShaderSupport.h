#pragma once
#include "engine/graphics/ComputeShader.h"
#include "engine/graphics/Shader.h"

// Whether the device can run a shader. Asking compiles the code, once, and wrong code is reported in the log as it is
// when drawing. Asking makes no device: while there is none, the code counts as right. Main thread only.
namespace rt {

// True when the shader has passes and each of them compiles with no keyword enabled.
bool IsSupported(Shader& shader);
// True when the device has compute shaders, and the kernel exists and compiles.
bool IsSupported(ComputeShader& shader, int kernel);

}  // namespace rt
