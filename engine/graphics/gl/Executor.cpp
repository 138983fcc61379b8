#include "engine/graphics/gl/Executor.h"

#include "engine/core/Log.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/graphics/Texture2D.h"
#include "engine/graphics/Winding.h"
#include "engine/graphics/gl/Context.h"

namespace rt::gl {
namespace {

GLenum FactorOf(BlendFactor factor) {
  constexpr GLenum factors[] = {GL_ZERO,      GL_ONE,
                                GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR,
                                GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA,
                                GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR,
                                GL_DST_ALPHA, GL_ONE_MINUS_DST_ALPHA};
  return factors[static_cast<int>(factor)];
}
GLenum EquationOf(BlendOperation operation) {
  constexpr GLenum equations[] = {GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
  return equations[static_cast<int>(operation)];
}
GLenum FunctionOf(CompareFunction function) { return GL_NEVER + static_cast<GLenum>(function); }
GLenum OperationOf(StencilOperation operation) {
  constexpr GLenum operations[] = {GL_KEEP, GL_ZERO,   GL_REPLACE,   GL_INCR,
                                   GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
  return operations[static_cast<int>(operation)];
}
void Switch(GLenum what, bool on) { on ? glEnable(what) : glDisable(what); }

const ShaderValue* FindIn(const std::array<const ShaderValues*, 4>& sources, int property) {
  for (const ShaderValues* source : sources) {
    const ShaderValue* value = source ? source->Find(property) : nullptr;
    if (value) return value;
  }
  return nullptr;
}

// Whether triangles turn round.
bool IsMirrored(const Matrix4x4& m) {
  return Dot(Cross(m.GetColumn(0).XYZ(), m.GetColumn(1).XYZ()), m.GetColumn(2).XYZ()) < 0;
}

}  // namespace

Executor::Executor()
    : _instances(Handle<Kind::Buffer>::Make()),
      _noVertices(Handle<Kind::VertexArray>::Make()),
      _emptyBuffer(New<GraphicsBuffer>(GraphicsBuffer::Target::Constant, 4096, 16)),
      _fullScreen(MakeFullScreenTriangle()),
      _copy(New<Material>(Shader::Find("Hidden/Blit"))) {
  SetScreenSize(1280, 720);
  // What shaders read of attributes that a mesh lacks.
  glVertexAttrib4f(static_cast<GLuint>(VertexAttribute::Normal), 0, 0, -1, 0);
  glVertexAttrib4f(static_cast<GLuint>(VertexAttribute::Tangent), 1, 0, 0, 1);
  glVertexAttrib4f(static_cast<GLuint>(VertexAttribute::Color), 1, 1, 1, 1);
}

void Executor::SetScreenSize(int width, int height) {
  if (_screen && _screen->GetWidth() == width && _screen->GetHeight() == height) return;
  MakeScreen(width, height);
}

void Executor::SetScreenSamples(int samples) {
  _screenSamples = samples;
  MakeScreen(_screen->GetWidth(), _screen->GetHeight());
}

void Executor::MakeScreen(int width, int height) {
  _screen = New<RenderTexture>(RenderTextureDescriptor{
      .width = width, .height = height, .depth = TextureFormat::D24S8, .samples = _screenSamples});
  _screen->SetName("Screen");
}

void Executor::DeleteUnused() {
  auto deleted = DeletePending();
  if (deleted.empty()) return;
  _targets.Forget(deleted);
  _units.fill(0);
}

void Executor::Run(const std::vector<command::Any>& commands) {
  DeleteUnused();
  for (auto& any : commands) {
    try {
      std::visit([this](auto& one) { Do(one); }, any);
    } catch (const Exception&) {
      LogException(std::current_exception());
    }
  }
}

void Executor::EndFrame() {
  _targets.Unbind();
  for (auto& [id, texture] : _temporaries) RenderTexture::ReleaseTemporary(texture);
  _temporaries.clear();
  RenderTexture::AgeTemporaries();
  DeleteUnused();
}

Ref<Texture> Executor::Find(const TargetId& id) const {
  switch (id.kind) {
    case TargetId::Kind::None:
      return nullptr;
    case TargetId::Kind::CameraTarget:
      return _cameraTarget ? _cameraTarget : _screen;
    case TargetId::Kind::Texture:
      return id.texture ? id.texture : nullptr;
    case TargetId::Kind::Property:
      break;
  }
  // A name may stand for another one; names that stand for each other lead nowhere.
  constexpr int kMostSteps = 4;
  for (int name = id.property, step = 0; step < kMostSteps; ++step) {
    auto temporary = _temporaries.find(name);
    if (temporary != _temporaries.end()) return temporary->second;
    auto value = std::get_if<TextureValue>(ShaderGlobals::GetValues().Find(name));
    if (!value) break;
    if (value->target.kind != TargetId::Kind::Property) return Find(value->target);
    name = value->target.property;
  }
  return nullptr;
}

void Executor::Do(const command::GetTemporary& c) {
  Do(command::ReleaseTemporary{c.id});
  ShaderGlobals::GetValues().Remove(c.id);  // samplers of this name read the new target
  _temporaries[c.id] = RenderTexture::GetTemporary(c.descriptor);
}
void Executor::Do(const command::ReleaseTemporary& c) {
  auto found = _temporaries.find(c.id);
  if (found == _temporaries.end()) return;
  RenderTexture::ReleaseTemporary(found->second);
  _temporaries.erase(found);
}

void Executor::BindTargets(const std::vector<Targets::Part>& colors, const Targets::Part& depth) {
  _targets.Bind(colors, depth);
  glViewport(0, 0, _targets.GetWidth(), _targets.GetHeight());
}
void Executor::UseCameraTargetIfNone() {
  if (_targets.IsBound()) return;
  Targets::Part part = PartOf(TargetId::CameraTarget());
  BindTargets({part}, part);
}

void Executor::Do(const command::SetTargets& c) {
  std::vector<Targets::Part> colors;
  std::vector<GLenum> unimportant;
  for (auto& binding : c.colors) {
    if (binding.load == LoadAction::DontCare)
      unimportant.push_back(static_cast<GLenum>(GL_COLOR_ATTACHMENT0 + colors.size()));
    colors.push_back(PartOf(binding.target));
  }
  if (c.depth.load == LoadAction::DontCare) unimportant.push_back(GL_DEPTH_ATTACHMENT);
  BindTargets(colors, PartOf(c.depth.target));
  // Phones need not read back what will be drawn over.
  if (_targets.IsBound() && !unimportant.empty())
    glInvalidateFramebuffer(GL_FRAMEBUFFER, static_cast<GLsizei>(unimportant.size()), unimportant.data());
}

void Executor::Do(const command::SetScissor& c) {
  Switch(GL_SCISSOR_TEST, c.area.has_value());
  if (c.area) glScissor(c.area->x, c.area->y, std::max(c.area->width, 0), std::max(c.area->height, 0));
}

void Executor::Do(const command::Clear& c) {
  UseCameraTargetIfNone();
  glColorMask(true, true, true, true);
  glDepthMask(true);
  glStencilMask(255);
  _state.reset();
  glClearColor(c.value.r, c.value.g, c.value.b, c.value.a);
  glClearDepthf(c.depthValue);
  glClearStencil(c.stencilValue);
  glClear((c.color ? GL_COLOR_BUFFER_BIT : 0) | (c.depth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : 0));
}

void Executor::Do(const command::OverrideState& c) {
  _depthOverride = c.depth;
  _stencilOverride = c.stencil;
}
void Executor::Do(const command::BeginSample& c) {
  glPushDebugGroup(GL_DEBUG_SOURCE_APPLICATION, 0, -1, c.name.c_str());
}
void Executor::Do(const command::SetKeyword& c) {
  KeywordSet& keywords = ShaderGlobals::GetKeywords();
  c.on ? keywords.Enable(c.id) : keywords.Disable(c.id);
}

void Executor::ApplyState(PassState s) {
  if (_depthOverride) s.depth = *_depthOverride;
  if (_stencilOverride) s.stencil = *_stencilOverride;
  if (_state == s) return;
  _state = s;
  Switch(GL_CULL_FACE, s.cull != CullMode::Off);
  glCullFace(s.cull == CullMode::Front ? GL_FRONT : GL_BACK);
  Switch(GL_BLEND, !(s.blend == BlendState()));
  glBlendFuncSeparate(FactorOf(s.blend.source), FactorOf(s.blend.destination), FactorOf(s.blend.sourceAlpha),
                      FactorOf(s.blend.destinationAlpha));
  glBlendEquation(EquationOf(s.blend.operation));
  // Without the test nothing is written either.
  Switch(GL_DEPTH_TEST, s.depth.test != CompareFunction::Always || s.depth.write);
  glDepthFunc(FunctionOf(s.depth.test));
  glDepthMask(s.depth.write);
  Switch(GL_STENCIL_TEST, s.stencil.enabled);
  glStencilFunc(FunctionOf(s.stencil.test), s.stencil.reference, s.stencil.readMask);
  glStencilOp(OperationOf(s.stencil.fail), OperationOf(s.stencil.depthFail), OperationOf(s.stencil.pass));
  glStencilMask(s.stencil.writeMask);
  glColorMask(s.colorMask & 1, s.colorMask & 2, s.colorMask & 4, s.colorMask & 8);
  Switch(GL_POLYGON_OFFSET_FILL, s.offsetFactor != 0 || s.offsetUnits != 0);
  glPolygonOffset(s.offsetFactor, s.offsetUnits);
}

void Executor::BindTexture(const Program::Resource& sampler, const ShaderValue* value) {
  auto wanted = value ? std::get_if<TextureValue>(value) : nullptr;
  // A temporary target goes by the sampler's own name.
  Ref<Texture> texture = Find(wanted ? wanted->target : TargetId(PropertyId(sampler.property)));
  bool plain = sampler.type == GL_SAMPLER_2D;
  if (!texture && plain) texture = Texture2D::White();
  GLenum target = GL_TEXTURE_2D;
  GLuint name = 0;
  if (texture) {
    DeviceTexture& own = Prepare(*texture);
    target = own.target;
    name = wanted && wanted->element == TextureElement::Depth && own.depth ? own.depth : own.texture;
  } else {
    name = GetMissingTexture(sampler.type, target);
  }
  if (_units[sampler.unit] == name) return;
  _units[sampler.unit] = name;
  glActiveTexture(GL_TEXTURE0 + sampler.unit);
  glBindTexture(target, name);
}

void Executor::BindImage(const Program::Resource& image, const ShaderValue* value) {
  auto wanted = value ? std::get_if<TextureValue>(value) : nullptr;
  Ref<Texture> texture = wanted ? Find(wanted->target) : nullptr;
  if (!texture) throw InvalidOperationException("No texture is set for '" + PropertyId(image.property).GetName() + "'");
  GLenum format = GetPixelFormat(GetRandomWriteFormat(texture->GetFormat())).internal;
  glBindImageTexture(image.unit, Prepare(*texture).texture, wanted->target.mipLevel, true, 0, GL_READ_WRITE, format);
}

void Executor::BindBuffer(GLenum target, const Program::Resource& block, const ShaderValue* value) {
  auto wanted = value ? std::get_if<Ref<GraphicsBuffer>>(value) : nullptr;
  GraphicsBuffer& buffer = wanted && *wanted ? **wanted : *_emptyBuffer;
  glBindBufferBase(target, block.unit, Prepare(buffer).buffer);
}

void Executor::Use(Program& program, const Sources& sources, const Matrix4x4& matrix) {
  static const int objectToWorld = PropertyId("engine_ObjectToWorld").value;
  glUseProgram(program.program);
  for (auto& uniform : program.uniforms) {
    if (uniform.property == objectToWorld) {
      Send(uniform, matrix);
    } else if (uniform.texture) {
      const ShaderValue* value = FindIn(sources, uniform.texture);
      auto wanted = value ? std::get_if<TextureValue>(value) : nullptr;
      Ref<Texture> texture = Find(wanted ? wanted->target : TargetId(PropertyId(uniform.texture)));
      float width = texture ? static_cast<float>(texture->GetWidth()) : 1,
            height = texture ? static_cast<float>(texture->GetHeight()) : 1;
      Send(uniform, Vector4{1 / width, 1 / height, width, height});
    } else {
      const ShaderValue* value = FindIn(sources, uniform.property);
      value ? Send(uniform, *value) : Send(uniform, uniform.missing);
    }
  }
  for (auto& sampler : program.samplers) BindTexture(sampler, FindIn(sources, sampler.property));
  for (auto& image : program.images) BindImage(image, FindIn(sources, image.property));
  for (auto& block : program.constantBuffers) BindBuffer(GL_UNIFORM_BUFFER, block, FindIn(sources, block.property));
  for (auto& block : program.buffers) BindBuffer(GL_SHADER_STORAGE_BUFFER, block, FindIn(sources, block.property));
}

template <class F>
void Executor::DrawPasses(const Ref<Material>& material, int pass, const Matrix4x4& matrix, const ShaderValues* values,
                          const std::vector<Matrix4x4>* instances, F draw, const Ref<Shader>& overrideShader) {
  if (!material || !material->GetShader()) return;
  UseCameraTargetIfNone();
  Shader& shader = overrideShader ? *overrideShader : *material->GetShader();
  int count = static_cast<int>(shader.GetPasses().size());
  if (pass >= count)
    throw ArgumentOutOfRangeException("pass", fmt::format("The shader '{}' has no pass {}", shader.GetName(), pass));
  const bool isMirrored = IsMirrored(matrix);
  glFrontFace(isMirrored != Winding::isInverted ? GL_CCW : GL_CW);
  // Where some copies are mirrored and others are not, no side can be left out.
  const bool needsBothSides =
      instances && std::ranges::any_of(*instances, [&](const Matrix4x4& m) { return IsMirrored(m) != isMirrored; });
  for (int i = std::max(pass, 0); i < (pass < 0 ? count : pass + 1); ++i) {
    Program* program = Prepare(shader, i, material->keywords, ShaderGlobals::GetKeywords(), instances != nullptr);
    if (!program) continue;
    PassState state = shader.GetPasses()[i].state;
    if (needsBothSides) state.cull = CullMode::Off;
    ApplyState(state);
    Use(*program, {values, &material->values, &shader.GetDefaults(), &ShaderGlobals::GetValues()}, matrix);
    draw();
  }
}

static void DrawSubMesh(Mesh& mesh, int subMesh, int instances) {
  const SubMesh& part = mesh.GetSubMeshes()[subMesh];
  auto own = static_cast<DeviceMesh*>(mesh.deviceObject.get());
  auto first = reinterpret_cast<const void*>(static_cast<size_t>(part.firstIndex) * own->indexSize);
  glDrawElementsInstancedBaseVertex(GetMode(part.topology), part.indexCount, own->indexType, first, instances,
                                    part.baseVertex);
}

void Executor::Do(const command::DrawMesh& c) {
  if (!c.mesh || c.subMesh >= c.mesh->GetSubMeshCount() || c.mesh->GetSubMeshes()[c.subMesh].indexCount == 0) return;
  DeviceMesh& own = Prepare(*c.mesh);
  DrawPasses(
      c.material, c.pass, c.matrix, c.values.get(), nullptr,
      [&] {
        glBindVertexArray(own.layout);
        DrawSubMesh(*c.mesh, c.subMesh, 1);
      },
      c.shader);
}

void Executor::Do(const command::DrawInstanced& c) {
  if (!c.mesh || c.subMesh >= c.mesh->GetSubMeshCount()) return;
  DeviceMesh& own = Prepare(*c.mesh);
  glBindVertexArray(own.layout);
  glBindBuffer(GL_ARRAY_BUFFER, _instances);
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(c.matrices.size() * sizeof(Matrix4x4)), c.matrices.data(),
               GL_STREAM_DRAW);
  for (GLuint column = 0; column < 4; ++column) {
    GLuint location = kInstanceLocation + column;
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location, 4, GL_FLOAT, false, sizeof(Matrix4x4),
                          reinterpret_cast<const void*>(column * sizeof(Vector4)));
    glVertexAttribDivisor(location, 1);
  }
  DrawPasses(c.material, c.pass, c.matrices[0], c.values.get(), &c.matrices, [&] {
    glBindVertexArray(own.layout);
    DrawSubMesh(*c.mesh, c.subMesh, static_cast<int>(c.matrices.size()));
  });
  glBindVertexArray(own.layout);
  for (GLuint column = 0; column < 4; ++column) glDisableVertexAttribArray(kInstanceLocation + column);
}

void Executor::Do(const command::DrawProcedural& c) {
  DrawPasses(c.material, c.pass, c.matrix, c.values.get(), nullptr, [&] {
    glBindVertexArray(_noVertices);
    if (!c.indices) return glDrawArraysInstanced(GetMode(c.topology), 0, c.count, c.instances);
    int stride = c.indices->GetStride();
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, Prepare(*c.indices).buffer);
    GLenum type = stride == 1 ? GL_UNSIGNED_BYTE : stride == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
    glDrawElementsInstanced(GetMode(c.topology), c.count, type, nullptr, c.instances);
  });
}

void Executor::Do(const command::Blit& c) {
  static const PropertyId mainTexture("_MainTex"), fillsTarget("engine_FillsTarget");
  Targets::Part destination = PartOf(c.destination);
  if (!destination.texture) throw InvalidOperationException("There is nothing to copy a picture to");
  BindTargets({destination}, destination);
  ShaderValues values;
  values.Set(mainTexture, TextureValue{c.source});
  values.Set(fillsTarget, 1);
  Mesh& mesh = *_fullScreen;
  DeviceMesh& own = Prepare(mesh);
  DrawPasses(c.material ? c.material : _copy, c.pass, Matrix4x4::Identity(), &values, nullptr, [&] {
    glBindVertexArray(own.layout);
    DrawSubMesh(mesh, 0, 1);
  });
}

void Executor::Do(const command::CopyTexture& c) {
  _targets.Finish();
  _targets.Restore();
  WaitForDrawing();
  Targets::Part from = PartOf(c.source), to = PartOf(c.destination);
  if (!from.texture || !to.texture) throw InvalidOperationException("A texture to copy is missing");
  int width = std::max(from.texture->GetWidth() >> from.mipLevel, 1),
      height = std::max(from.texture->GetHeight() >> from.mipLevel, 1);
  RectInt area = c.area.value_or(RectInt{0, 0, width, height});
  DeviceTexture& source = Prepare(*from.texture);
  DeviceTexture& destination = Prepare(*to.texture);
  glCopyImageSubData(source.texture, source.target, from.mipLevel, area.x, area.y, from.slice, destination.texture,
                     destination.target, to.mipLevel, c.position.x, c.position.y, to.slice, area.width, area.height, 1);
}

void Executor::Do(const command::GenerateMips& c) {
  Ref<Texture> texture = Find(c.target);
  if (!texture || texture->GetMipCount() < 2) return;
  _targets.Finish();
  _targets.Restore();
  DeviceTexture& own = Prepare(*texture);
  glBindTexture(own.target, own.texture);
  glGenerateMipmap(own.target);
}

void Executor::Do(const command::WriteBuffer& c) {
  if (!c.buffer) return;
  c.buffer->SetBytes(c.bytes, c.offset);
  Prepare(*c.buffer);
}

void Executor::Do(const command::SetComputeValue& c) {
  if (!c.shader) return;
  (c.kernel < 0 ? c.shader->values : c.shader->kernelValues[c.kernel]).Set(c.id, c.value);
}

void Executor::Do(const command::Dispatch& c) {
  if (!c.shader) return;
  _targets.Finish();
  _targets.Restore();
  WaitForDrawing();
  const ShaderValues& own = c.shader->kernelValues[c.kernel];
  std::string formats;
  for (auto& entry : own.GetEntries()) {
    auto value = std::get_if<TextureValue>(&entry.value);
    auto texture = value ? Cast<RenderTexture>(Find(value->target)) : nullptr;
    if (!texture || !texture->GetDescriptor().randomWrite) continue;
    formats += fmt::format("#define {}_FORMAT {}\n", PropertyId(entry.id).GetName(),
                           GetImageLayout(GetRandomWriteFormat(texture->GetFormat())));
  }
  Program* program = Prepare(*c.shader, c.kernel, formats);
  if (!program) return;
  Use(*program, {&own, &c.shader->values, &ShaderGlobals::GetValues()}, Matrix4x4::Identity());
  glDispatchCompute(c.groups[0], c.groups[1], c.groups[2]);
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
}

}  // namespace rt::gl
