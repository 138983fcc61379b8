/*
 * Turns the text of compute programs into kernels, reading it line by line and choosing by the
 * first word, and finds kernels by name afterwards. A kernel's index is its place in the text.
 */
#include "engine/graphics/ComputeShader.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/graphics/ShaderText.h"

namespace rt {

Ref<ComputeShader> ComputeShader::Parse(std::string_view source, std::string_view fileName) {
  auto shader = New<ComputeShader>();
  ShaderText text(source, fileName);
  std::string shared;
  while (text.ReadLine()) {
    const std::string& word = text.Word(0);
    if (word == "compute") {
      shader->SetName(text.Word(1));
    } else if (word == "shared:") {
      // Holds for the kernels below it, and a second block replaces the first instead of adding to
      // it.
      shared = text.ReadCode();
    } else if (word == "kernel") {
      ComputeKernel kernel{.name = text.Word(1)};
      // "kernel Fill 8 8 1" has the name as word 1 and the group's size as words 2 to 4.
      for (int i = 0; i < 3; ++i) kernel.groupSize[i] = text.Integer(2 + i, 1, 1024);
      kernel.code = shared + text.ReadCode();
      shader->_kernels.push_back(std::move(kernel));
    } else {
      text.Refuse("unknown word '" + word + "'");
    }
  }
  if (shader->_kernels.empty()) text.Refuse("it has no kernel");
  // One set of values per kernel, so that an index from FindKernel() fits both lists.
  shader->kernelValues.resize(shader->_kernels.size());
  return shader;
}

bool ComputeShader::HasKernel(std::string_view name) const {
  return std::any_of(_kernels.begin(), _kernels.end(), [&](auto& kernel) { return kernel.name == name; });
}
int ComputeShader::FindKernel(std::string_view name) const {
  for (size_t i = 0; i < _kernels.size(); ++i) {
    if (_kernels[i].name == name) return static_cast<int>(i);
  }
  throw KeyNotFoundException(fmt::format("The compute shader '{}' has no kernel '{}'", GetName(), name));
}

RT_CLASS(ComputeShader, RT_BASES(GraphicsResource));

}  // namespace rt
