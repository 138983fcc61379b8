#include "engine/core/Log.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/graphics/Sprite.h"
#include "engine/graphics/TextureTools.h"
#include "tests/support/LogCapture.h"

using namespace rt;

namespace {

// Draws into a texture of 256 x 256 pixels and reads it back.
class Picture : public testing::Test {
 protected:
  Picture() {
    commands->SetRenderTarget(target);
    commands->ClearRenderTarget(true, true, {0.2f, 0.2f, 0.3f, 1});
  }
  ~Picture() override {
    GraphicsDevice::Get().EndFrame();
    EXPECT_EQ(log.Lines(LogType::Error), std::vector<std::string>());
    ShaderGlobals::Clear();
  }
  Image Draw() {
    GraphicsDevice::Get().Execute(*commands);
    return GraphicsDevice::Get().ReadPixels(target);
  }
  void LookFrom(Vector3 eye, Quaternion rotation) {
    Matrix4x4 view = Matrix4x4::TRS(eye, rotation, {1, 1, 1}).Inverse();
    view.SetRow(2, view.GetRow(2) * -1);
    commands->SetViewProjection(view, Matrix4x4::Perspective(60, 1, 0.1f, 100));
  }
  static Ref<Material> MakeMaterial(const char* shader, Color color) {
    auto material = New<Material>(Shader::Find(shader));
    material->SetColor(color);
    return material;
  }
  static Matrix4x4 At(float x, float y, float z, float size = 1, Vector3 angles = {}) {
    return Matrix4x4::TRS({x, y, z}, Quaternion::Euler(angles), {size, size, size});
  }

  void DrawScreen(const Ref<Material>& material) { commands->DrawFullScreen(material); }

  LogCapture log;
  Ref<RenderTexture> target = New<RenderTexture>(256, 256);
  Ref<CommandBuffer> commands = New<CommandBuffer>();
};

Color32 PixelOf(const Image& image, int x, int y) { return image.pixels[static_cast<size_t>(y) * image.width + x]; }
// Drawing and clearing may round differently.
void ExpectNear(Color32 seen, Color32 wanted, int tolerance = 1) {
  int difference = std::max({std::abs(seen.r - wanted.r), std::abs(seen.g - wanted.g), std::abs(seen.b - wanted.b),
                             std::abs(seen.a - wanted.a)});
  EXPECT_LE(difference, tolerance) << fmt::format("{} {} {} {} for {} {} {} {}", seen.r, seen.g, seen.b, seen.a,
                                                  wanted.r, wanted.g, wanted.b, wanted.a);
}
constexpr Color32 kBackground{51, 51, 77, 255};

// Runs a fragment shader over the whole target.
std::string ScreenShader(const std::string& head, const std::string& fragment) {
  return head +
         "\npass \"Draw\"\ndepth Always off\ncull Off\nvertex:\nout vec2 uv;\nvoid main() { uv = inUV0.xy; gl_Position "
         "= "
         "vec4(inPosition.xy, 0.0, 1.0); }\nfragment:\nin vec2 uv;\nlayout(location = 0) out vec4 color;\n" +
         fragment;
}

TEST_F(Picture, WritingABlockKeepsWhatTheDeviceCopiedElsewhere) {
  const Color32 red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255};
  auto page = New<Texture2D>(4, 2);
  page->SetFilterMode(FilterMode::Point);
  commands->CopyTexture(New<Texture2D>(Image{1, 1, {red}}), {0, 0, 1, 1}, page, {0, 1});
  Draw();
  page->SetPixels({2, 0, 1, 2}, std::array{green, blue});
  EXPECT_EQ(page->GetColors()[6], Color(0, 0, 1, 1));

  const Image copy = MakeScaledCopy(page, 8, 4)->ToImage();
  ExpectNear(PixelOf(copy, 1, 3), red);
  ExpectNear(PixelOf(copy, 5, 0), green);
  ExpectNear(PixelOf(copy, 4, 2), blue);
  auto solid = New<Material>(Shader::Parse(R"(shader "Test/Blue"
pass "Draw"
cull Off
vertex:
void main() { gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
out vec4 color;
void main() { color = vec4(0.0, 0.0, 1.0, 1.0); }
)",
                                           "blue"));
  ExpectNear(PixelOf(MakeScaledCopy(page, 2, 2, solid)->ToImage(), 0, 0), blue);
}

}  // namespace

TEST_F(Picture, ShowsLitMeshesAndSpritesInSpace) {
  LookFrom({0, 2, -5}, Quaternion::Euler(20, 0, 0));
  commands->SetGlobal("engine_LightCount", 2);
  commands->SetGlobal("engine_LightPosition", std::vector<Vector4>{{-0.5f, 0.7f, -0.5f, 0}, {0, 0.5f, -1.5f, 1}});
  commands->SetGlobal("engine_LightColor", std::vector<Vector4>{{0.8f, 0.8f, 0.8f, 0}, {0, 0.3f, 1, 0.25f}});
  commands->SetGlobal("engine_LightCone", std::vector<Vector4>(2, {0, 0, 0, -2}));
  commands->SetGlobal("engine_AmbientColor", Vector4{0.2f, 0.2f, 0.2f, 1});
  commands->DrawMesh(MakeCube(), At(-1.1f, 0, 0, 1.4f, {0, 30, 0}), MakeMaterial("Lit/Simple", {1, 0, 0, 1}));
  commands->DrawMesh(MakeSphere(), At(1.1f, 0, 0, 1.6f), MakeMaterial("Lit/Simple", Color::White()));
  auto tiles = New<Texture2D>(2, 2);
  tiles->SetFilterMode(FilterMode::Point);
  tiles->SetPixels(std::vector<Color32>{{255, 0, 0, 255}, {0, 255, 0, 255}, {0, 0, 255, 255}, {255, 255, 0, 128}});
  auto sprite = New<Sprite>(tiles, Rect{0, 0, 2, 2}, Vector2{0.5f, 0.5f}, 2.0f);
  auto material = MakeMaterial("Sprites/Default", Color::White());
  material->SetMainTexture(tiles);
  commands->DrawMesh(sprite->GetMesh(), At(0, 0.2f, -1), material);
  Image image = Draw();

  ExpectNear(PixelOf(image, 5, 5), kBackground);
  // The sprite's rows count from the bottom.
  ExpectNear(PixelOf(image, 115, 100), {255, 0, 0, 255});
  ExpectNear(PixelOf(image, 140, 100), {0, 255, 0, 255});
  ExpectNear(PixelOf(image, 115, 125), {0, 0, 255, 255});
  ExpectNear(PixelOf(image, 132, 130), {153, 153, 38, 255});
  // The light comes from the left and above: the cube's right side has the surroundings alone.
  Color32 lid = PixelOf(image, 80, 153), left = PixelOf(image, 60, 110), right = PixelOf(image, 96, 100);
  EXPECT_GT(lid.r, right.r + 50);
  EXPECT_GT(left.r, right.r + 50);
  ExpectNear(right, {51, 0, 0, 255}, 40);
  EXPECT_EQ(lid.g, 0);
  EXPECT_GT(PixelOf(image, 160, 135).r, PixelOf(image, 200, 100).r + 50);
}

TEST_F(Picture, HidesWhatIsBehindOrTurnedAway) {
  LookFrom({0, 0, -2}, Quaternion::Identity());
  auto red = MakeMaterial("Unlit/Texture", {1, 0, 0, 1}), green = MakeMaterial("Unlit/Texture", {0, 1, 0, 1});
  Ref<Mesh> quad = MakeQuad();
  commands->DrawMesh(quad, At(0, 0, 0, 0.5f), red);
  commands->DrawMesh(quad, At(0, 0, 1, 10), green);                  // behind, drawn later
  commands->DrawMesh(quad, At(0, 0, -1, 0.2f, {0, 180, 0}), green);  // from behind
  Matrix4x4 mirrored = Matrix4x4::TRS({-0.7f, 0, -0.5f}, Quaternion::Identity(), {-0.2f, 0.2f, 0.2f});
  commands->DrawMesh(quad, mirrored, red);
  Image image = Draw();
  ExpectNear(PixelOf(image, 128, 128), {255, 0, 0, 255});
  ExpectNear(PixelOf(image, 128, 200), {0, 255, 0, 255});
  ExpectNear(PixelOf(image, 24, 128), {255, 0, 0, 255});
}

TEST_F(Picture, KeepsThePixelsOfEveryFormat) {
  const Color32 pixel{200, 100, 50, 255};
  struct Case {
    TextureFormat format;
    Color32 seen;
  } cases[] = {
      {TextureFormat::RGBA8, {200, 100, 50, 255}}, {TextureFormat::ARGB32, {200, 100, 50, 255}},
      {TextureFormat::RGB24, {200, 100, 50, 255}}, {TextureFormat::RG8, {200, 100, 0, 255}},
      {TextureFormat::R8, {200, 0, 0, 255}},       {TextureFormat::RGBA32F, {200, 100, 50, 255}},
  };
  for (auto& one : cases) {
    // Odd widths: rows have no padding.
    auto texture = New<Texture2D>(3, 3, one.format, true);
    texture->SetPixels(std::vector<Color32>(9, pixel));
    EXPECT_EQ(texture->GetPixels({1, 1, 1, 1})[0], one.seen) << EnumName(one.format);
    commands->Blit(texture, target);
    ExpectNear(PixelOf(Draw(), 0, 0), one.seen);
    commands->Clear();
  }
  for (TextureFormat format :
       {TextureFormat::RGBA8Srgb, TextureFormat::RGBA16F, TextureFormat::R11G11B10F, TextureFormat::RGBA32F}) {
    auto texture = New<RenderTexture>(4, 4, format, TextureFormat::None);
    commands->SetRenderTarget(texture);
    commands->ClearRenderTarget(false, true, {0.5f, 0.25f, 1, 1});
    commands->Blit(texture, target);
    ExpectNear(PixelOf(Draw(), 9, 9), {128, 64, 255, 255}, 2);
    commands->Clear();
  }
}

TEST_F(Picture, ACopyOfASmallTextureKeepsItsSidesApart) {
  commands->Blit(New<Texture2D>(Image{2, 1, {{255, 0, 0, 255}, {0, 0, 255, 255}}}), target);
  const Image image = Draw();
  ExpectNear(PixelOf(image, 0, 0), {255, 0, 0, 255});
  ExpectNear(PixelOf(image, 255, 0), {0, 0, 255, 255});
}

TEST_F(Picture, ACopyThroughAnOrdinaryMaterialFillsItsTargetWhateverTheCameraSees) {
  LookFrom({0, 0, -50}, Quaternion::Identity());
  commands->Blit(Texture2D::White(), target, MakeMaterial("Unlit/Texture", {1, 0, 0, 1}));
  const Image image = Draw();
  for (int corner : {0, 255}) ExpectNear(PixelOf(image, corner, corner), {255, 0, 0, 255});

  // An effect may ask where the camera sees something: here, how far away the world's origin is.
  commands->Blit(Texture2D::White(), target,
                 New<Material>(Shader::Parse(R"(shader "Distance"
pass "Draw"
cull Off
vertex:
out float distance;
void main() {
  distance = (engine_MatrixVP * vec4(0.0, 0.0, 0.0, 1.0)).w;
  gl_Position = ObjectToClip(inPosition.xyz);
}
fragment:
in float distance;
out vec4 color;
void main() { color = vec4(distance / 50.0, 0.0, 0.0, 1.0); }
)",
                                             "distance.shader")));
  ExpectNear(PixelOf(Draw(), 9, 9), {255, 0, 0, 255});
}

TEST_F(Picture, DrawsIntoPartsOfTargets) {
  auto red = MakeMaterial("Solid/Color", {1, 0, 0, 1});
  commands->SetViewProjection(Matrix4x4::Identity(), Matrix4x4::Identity());
  commands->EnableScissorRect({10, 20, 30, 40});
  DrawScreen(red);
  commands->DisableScissorRect();
  commands->SetViewport({100, 100, 50, 50});
  DrawScreen(red);
  Image image = Draw();
  for (auto [x, y, inside] :
       {std::tuple(10, 20, true), {39, 59, true}, {40, 59, false}, {9, 20, false}, {100, 149, true}, {99, 100, false}})
    ExpectNear(PixelOf(image, x, y), inside ? Color32{255, 0, 0, 255} : kBackground);
}

TEST_F(Picture, WritesSeveralTargetsLevelsAndSlicesByName) {
  RenderTextureDescriptor descriptor{
      .width = 64, .height = 64, .mipCount = 3, .dimension = TextureDimension::Tex2DArray, .slices = 2};
  commands->GetTemporaryRT("_Layers", descriptor);
  commands->GetTemporaryRT("_Plain", {.width = 16, .height = 16});
  auto both =
      New<Material>(Shader::Parse(ScreenShader("shader \"Test/Both\"",
                                               "layout(location = 1) out vec4 second; void main() { color = vec4(1.0, "
                                               "0.0, 0.0, 1.0); second = vec4(0.0, 0.0, 1.0, 1.0); }"),
                                  "both"));
  commands->SetRenderTarget({{TargetId("_Layers").At(2, 1)}, {TargetId("_Plain")}}, {TargetId("_Plain")});
  DrawScreen(both);
  auto show = New<Material>(Shader::Parse(ScreenShader("shader \"Test/Show\"",
                                                       "uniform sampler2DArray _Layers; uniform sampler2D _Plain; void "
                                                       "main() { color = textureLod(_Layers, vec3(uv, 1.0), 2.0) + "
                                                       "texture(_Plain, uv); }"),
                                          "show"));
  commands->SetRenderTarget(target);
  DrawScreen(show);
  ExpectNear(PixelOf(Draw(), 100, 100), {255, 0, 255, 255});
}

// While the device is still at it: the page has been a source before it is drawn into.
TEST_F(Picture, ReadsCopiesAndComputesFromWhatWasDrawnLast) {
  auto page = New<RenderTexture>(1024, 1024, TextureFormat::RGBA8, TextureFormat::None);
  auto other = New<RenderTexture>(page->GetDescriptor());
  auto result = New<RenderTexture>(RenderTextureDescriptor{.width = 1, .height = 1, .randomWrite = true});
  auto shader = ComputeShader::Parse(R"(compute "Test/Corner"
kernel Take 1 1 1
uniform sampler2D _Page;
layout(binding = 0, Result_FORMAT) writeonly uniform image2D Result;
void main() { imageStore(Result, ivec2(0), texelFetch(_Page, ivec2(1023), 0)); }
)",
                                     "corner");
  commands->SetComputeParam(shader, 0, "_Page", TextureValue{page});
  commands->SetComputeParam(shader, 0, "Result", TextureValue{result});
  commands->SetViewProjection(Matrix4x4::Identity(), Matrix4x4::Identity());
  auto paint = [&](const Ref<RenderTexture>& canvas, Color color) {
    commands->SetRenderTarget(canvas);
    for (int layer = 0; layer < 20; ++layer)
      DrawScreen(MakeMaterial("Solid/Color", layer < 19 ? Color::Black() : color));
  };
  GraphicsDevice& device = GraphicsDevice::Get();
  for (int way = 0; way < 3; ++way) {
    paint(other, Color::Black());
    commands->Blit(page, target);
    paint(page, {1, 0, way * 0.2f, 1});
    commands->Blit(other, target);
    if (way == 1) commands->CopyTexture(page, {1023, 1023, 1, 1}, result, {0, 0});
    if (way == 2) commands->DispatchCompute(shader, 0, 1);
    device.Execute(*commands);
    commands->Clear();
    const Image image = way == 0 ? device.ReadPixels(page, {1023, 1023, 1, 1}) : device.ReadPixels(result);
    SCOPED_TRACE(way);
    ExpectNear(image.pixels[0], {255, 0, uint8_t(way * 51), 255});
  }
}

TEST_F(Picture, SmoothsEdgesWithSeveralSamples) {
  auto smooth = New<RenderTexture>(
      RenderTextureDescriptor{.width = 64, .height = 64, .depth = TextureFormat::D24S8, .samples = 4});
  commands->SetRenderTarget(smooth);
  commands->ClearRenderTarget(true, true, Color::Black());
  commands->SetViewProjection(Matrix4x4::Identity(), Matrix4x4::Identity());
  commands->DrawMesh(MakeQuad(), At(0, 0, 0, 1, {0, 0, 30}), MakeMaterial("Solid/Color", Color::White()));
  commands->Blit(smooth, target);
  GraphicsDevice::Get().Execute(*commands);
  Image image = GraphicsDevice::Get().ReadPixels(smooth);
  auto grey = std::count_if(image.pixels.begin(), image.pixels.end(), [](Color32 p) { return p.r > 20 && p.r < 235; });
  EXPECT_GT(grey, 50);
  ExpectNear(PixelOf(image, 32, 32), {255, 255, 255, 255});
  ExpectNear(PixelOf(GraphicsDevice::Get().ReadPixels(target), 128, 128), {255, 255, 255, 255});
}

TEST_F(Picture, SamplesDepth) {
  auto scene = New<RenderTexture>(32, 32);
  commands->SetRenderTarget(scene);
  commands->ClearRenderTarget(true, true, Color::Black(), 0.5f);
  commands->SetGlobalTexture("_Depth", scene, TextureElement::Depth);
  commands->SetRenderTarget(target);
  DrawScreen(New<Material>(Shader::Parse(
      ScreenShader("shader \"Test/Depth\"",
                   "uniform sampler2D _Depth; void main() { color = vec4(texture(_Depth, uv).r, 0.0, 0.0, 1.0); }"),
      "depth")));
  ExpectNear(PixelOf(Draw(), 7, 7), {128, 0, 0, 255});
}

TEST_F(Picture, CarriesEverythingOutInItsOrder) {
  // One buffer is written anew between two draws, and so is a value that all shaders see.
  auto buffer = New<GraphicsBuffer>(GraphicsBuffer::Target::Constant, 2, 16);
  auto material = New<Material>(Shader::Parse(ScreenShader("shader \"Test/Constants\"",
                                                           "layout(std140) uniform Block { vec4 first; vec4 tint; }; "
                                                           "uniform vec4 _Blue; void main() { color = tint + _Blue; }"),
                                              "constants"));
  commands->SetGlobal("Block", buffer);
  const Vector4 red{1, 0, 0, 1}, green{0, 1, 0, 1}, blue{0, 0, 1, 0};
  commands->SetBufferData(buffer, std::span(&red, 1), 16);
  commands->SetViewport({0, 0, 128, 256});
  DrawScreen(material);
  commands->SetBufferData(buffer, std::span(&green, 1), 16);
  commands->SetGlobal("_Blue", blue);
  commands->SetViewport({128, 0, 128, 256});
  DrawScreen(material);
  Image image = Draw();
  ExpectNear(PixelOf(image, 10, 10), {255, 0, 0, 255});
  ExpectNear(PixelOf(image, 200, 10), {0, 255, 255, 255});
  EXPECT_THROW(commands->SetBufferData(buffer, std::span(&green, 1), 17), ArgumentOutOfRangeException);
}

TEST_F(Picture, TakesValuesFromTheDrawThenTheMaterialThenTheShaderThenAll) {
  auto shader = Shader::Parse(
      ScreenShader("shader \"Test/Order\"\nproperty color _B 0 0.2 0 0",
                   "uniform vec4 _A, _B, _C; void main() { color = _A + _B + _C + vec4(0.0, 0.0, 0.0, 1.0); }"),
      "order");
  auto material = New<Material>(shader);
  for (const char* name : {"_A", "_B", "_C"}) commands->SetGlobal(name, Vector4{0, 0, 0.2f, 0});
  DrawScreen(material);
  ExpectNear(PixelOf(Draw(), 0, 0), {0, 51, 102, 255});
  material->SetVector("_A", {0.4f, 0, 0, 0});
  ExpectNear(PixelOf(Draw(), 0, 0), {102, 51, 51, 255});
  ShaderValues own;
  own.Set("_A", Vector4{0, 0, 1, 0});
  commands->DrawMesh(MakeFullScreenTriangle(), Matrix4x4::Identity(), material, 0, 0,
                     std::make_shared<ShaderValues>(own));
  ExpectNear(PixelOf(Draw(), 0, 0), {0, 51, 255, 255});
}

TEST_F(Picture, CompilesEachChoiceOfKeywordsOnce) {
  auto shader = Shader::Parse(R"(shader "Test/Keywords"
pass "Draw"
depth Always off
variants _ RED GREEN
vertex:
void main() { gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
out vec4 color;
#if defined(RED)
void main() { color = vec4(1.0, 0.0, 0.0, 1.0); }
#elif defined(GREEN)
void main() { color = vec4(0.0, 1.0, 0.0, 1.0); }
#else
void main() { color = vec4(0.0, 0.0, 1.0, 1.0); }
#endif
)",
                              "keywords");
  auto material = New<Material>(shader);
  DrawScreen(material);
  ExpectNear(PixelOf(Draw(), 0, 0), {0, 0, 255, 255});
  material->keywords.Enable("GREEN");
  ExpectNear(PixelOf(Draw(), 0, 0), {0, 255, 0, 255});
  int compiled = GraphicsDevice::Get().GetCompiledShaderCount();
  commands->EnableShaderKeyword("RED");  // for all shaders, until it is switched off
  DrawScreen(material);
  ExpectNear(PixelOf(Draw(), 0, 0), {255, 0, 0, 255});
  commands->Clear();
  commands->DisableShaderKeyword("RED");
  DrawScreen(material);
  ExpectNear(PixelOf(Draw(), 0, 0), {0, 255, 0, 255});
  EXPECT_EQ(GraphicsDevice::Get().GetCompiledShaderCount(), compiled + 1);
}

TEST_F(Picture, DrawsManyAtOnce) {
  commands->SetViewProjection(Matrix4x4::Identity(), Matrix4x4::Identity());
  const Matrix4x4 places[] = {At(-0.5f, 0, 0, 0.4f), At(0.5f, 0, 0, 0.4f)};
  commands->DrawMeshInstanced(MakeQuad(), 0, MakeMaterial("Solid/Color", {1, 0, 0, 1}), 0, places);
  // Corners out of nothing but their number.
  auto fan = New<Material>(Shader::Parse(R"(shader "Test/Procedural"
pass "Draw"
cull Off
vertex:
void main() { gl_Position = vec4(gl_VertexID == 1 ? 0.2 : -0.2, gl_VertexID == 2 ? 0.9 : 0.5, 0.0, 1.0); }
fragment:
out vec4 color;
void main() { color = vec4(0.0, 1.0, 0.0, 1.0); }
)",
                                         "procedural"));
  auto indices = New<GraphicsBuffer>(GraphicsBuffer::Target::Index, 3, 2);
  indices->SetData(std::vector<uint16_t>{0, 1, 2});
  commands->DrawProcedural(indices, Matrix4x4::Identity(), fan, 0, Topology::Triangles, 3);
  Image image = Draw();
  ExpectNear(PixelOf(image, 64, 128), {255, 0, 0, 255});
  ExpectNear(PixelOf(image, 192, 128), {255, 0, 0, 255});
  ExpectNear(PixelOf(image, 128, 128), kBackground);
  ExpectNear(PixelOf(image, 110, 196), {0, 255, 0, 255});
}

TEST_F(Picture, Computes) {
  auto shader = ComputeShader::Parse(R"(compute "Test/Squares"
shared:
uniform int _Factor;
kernel Square 64 1 1
layout(std430, binding = 0) buffer Numbers { uint numbers[]; };
void main() { numbers[gl_GlobalInvocationID.x] *= numbers[gl_GlobalInvocationID.x] * uint(_Factor); }
kernel Paint 8 8 1
layout(binding = 0, Result_FORMAT) writeonly uniform image2D Result;
void main() { imageStore(Result, ivec2(gl_GlobalInvocationID.xy), vec4(float(_Factor) / 4.0, 0.0, 0.0, 1.0)); }
)",
                                     "squares");
  std::vector<uint32_t> numbers(128);
  std::iota(numbers.begin(), numbers.end(), 0);
  auto buffer = New<GraphicsBuffer>(GraphicsBuffer::Target::Structured, 128, 4);
  buffer->SetData(numbers);
  commands->SetComputeParam(shader, "_Factor", 2);
  commands->SetComputeParam(shader, shader->FindKernel("Square"), "Numbers", buffer);
  commands->DispatchCompute(shader, shader->FindKernel("Square"), 2);
  // Kernels cannot write 8 bits a pixel: the texture gets a wider format by itself.
  auto narrow = New<RenderTexture>(
      RenderTextureDescriptor{.width = 16, .height = 16, .color = TextureFormat::R8, .randomWrite = true});
  int paint = shader->FindKernel("Paint");
  commands->SetComputeParam(shader, paint, "Result", TextureValue{narrow});
  commands->DispatchCompute(shader, paint, 2, 2);
  commands->Blit(narrow, target);
  ExpectNear(PixelOf(Draw(), 200, 200), {128, 0, 0, 255});
  std::vector<uint8_t> bytes = GraphicsDevice::Get().ReadBuffer(*buffer);
  std::memcpy(numbers.data(), bytes.data(), bytes.size());
  EXPECT_EQ(numbers[127], 127u * 127 * 2);
  EXPECT_THROW(shader->FindKernel("Cube"), KeyNotFoundException);
}

TEST_F(Picture, AGlobalMatrixReachesAFullScreenDraw) {
  const char* code = "uniform mat4 _Move;\nvoid main() { color = _Move * vec4(uv, 0.0, 1.0); }";
  ShaderGlobals::GetValues().Set(PropertyId("_Move").value, At(0, 0, 0.2f, 0.5f));
  commands->DrawFullScreen(New<Material>(Shader::Parse(ScreenShader("shader \"Test/Moved\"", code), "moved")), 0);
  Image image = Draw();
  ExpectNear(PixelOf(image, 0, 255), {0, 127, 51, 255});
  ExpectNear(PixelOf(image, 255, 0), {127, 0, 51, 255});
}

TEST_F(Picture, RefusesAShaderWithMoreTexturesThanItCanBind) {
  std::string samplers, sum;
  for (int i = 0; i < 32; ++i) {
    samplers += fmt::format("uniform sampler2D t{};\n", i);
    sum += fmt::format("+ texture(t{}, uv)", i);
  }
  std::string code = samplers + "void main() { color = " + sum + "; }";
  DrawScreen(New<Material>(Shader::Parse(ScreenShader("shader \"Test/Greedy\"", code), "greedy.shader")));
  ExpectNear(PixelOf(Draw(), 64, 128), kBackground);
  EXPECT_TRUE(log.Contains("greedy.shader"));
  log.Clear();
}

TEST_F(Picture, GoesOnAfterWrongShadersAndDeadResources) {
  auto broken = New<Material>(
      Shader::Parse(ScreenShader("shader \"Test/Broken\"", "void main() { color = nothing; }"), "broken"));
  DrawScreen(broken);
  auto texture = New<Texture2D>(Image{1, 1, {{255, 0, 0, 255}}});
  auto material = MakeMaterial("Unlit/Texture", Color::White());
  material->SetMainTexture(texture);
  commands->SetViewProjection(Matrix4x4::Identity(), Matrix4x4::Identity());
  Ref<Mesh> quad = MakeQuad();
  commands->DrawMesh(quad, At(-0.5f, 0, 0), material);
  Image image = Draw();
  ExpectNear(PixelOf(image, 64, 128), {255, 0, 0, 255});
  ASSERT_EQ(log.Lines(LogType::Error).size(), 1u);
  EXPECT_TRUE(log.Contains("shader 'Test/Broken' in 'broken', pass 'Draw'"));
  EXPECT_TRUE(log.Contains(":11(")) << log.Lines()[0];
  log.Clear();

  // Another texture may get the dead one's place on the device.
  texture->DestroyImmediate();
  ExpectNear(PixelOf(Draw(), 64, 128), {255, 255, 255, 255});
  material->SetMainTexture(New<Texture2D>(Image{1, 1, {{0, 0, 255, 255}}}));
  ExpectNear(PixelOf(Draw(), 64, 128), {0, 0, 255, 255});
  quad->DestroyImmediate();
  ExpectNear(PixelOf(Draw(), 64, 128), kBackground);
}

TEST_F(Picture, HoldsMirroredAndPlainCopiesOfOneInstancedDrawing) {
  commands->SetViewProjection(Matrix4x4::Identity(), Matrix4x4::Identity());
  const std::vector<Matrix4x4> both{Matrix4x4::TRS({-0.5f, 0, 0}, Quaternion::Identity(), {0.5f, 0.5f, 1}),
                                    Matrix4x4::TRS({0.5f, 0, 0}, Quaternion::Identity(), {-0.5f, 0.5f, 1})};
  commands->DrawMeshInstanced(MakeQuad(), 0, New<Material>(Shader::Find("Unlit/Texture")), 0, both);
  const Image image = Draw();
  for (int x : {64, 192}) EXPECT_EQ(image.pixels[128 * 256 + x].r, 255) << x;
}

TEST_F(Picture, OfTheSmallestLevelOfAWideTextureCanBeRead) {
  const auto texture = New<RenderTexture>(RenderTextureDescriptor{.width = 8, .height = 2, .mipCount = 4});
  commands->SetRenderTarget(TargetId(texture).At(2, 0));
  commands->ClearRenderTarget(false, true, {1, 0, 0, 1});
  GraphicsDevice::Get().Execute(*commands);
  EXPECT_EQ(GraphicsDevice::Get().ReadPixels(TargetId(texture).At(2, 0)).pixels.at(0).r, 255);
}
