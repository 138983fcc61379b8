#pragma once
#include "engine/graphics/ShaderValues.h"

namespace rt {

struct ComputeKernel {
  std::string name;
  std::array<int, 3> groupSize{1, 1, 1};
  std::string code;
};

// Programs for the device that compute instead of drawing. Written as text:
//
//   compute "Noise"
//   shared:                        part of every kernel
//     uniform int _Seed;
//   kernel Fill 8 8 1              name and size of a group
//     layout(binding = 0, Result_FORMAT) writeonly uniform highp image2D Result;
//     void main() { imageStore(Result, ivec2(gl_GlobalInvocationID.xy), vec4(1.0)); }
//
// Images and structured buffers have a binding in the code; NAME_FORMAT stands for the format of the texture that is
// bound when the kernel runs.
class ComputeShader : public GraphicsResource {
  RT_OBJECT(ComputeShader)
  ComputeShader() = default;

  static Ref<ComputeShader> Parse(std::string_view text, std::string_view fileName);
  const std::vector<ComputeKernel>& GetKernels() const { return _kernels; }
  // KeyNotFoundException for an unknown name.
  int FindKernel(std::string_view name) const;
  bool HasKernel(std::string_view name) const;

  // Set from command buffers, in their order. Textures and buffers belong to one kernel, numbers to all.
  ShaderValues values;
  std::vector<ShaderValues> kernelValues;

 private:
  std::vector<ComputeKernel> _kernels;
};

}  // namespace rt
