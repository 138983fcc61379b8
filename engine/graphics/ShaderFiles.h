#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "engine/core/Object.h"

namespace rt {

class Shader;

// The shaders and included files that ship with the app. The package of the assets says how they are read.
struct ShaderFiles {
  static ShaderFiles& Get();

  // Returns the text of the file at that path below the resources, or none when there is no such file.
  std::optional<std::string> (*readText)(std::string_view path) = nullptr;
  // Returns the shader of that name, or none.
  Ref<Shader> (*loadShader)(std::string_view name) = nullptr;

  // Returns the number by which the compiler knows an included file. A shader's own text has the number 0.
  static int GetNumber(const std::string& path);
  // Puts the names of included files in place of their numbers in the compiler's messages.
  static std::string NameFiles(std::string_view messages);
};

}  // namespace rt
