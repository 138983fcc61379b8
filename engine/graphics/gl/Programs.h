#pragma once
#include "engine/graphics/ComputeShader.h"
#include "engine/graphics/Shader.h"
#include "engine/graphics/gl/Handles.h"

namespace rt::gl {

// One compiled variant and what it asks for by name.
struct Program {
  struct Uniform {
    GLint location;
    int property;
    GLenum type;
    int count;
    int texture = 0;  // the property whose size a "_TexelSize" gives
    Vector4 missing;  // what it is when nobody set it
    std::vector<uint32_t> sent;
  };
  struct Resource {  // a sampler or image at a unit, a buffer at a binding
    int property;
    GLenum type;
    GLuint unit;
  };
  Handle<Kind::Program> program;
  std::vector<Uniform> uniforms;
  std::vector<Resource> samplers, images, constantBuffers, buffers;
};

// The pass with the enabled keywords, compiled on first use. Null, and an error in the log once, for wrong code.
Program* Prepare(Shader& shader, int pass, const KeywordSet& own, const KeywordSet& global, bool instanced);
// The kernel for images of these formats ("#define Result_FORMAT rgba8" lines).
Program* Prepare(ComputeShader& shader, int kernel, const std::string& formats);

// Sends a value where it differs from the last one. The program must be in use.
void Send(Program::Uniform& uniform, const ShaderValue& value);

int GetCompiledCount();

}  // namespace rt::gl
