/*
 * Turns shader passes and compute kernels into linked GL programs, keeps them by variant and sends
 * uniform values to them. Both Prepare functions look in the cache that hangs on the shader, and
 * on a miss put the source text together and hand it to Build. Build compiles and links, then asks
 * the program for its uniforms, samplers, images and blocks and lists them by property id. Send
 * later takes one of those uniforms with a value and skips what the program already holds.
 */
#include "engine/graphics/gl/Programs.h"

#include "engine/core/Log.h"
#include "engine/graphics/ShaderFiles.h"
#include "engine/graphics/gl/Textures.h"

namespace rt::gl {
namespace {

// Counts the attempts, failed ones included.
int compiledCount = 0;

// Heads the source of each stage: GLSL wants #version before anything else, so the text begins
// right after the bracket, without a line break.
constexpr const char* kPrecision = R"(#version 320 es
precision highp float;
precision highp int;
precision highp sampler2D;
precision highp sampler3D;
precision highp samplerCube;
precision highp sampler2DArray;
precision highp sampler2DShadow;
precision highp sampler2DArrayShadow;
precision highp samplerCubeShadow;
precision highp isampler2D;
precision highp usampler2D;
precision highp image2D;
precision highp image3D;
precision highp uimage2D;
precision highp uimage3D;
)";

// Has to follow the defines, since INSTANCED decides whether the object matrix is an attribute or
// a uniform. As an attribute the mat4 takes the locations 12 to 15. NormalToWorld uses cofactors,
// which need no division and so also work for a flat matrix: a scale of (2, 1, 1) turns the normal
// (1, 1, 0) into (1, 2, 0). The dot product is the determinant; where it is negative, the sign is
// turned back.
constexpr const char* kVertexStart = R"(
#define VERTEX_STAGE
layout(location = 0) in vec4 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec4 inTangent;
layout(location = 3) in vec4 inColor;
layout(location = 4) in vec4 inUV0;
layout(location = 5) in vec4 inUV1;
layout(location = 6) in vec4 inUV2;
layout(location = 7) in vec4 inUV3;
layout(location = 8) in vec4 inUV4;
layout(location = 9) in vec4 inUV5;
layout(location = 10) in vec4 inUV6;
layout(location = 11) in vec4 inUV7;
#ifdef INSTANCED
layout(location = 12) in mat4 engine_ObjectToWorld;
#else
uniform mat4 engine_ObjectToWorld;
#endif
uniform mat4 engine_MatrixVP;
uniform bool engine_FillsTarget;  // a picture is copied
vec3 ObjectToWorld(vec3 point) { return (engine_ObjectToWorld * vec4(point, 1.0)).xyz; }
vec4 ObjectToClip(vec3 point) {
  return engine_FillsTarget ? vec4(point, 1.0) : engine_MatrixVP * (engine_ObjectToWorld * vec4(point, 1.0));
}
// Right for any scale, also of what is mirrored or flat; not normalised.
vec3 NormalToWorld(vec3 normal) {
  mat3 m = mat3(engine_ObjectToWorld);
  mat3 cofactors = mat3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1]));
  return cofactors * (dot(m[0], cofactors[0]) < 0.0 ? -normal : normal);
}
)";

// The compiler's text, or none when it took the code.
std::string Compile(GLuint program, GLenum stage, const std::string& code) {
  GLuint shader = glCreateShader(stage);
  const char* text = code.c_str();
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  GLint done = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &done);
  std::string error;
  if (done) {
    glAttachShader(program, shader);
  } else {
    // A longer log is cut off at 1999 characters.
    char log[2000] = "";
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    error = ShaderFiles::NameFiles(log);
  }
  // An attached shader is only marked here and lives as long as the program holds it; one that
  // failed goes at once.
  glDeleteShader(shader);
  return error;
}
// Like Compile, gives an empty text for success. Build calls it when all stages have compiled.
std::string Link(GLuint program) {
  glLinkProgram(program);
  GLint done = 0;
  glGetProgramiv(program, GL_LINK_STATUS, &done);
  if (done) return {};
  char log[2000] = "";
  glGetProgramInfoLog(program, sizeof log, nullptr, log);
  return std::string("linking: ") + log;
}

// FindUniforms gives a texture unit to the types in this list. Another sampler type would land
// among the plain uniforms, where Send finds no row for it and skips it.
bool IsSampler(GLenum type) {
  constexpr GLenum samplers[] = {GL_SAMPLER_2D,
                                 GL_SAMPLER_3D,
                                 GL_SAMPLER_CUBE,
                                 GL_SAMPLER_2D_ARRAY,
                                 GL_SAMPLER_2D_SHADOW,
                                 GL_SAMPLER_CUBE_SHADOW,
                                 GL_SAMPLER_2D_ARRAY_SHADOW,
                                 GL_INT_SAMPLER_2D,
                                 GL_UNSIGNED_INT_SAMPLER_2D,
                                 GL_UNSIGNED_INT_SAMPLER_3D};
  return std::ranges::count(samplers, type) > 0;
}
bool IsImage(GLenum type) {
  return type == GL_IMAGE_2D || type == GL_IMAGE_3D || type == GL_IMAGE_2D_ARRAY || type == GL_UNSIGNED_INT_IMAGE_2D ||
         type == GL_UNSIGNED_INT_IMAGE_3D;
}

// Sorts the active uniforms of a linked program into samplers, images and plain values.
void FindUniforms(Program& result) {
  GLuint program = result.program;
  GLint count = 0;
  glGetProgramiv(program, GL_ACTIVE_UNIFORMS, &count);
  // glUniform1i works on the program in use. It stays in use afterwards, so a build changes the
  // caller's current program.
  glUseProgram(program);
  for (GLint i = 0; i < count; ++i) {
    char buffer[200];
    GLint size = 0;
    GLenum type = 0;
    glGetActiveUniform(program, i, sizeof buffer, nullptr, &size, &type, buffer);
    GLint location = glGetUniformLocation(program, buffer);
    if (location < 0) continue;  // inside a block
    std::string_view name = buffer;
    // GL reports an array by its first element: "_Weights[0]" becomes "_Weights", the name under
    // which values are set.
    if (name.ends_with("[0]")) name.remove_suffix(3);
    int property = PropertyId(name).value;
    if (IsSampler(type)) {
      // Units are handed out from 0 in the order found, and the program remembers them, so this is
      // done once for each program.
      auto unit = static_cast<GLuint>(result.samplers.size());
      glUniform1i(location, static_cast<GLint>(unit));
      result.samplers.push_back({property, type, unit});
    } else if (IsImage(type)) {
      // OpenGL ES doesn't let the API choose an image's unit. It comes from the binding in the
      // shader's layout and is read back.
      GLint unit = 0;
      glGetUniformiv(program, location, &unit);
      result.images.push_back({property, type, static_cast<GLuint>(unit)});
    } else {
      Program::Uniform uniform{location, property, type, size};
      if (name.ends_with("_ST")) uniform.missing = {1, 1, 0, 0};
      // The ending has 10 characters: "_MainTex_TexelSize" gives the property of "_MainTex".
      if (name.ends_with("_TexelSize")) uniform.texture = PropertyId(name.substr(0, name.size() - 10)).value;
      result.uniforms.push_back(std::move(uniform));
    }
  }
}

void FindBlocks(Program& result) {
  GLuint program = result.program;
  char name[200];
  GLint count = 0;
  glGetProgramiv(program, GL_ACTIVE_UNIFORM_BLOCKS, &count);
  for (GLint i = 0; i < count; ++i) {
    glGetActiveUniformBlockName(program, i, sizeof name, nullptr, name);
    // Uniform blocks take their own index as binding, whatever the shader says.
    glUniformBlockBinding(program, i, i);
    result.constantBuffers.push_back({PropertyId(name).value, 0, static_cast<GLuint>(i)});
  }
  glGetProgramInterfaceiv(program, GL_SHADER_STORAGE_BLOCK, GL_ACTIVE_RESOURCES, &count);
  for (GLint i = 0; i < count; ++i) {
    // A storage block's binding can't be set from outside in OpenGL ES, so the one in the shader's
    // layout is asked for.
    const GLenum asked = GL_BUFFER_BINDING;
    GLint binding = 0;
    glGetProgramResourceName(program, GL_SHADER_STORAGE_BLOCK, i, sizeof name, nullptr, name);
    glGetProgramResourceiv(program, GL_SHADER_STORAGE_BLOCK, i, 1, &asked, 1, nullptr, &binding);
    result.buffers.push_back({PropertyId(name).value, 0, static_cast<GLuint>(binding)});
  }
}

// Null when the code is wrong or reads too many textures; the reason is in the log by then, and
// the half-made program's name goes to DeleteLater with its handle.
std::unique_ptr<Program> Build(const std::string& title, std::span<const std::pair<GLenum, std::string>> stages) {
  ++compiledCount;
  auto result = std::make_unique<Program>();
  result->program = Handle<Kind::Program>::Make();
  std::string error;
  // All stages are compiled even after one has failed, so that the log shows the errors of each
  // together. Linking would add nothing to them and is left out then.
  for (auto& [stage, code] : stages) error += Compile(result->program, stage, code);
  if (error.empty()) error = Link(result->program);
  if (!error.empty()) {
    LogError(fmt::format("The {} does not compile:\n{}", title, error));
    return nullptr;
  }
  FindUniforms(*result);
  // The samplers have the units from 0 to kWorkUnit - 1. The next is where textures are prepared,
  // and a sampler there would lose its texture.
  if (result->samplers.size() > kWorkUnit) {
    LogError(fmt::format("The {} reads more than {} textures", title, kWorkUnit));
    return nullptr;
  }
  FindBlocks(*result);
  return result;
}

// Held by the shader's deviceObject, so the programs go when the shader does. A null entry marks
// code that failed.
struct Programs : DeviceObject {
  std::map<std::pair<int, uint64_t>, std::unique_ptr<Program>> variants;  // by pass and variant
  std::map<std::pair<int, std::string>, std::unique_ptr<Program>> kernels;
};
Programs& ProgramsOf(GraphicsResource& resource) {
  if (!resource.deviceObject) resource.deviceObject = std::make_unique<Programs>();
  // The cast isn't checked: a shader's deviceObject must hold nothing but Programs.
  return static_cast<Programs&>(*resource.deviceObject);
}

// Which keyword of a choice is defined: the first enabled one, else "none" or the first of all.
size_t Choose(const std::vector<int>& choice, const KeywordSet& own, const KeywordSet& global) {
  for (size_t i = 0; i < choice.size(); ++i) {
    // Zero means no keyword and can't match. When several are enabled, the order in the choice
    // decides, not whether the set is own or global. With 8 enabled, {0, 5, 8} gives 2; with
    // nothing enabled, {5, 8} gives 0, so 5 is defined.
    if (choice[i] && (own.Contains(choice[i]) || global.Contains(choice[i]))) return i;
  }
  auto none = std::find(choice.begin(), choice.end(), 0);
  return none == choice.end() ? 0 : none - choice.begin();
}

}  // namespace

int GetCompiledCount() { return compiledCount; }

Program* Prepare(Shader& shader, int passIndex, const KeywordSet& own, const KeywordSet& global, bool instanced) {
  const ShaderPass& pass = shader.GetPasses()[passIndex];
  uint64_t variant = instanced;
  // Packs the picks into one number, each choice being a digit whose base is its size. Instanced,
  // with picks 1 of 2 and 2 of 3: 1 * 2 + 1 = 3, then 3 * 3 + 2 = 11; not instanced, the same
  // picks give 5. Different picks of a pass get different numbers as long as 64 bits suffice.
  for (auto& choice : pass.variants) variant = variant * choice.size() + Choose(choice, own, global);
  auto& variants = ProgramsOf(shader).variants;
  auto found = variants.find({passIndex, variant});
  // May be null, for a variant that failed before.
  if (found != variants.end()) return found->second.get();

  std::string defines = instanced ? "#define INSTANCED\n" : "";
  for (auto& choice : pass.variants) {
    // Must be the same pick as in the number above, or a program would be stored under another
    // variant's key.
    int keyword = choice[Choose(choice, own, global)];
    if (keyword) defines += "#define " + PropertyId(keyword).GetName() + "\n";
  }
  // The order matters: version and precision, then the defines, then the code that tests them.
  const std::pair<GLenum, std::string> stages[] = {
      {GL_VERTEX_SHADER, kPrecision + defines + kVertexStart + pass.vertex},
      {GL_FRAGMENT_SHADER, kPrecision + defines + "#define FRAGMENT_STAGE\n" + pass.fragment}};
  std::string title = fmt::format("shader '{}' in '{}', pass '{}'", shader.GetName(), shader.GetFileName(), pass.name);
  // A null result is stored as well, which keeps wrong code from being compiled again at each
  // draw.
  return (variants[{passIndex, variant}] = Build(title, stages)).get();
}

Program* Prepare(ComputeShader& shader, int index, const std::string& formats) {
  auto& kernels = ProgramsOf(shader).kernels;
  // The formats belong to the key because they are compiled into the text: the same kernel writing
  // to another format is another program.
  auto found = kernels.find({index, formats});
  if (found != kernels.end()) return found->second.get();
  const ComputeKernel& kernel = shader.GetKernels()[index];
  std::string group = fmt::format("layout(local_size_x = {}, local_size_y = {}, local_size_z = {}) in;\n",
                                  kernel.groupSize[0], kernel.groupSize[1], kernel.groupSize[2]);
  const std::pair<GLenum, std::string> stage[] = {{GL_COMPUTE_SHADER, kPrecision + formats + group + kernel.code}};
  std::string title = fmt::format("compute shader '{}', kernel '{}'", shader.GetName(), kernel.name);
  return (kernels[{index, formats}] = Build(title, stage)).get();
}

namespace {

// A value as a row of numbers, and how many belong to one element.
std::span<const float> FloatsOf(const ShaderValue& value, int& stride) {
  // Views the items as plain floats without copying, which needs Vector4 and Matrix4x4 to be
  // exactly 4 and 16 floats. The span is good for as long as the value lives.
  auto list = [&](auto& items, int size) {
    stride = size;
    return std::span(reinterpret_cast<const float*>(items.data()), items.size() * size);
  };
  stride = 1;
  // An int matches none of these cases and gives an empty row; Send takes it separately, so that
  // large ones aren't rounded by a trip through float.
  if (auto v = std::get_if<float>(&value)) return {v, 1};
  if (auto v = std::get_if<Vector4>(&value)) return stride = 4, std::span(&v->x, 4);
  if (auto v = std::get_if<Matrix4x4>(&value)) return stride = 16, std::span(v->m);
  if (auto v = std::get_if<std::vector<float>>(&value)) return list(*v, 1);
  if (auto v = std::get_if<std::vector<Vector4>>(&value)) return list(*v, 4);
  if (auto v = std::get_if<std::vector<Matrix4x4>>(&value)) return list(*v, 16);
  return {};
}

// How the device takes a type of uniform: as integers where it has a way for those.
struct UniformType {
  GLenum type;
  int components;
  void (*sendFloats)(GLint location, GLsizei count, const GLfloat* values);
  void (*sendIntegers)(GLint location, GLsizei count, const GLint* values) = nullptr;
};
// Each row has one of the two functions. Send tells by sendIntegers whether the cells are to hold
// integers or the bits of floats.
constexpr UniformType kUniformTypes[] = {
    {GL_FLOAT_VEC4, 4, glUniform4fv},
    {GL_FLOAT_MAT4, 16, [](GLint at, GLsizei count, const GLfloat* m) { glUniformMatrix4fv(at, count, false, m); }},
    {GL_FLOAT, 1, glUniform1fv},
    {GL_FLOAT_VEC2, 2, glUniform2fv},
    {GL_FLOAT_VEC3, 3, glUniform3fv},
    {GL_INT, 1, nullptr, glUniform1iv},
    {GL_BOOL, 1, nullptr, glUniform1iv},
    {GL_UNSIGNED_INT, 1, nullptr,
     [](GLint at, GLsizei count, const GLint* n) { glUniform1uiv(at, count, reinterpret_cast<const GLuint*>(n)); }},
    {GL_INT_VEC2, 2, nullptr, glUniform2iv},
    {GL_INT_VEC3, 3, nullptr, glUniform3iv},
    {GL_INT_VEC4, 4, nullptr, glUniform4iv}};

}  // namespace

// Converts the value to the uniform's own type and size, then sends it if the result differs from
// what was sent last.
void Send(Program::Uniform& uniform, const ShaderValue& value) {
  const UniformType* type = std::ranges::find(kUniformTypes, uniform.type, &UniformType::type);
  // A type without a row is left alone, and no error is raised.
  if (type == std::end(kUniformTypes)) return;
  int stride = 1;
  std::span<const float> from = FloatsOf(value, stride);
  const int* exact = std::get_if<int>(&value);
  // What the value doesn't have is zero. The cells hold floats or integers, as the shader wants them.
  static std::vector<uint32_t> cells;
  // The static cells are reused from call to call, so they are wiped first, and two threads must
  // not be in here at once.
  cells.assign(static_cast<size_t>(uniform.count) * type->components, 0);
  // Fills the first component of the first element; the others stay zero. A 3 for a float uniform
  // is stored as the bits of 3.0.
  if (exact) cells[0] = type->sendIntegers ? *exact : std::bit_cast<uint32_t>(static_cast<float>(*exact));
  // Copies what both sides have. A Vector4 for a vec2[3] has one element of stride 4, so x and y
  // fill the first vec2 and the other two stay zero. Five floats for a float[3] lose the last two.
  for (int i = 0; i < std::min(uniform.count, static_cast<int>(from.size()) / stride); ++i) {
    for (int c = 0; c < std::min(type->components, stride); ++c) {
      float number = from[i * stride + c];
      cells[i * type->components + c] = type->sendIntegers ? ToInt(number) : std::bit_cast<uint32_t>(number);
    }
  }
  // Compares bits after the conversion. Nothing has been sent at first, so even an all-zero value
  // goes out once. This holds because a program keeps its uniforms, and breaks if they are set by
  // other means than Send.
  if (cells == uniform.sent) return;
  uniform.sent = cells;
  if (type->sendIntegers)
    type->sendIntegers(uniform.location, uniform.count, reinterpret_cast<const GLint*>(cells.data()));
  else
    type->sendFloats(uniform.location, uniform.count, reinterpret_cast<const GLfloat*>(cells.data()));
}

}  // namespace rt::gl
