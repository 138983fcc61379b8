#include <png.h>

#include "engine/core/Log.h"
#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/graphics/Sprite.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "tests/support/LogCapture.h"

using namespace rt;

static Image MakeImage() {
  Image image{5, 3, std::vector<Color32>(15, {0, 0, 255, 255})};
  image.pixels[0] = {255, 0, 0, 255};  // lower left
  image.pixels[14] = {0, 255, 0, 100};
  return image;
}

TEST(Image, SurvivesFilesRowsFromTheBottom) {
  Image image = MakeImage();
  std::vector<uint8_t> png = EncodePng(image);
  EXPECT_EQ(DecodeImage(png, "a").pixels, image.pixels);
  Image large{16, 16, {}};
  for (int i = 0; i < 256; ++i) large.pixels.push_back(i < 128 ? Color32{250, 10, 10, 255} : Color32{10, 10, 250, 255});
  Image seen = DecodeImage(EncodeJpg(large, 90), "b");
  EXPECT_GT(seen.pixels[0].r, 200);
  EXPECT_GT(seen.pixels[255].b, 200);
}

TEST(Image, SixteenBitsAreAsBrightAsEight) {
  // One grey pixel of 0x4040, and no word about its colour space.
  const uint8_t png[] = {137, 80,  78,  71,  13,  10, 26, 10,  0,   0,  0,   13,  73,  72,  68, 82,  0,
                         0,   0,   1,   0,   0,   0,  1,  16,  0,   0,  0,   0,   106, 238, 71, 22,  0,
                         0,   0,   11,  73,  68,  65, 84, 120, 156, 99, 112, 112, 0,   0,   0,  195, 0,
                         129, 223, 223, 130, 230, 0,  0,  0,   0,   73, 69,  78,  68,  174, 66, 96,  130};
  EXPECT_EQ(DecodeImage(png, "a").pixels[0], (Color32{64, 64, 64, 255}));
}

// A picture of 32 x 32 pixels with 16 bits a sample. It says nothing of its gamma for 0.
static std::vector<uint8_t> DeepPng(int colourType, int interlace, double gamma) {
  std::vector<uint8_t> file, samples(32 * 32 * 8);
  for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<uint8_t>(i * 2654435761u >> 13);
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  auto append = [](png_structp png, png_bytep bytes, size_t count) {
    std::copy_n(bytes, count, std::back_inserter(*static_cast<std::vector<uint8_t>*>(png_get_io_ptr(png))));
  };
  png_set_write_fn(png, &file, append, [](png_structp) {});
  png_set_IHDR(png, info, 32, 32, 16, colourType, interlace, 0, 0);
  if (gamma > 0) png_set_gAMA(png, info, gamma);
  png_bytep rows[32];
  for (int y = 0; y < 32; ++y) rows[y] = &samples[y * 32 * 8];
  png_set_rows(png, info, rows);
  png_write_png(png, info, 0, nullptr);
  png_destroy_write_struct(&png, &info);
  return file;
}

TEST(Image, InterlacingChangesNoPixel) {
  for (int type : {PNG_COLOR_TYPE_GRAY, PNG_COLOR_TYPE_GA, PNG_COLOR_TYPE_RGB, PNG_COLOR_TYPE_RGBA}) {
    for (double gamma : {0.0, 1.0}) {
      std::vector<uint8_t> interlaced = DeepPng(type, PNG_INTERLACE_ADAM7, gamma);
      EXPECT_TRUE(DecodeImage(interlaced, "a").pixels ==
                  DecodeImage(DeepPng(type, PNG_INTERLACE_NONE, gamma), "b").pixels)
          << type << " " << gamma;
      interlaced.resize(interlaced.size() / 2);
      EXPECT_THROW(DecodeImage(interlaced, "a"), InvalidDataException);
    }
  }
}

// A JPEG of one grey block that comes in so many steps. Each takes a walk over the whole picture.
static std::vector<uint8_t> JpgInSteps(int count) {
  std::vector<uint8_t> jpg{0xFF, 0xD8, 0xFF, 0xDB, 0, 67, 0};
  jpg.insert(jpg.end(), 64, 1);
  auto put = [&](std::initializer_list<uint8_t> bytes) { jpg.insert(jpg.end(), bytes); };
  put({0xFF, 0xC2, 0, 11, 8, 0, 8, 0, 8, 1, 1, 0x11, 0});
  for (uint8_t table : {0x00, 0x10}) {  // each with one code, of one bit
    put({0xFF, 0xC4, 0, 20, table, 1});
    jpg.insert(jpg.end(), 15, 0);
    put({0});
  }
  put({0xFF, 0xDA, 0, 8, 1, 1, 0, 0, 0, 0, 0x7F});
  while (--count > 0) put({0xFF, 0xDA, 0, 8, 1, 1, 0, 1, 63, 0, 0x7F});
  put({0xFF, 0xD9});
  return jpg;
}

TEST(Image, SaysWhichPictureIsBadAndWhy) {
  std::vector<uint8_t> png = EncodePng(MakeImage()), jpg = EncodeJpg(MakeImage()), huge = png;
  huge[16] = 0x7f;  // the width's highest byte
  struct Case {
    std::vector<uint8_t> bytes;
    const char* reason;
  } cases[] = {
      {{}, "it is empty"},
      {{'G', 'I', 'F', '8'}, "it is neither PNG nor JPEG"},
      {{png.begin(), png.begin() + 50}, ""},
      {{jpg.begin(), jpg.begin() + 30}, ""},
      {{jpg.begin(), jpg.end() - 10}, "it is cut off"},
      {huge, ""},
      {JpgInSteps(600), "scans"},
  };
  EXPECT_EQ(DecodeImage(JpgInSteps(60), "leaf.jpg").width, 8);
  for (auto& one : cases) {
    try {
      DecodeImage(one.bytes, "leaf.png");
      ADD_FAILURE() << "accepted: " << one.reason;
    } catch (const InvalidDataException& error) {
      EXPECT_TRUE(error.GetMessage().starts_with("The picture 'leaf.png' cannot be read: ")) << error.GetMessage();
      EXPECT_TRUE(error.GetMessage().ends_with(one.reason)) << error.GetMessage();
    }
  }
  for (const auto& bytes : {png, jpg}) {
    const int64_t area = MakeImage().width * MakeImage().height;
    EXPECT_THROW(DecodeImage(bytes, "leaf.png", area - 1), InvalidDataException);
    EXPECT_NO_THROW(DecodeImage(bytes, "leaf.png", area));
  }
}

TEST(Texture2D, TakesOverPicturesAndStaysAsItIsForBadOnes) {
  LogCapture log;
  auto texture = New<Texture2D>(1, 1, TextureFormat::ARGB32);
  texture->SetName("cover");
  EXPECT_FALSE(texture->LoadImage(std::vector<uint8_t>{1, 2, 3}));
  EXPECT_TRUE(log.Contains("'cover'"));
  EXPECT_EQ(texture->GetWidth(), 1);
  ASSERT_TRUE(texture->LoadImage(EncodePng(MakeImage())));
  EXPECT_EQ(texture->GetWidth(), 5);
  EXPECT_EQ(texture->GetPixels(), MakeImage().pixels);
  EXPECT_EQ(std::vector<uint8_t>(texture->GetRawData().begin(), texture->GetRawData().begin() + 4),
            (std::vector<uint8_t>{255, 255, 0, 0}));
  EXPECT_THROW(texture->SetPixels({4, 0, 2, 1}, std::vector<Color32>(2)), ArgumentOutOfRangeException);
  EXPECT_THROW(texture->SetPixels({0, 0, 2, 1}, std::vector<Color32>(3)), ArgumentException);
  ASSERT_TRUE(texture->LoadImage(EncodePng(MakeImage()), true));
  EXPECT_THROW(texture->GetPixels(), InvalidOperationException);
}

TEST(Texture2D, HalvesItsLevels) {
  auto texture = New<Texture2D>(4, 2, TextureFormat::R8, true);
  texture->SetRawData(std::vector<uint8_t>{0, 100, 10, 10, 100, 200, 10, 10});
  auto& levels = texture->PrepareLevels();
  ASSERT_EQ(levels.size(), 3u);
  EXPECT_EQ(levels[1], (std::vector<uint8_t>{100, 10}));
  EXPECT_EQ(levels[2], (std::vector<uint8_t>{55}));
}

TEST(Mesh, KeepsItsAttributesTogether) {
  auto mesh = New<Mesh>();
  const Vector3 positions[] = {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}};
  const Vector2 uvs[] = {{0, 0}, {0, 1}, {1, 1}};
  const Color32 colors[] = {{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 10, 11, 12}};
  mesh->SetVertices(positions);
  mesh->SetUVs(0, uvs);
  mesh->SetColors(colors);
  EXPECT_EQ(mesh->GetStride(), 12 + 4 + 8);
  EXPECT_EQ(mesh->GetUVs(0)[2], uvs[2]);
  EXPECT_EQ(mesh->GetColors()[1], colors[1]);
  EXPECT_EQ(mesh->GetVertices()[2], positions[2]);
  EXPECT_TRUE(mesh->GetNormals().empty());
  EXPECT_EQ(mesh->GetBounds(), Bounds::FromMinMax({0, 0, 0}, {1, 1, 0}));

  mesh->SetTriangles(std::vector{0, 1, 2});
  mesh->RecalculateNormals();
  EXPECT_EQ(mesh->GetNormals()[0], (Vector3{0, 0, -1}));  // towards whoever sees the corners run clockwise
  const Vector3 small[] = {{}, positions[1] * 0.001f, positions[2] * 0.001f};
  mesh->SetVertices(small);
  mesh->RecalculateNormals();
  EXPECT_EQ(mesh->GetNormals()[0], (Vector3{0, 0, -1}));
  mesh->SetSubMeshCount(2);
  mesh->SetTriangles(std::vector{2, 1, 0}, 1);
  mesh->SetTriangles(std::vector{0, 1, 2, 0, 2, 1}, 0);
  EXPECT_EQ(mesh->GetTriangles(1), (std::vector{2, 1, 0}));

  EXPECT_THROW(mesh->SetTriangles(std::vector{0, 1, 3}), ArgumentOutOfRangeException);
  EXPECT_THROW(mesh->SetTriangles(std::vector{0, 1, -1}), ArgumentOutOfRangeException);
  EXPECT_THROW(mesh->SetTriangles(std::vector{0, 1}), ArgumentException);
  EXPECT_THROW(mesh->SetUVs(0, std::span(uvs, 2)), ArgumentException);
  EXPECT_THROW(mesh->SetVertices(std::span(positions, 2)), ArgumentOutOfRangeException);
  EXPECT_EQ(mesh->GetVertexCount(), 3);

  const Bounds bounds = mesh->GetBounds();
  mesh->MakeNonReadable();
  mesh->RecalculateBounds();
  EXPECT_EQ(mesh->GetBounds(), bounds);
}

TEST(Sprite, IsAPartOfItsTexture) {
  auto texture = New<Texture2D>(200, 100);
  auto sprite = New<Sprite>(texture, Rect{100, 0, 100, 50}, Vector2{0.5f, 0});
  EXPECT_EQ(sprite->GetBounds(), Bounds::FromMinMax({-0.5f, 0, 0}, {0.5f, 0.5f, 0}));
  EXPECT_EQ(sprite->GetUVRect(), (Rect{0.5f, 0, 0.5f, 0.5f}));
  EXPECT_EQ(sprite->GetPivot(), (Vector2{50, 0}));
  EXPECT_THROW(New<Sprite>(texture, Rect{150, 0, 100, 50}, Vector2()), ArgumentOutOfRangeException);
}

TEST(Material, HasTheShadersDefaultsAndItsOwnValues) {
  auto material = New<Material>(Shader::Find("Text/Default"));
  EXPECT_EQ(material->GetColor(), Color::White());
  EXPECT_EQ(material->GetTextureScale("_MainTex"), Vector2::One());
  material->SetTextureOffset("_MainTex", {0.5f, 0});
  material->SetColor("_GlowColor", {1, 0, 0, 1});
  auto copy = material->Clone();
  copy->SetTextureScale("_MainTex", {2, 2});
  EXPECT_EQ(copy->GetTextureOffset("_MainTex"), (Vector2{0.5f, 0}));
  EXPECT_EQ(copy->GetColor("_GlowColor"), (Color{1, 0, 0, 1}));
  EXPECT_EQ(material->GetTextureScale("_MainTex"), Vector2::One());
  EXPECT_EQ(material->GetRenderQueue(), RenderQueue::Transparent);
  EXPECT_TRUE(material->HasProperty("_OutlineWidth"));
  EXPECT_FALSE(material->HasProperty("_Bones"));
  EXPECT_THROW(New<Material>(Shader::Find("No/Such")), ArgumentNullException);
}

TEST(Shader, ReadsStatesAndNamesTheWrongLine) {
  auto shader = Shader::Parse(R"(# a comment
shader "My/Own"
queue 2100
pass "First"
tag LightMode Forward
blend One OneMinusSrcAlpha Zero One Max
depth Greater off
stencil Equal 3 Replace Keep Zero 15 7
colors RGB
cull Front
offset -1 2
vertex:
a
fragment:
b
pass "Second"
vertex:
c
fragment:
d
)",
                              "own");
  const PassState& state = shader->GetPasses()[0].state;
  EXPECT_EQ(state.blend, (BlendState{BlendFactor::One, BlendFactor::OneMinusSrcAlpha, BlendFactor::Zero,
                                     BlendFactor::One, BlendOperation::Max}));
  EXPECT_EQ(state.depth, (DepthState{CompareFunction::Greater, false}));
  EXPECT_EQ(state.stencil, (StencilState{true, 3, 15, 7, CompareFunction::Equal, StencilOperation::Replace,
                                         StencilOperation::Keep, StencilOperation::Zero}));
  EXPECT_EQ(state.colorMask, 7);
  EXPECT_EQ(state.offsetFactor, -1);
  EXPECT_EQ(shader->GetPasses()[0].vertex, "#line 13 0\na\n");
  EXPECT_EQ(shader->FindPass("Second"), 1);
  EXPECT_EQ(Shader::Find("My/Own"), shader);
  // It belongs to whoever loaded it.
  shader = nullptr;
  EXPECT_FALSE(Shader::Find("My/Own"));

  std::pair<const char*, const char*> cases[] = {
      {"shader \"A\"\ncolour red\n", "in line 2: unknown word 'colour'"},
      {"shader \"A\"\npass \"P\"\nblend One Nothing\n", "in line 3: unknown word 'Nothing'"},
      {"shader \"A\"\nproperty float _X many\n", "in line 2: 'many' is no number"},
      {"shader \"A\"\nproperty float\n", "in line 2: something is missing after 'float'"},
      {"shader \"A\"\nqueue nan\n", "in line 2: 'nan' is no whole number from 0 to 5000"},
      {"shader \"A\"\npass \"P\"\nstencil Equal 300 Keep\n", "in line 3: '300' is no whole number from 0 to 255"},
      {"shader \"A\n", "in line 1: a quote is open"},
      {"shader \"A\"\n", "it has no pass"},
      {"", "it has no name"},
  };
  for (auto [text, reason] : cases) {
    try {
      Shader::Parse(text, "bad.shader");
      ADD_FAILURE() << "accepted: " << text;
    } catch (const InvalidDataException& error) {
      EXPECT_TRUE(error.GetMessage().starts_with("The shader 'bad.shader' is wrong")) << error.GetMessage();
      EXPECT_TRUE(error.GetMessage().ends_with(reason)) << error.GetMessage();
    }
  }
}

TEST(CommandBuffer, CanBeReadWithoutADevice) {
  auto commands = New<CommandBuffer>();
  auto material = New<Material>(Shader::Find("Solid/Color"));
  Ref<Mesh> cube = MakeCube();
  commands->SetRenderTarget(TargetId("_Shadows"), TargetId::CameraTarget());
  commands->DrawMesh(cube, Matrix4x4::Identity(), material);
  commands->DrawMesh(cube, Matrix4x4::Identity(), material, 0, 0);
  EXPECT_EQ(commands->Count<command::DrawMesh>(), 2);
  EXPECT_EQ(commands->Find<command::SetTargets>()[0]->colors[0].target, TargetId("_Shadows"));
  EXPECT_THROW(commands->DrawMesh(nullptr, Matrix4x4::Identity(), material), ArgumentNullException);
  EXPECT_THROW(commands->DrawMesh(cube, Matrix4x4::Identity(), material, 1), ArgumentOutOfRangeException);
  EXPECT_THROW(commands->SetRenderTarget(std::vector<command::TargetBinding>(5), {}), ArgumentOutOfRangeException);
  EXPECT_EQ(commands->GetCommands().size(), 3u);
}

TEST(RenderTexture, TemporariesAreLentAgain) {
  RenderTextureDescriptor descriptor{.width = 8, .height = 8};
  auto first = RenderTexture::GetTemporary(descriptor);
  EXPECT_NE(RenderTexture::GetTemporary(descriptor), first);
  RenderTexture::ReleaseTemporary(first);
  RenderTexture::ReleaseTemporary(first);  // given back twice: lent once
  EXPECT_NE(RenderTexture::GetTemporary({.width = 9, .height = 8}), first);
  EXPECT_EQ(RenderTexture::GetTemporary(descriptor), first);
  EXPECT_NE(RenderTexture::GetTemporary(descriptor), first);
}

namespace {

class Textures : public Object, public AssetResolver {
  RT_LOCAL_OBJECT(Textures, AssetResolver)
  Ref<EngineObject> Resolve(std::string_view address, const Type&) override {
    return address == "leaf.png" ? leaf : nullptr;
  }
  std::string GetAddress(EngineObject& asset) override { return &asset == leaf.Get() ? "leaf.png" : ""; }
  Ref<Texture2D> leaf = New<Texture2D>(4, 4);
};

}  // namespace

TEST(Content, HoldsMaterialsMeshesAndSprites) {
  auto textures = New<Textures>();
  auto reload = [&]<class T>(const Ref<T>& asset) {
    return Cast<T>(SceneReader(ContentText(SceneWriter(textures).WriteAsset(*asset), "test"), textures).ReadAsset());
  };
  auto material = New<Material>(Shader::Find("Unlit/Texture"));
  material->SetColor({1, 0, 0.5f, 1});
  material->SetMainTexture(textures->leaf);
  material->keywords.Enable("FOG");
  auto loaded = reload(material);
  EXPECT_EQ(loaded->GetShader(), material->GetShader());
  EXPECT_TRUE(loaded->values == material->values);
  EXPECT_TRUE(loaded->keywords.Contains("FOG"));

  Ref<Mesh> cube = MakeCube();
  cube->SetSubMeshCount(2);
  cube->SetTriangles(std::vector{0, 1, 2}, 1);
  auto mesh = reload(cube);
  EXPECT_EQ(mesh->GetVertices(), cube->GetVertices());
  EXPECT_EQ(mesh->GetNormals(), cube->GetNormals());
  EXPECT_EQ(mesh->GetTriangles(0), cube->GetTriangles(0));
  EXPECT_EQ(mesh->GetTriangles(1), cube->GetTriangles(1));

  auto sprite = reload(New<Sprite>(textures->leaf, Rect{1, 1, 2, 3}, Vector2{0, 1}, 50.0f));
  EXPECT_EQ(sprite->GetRect(), (Rect{1, 1, 2, 3}));
  EXPECT_EQ(sprite->GetPivot(), (Vector2{0, 3}));
  EXPECT_EQ(sprite->GetTexture()->GetWrapMode(), WrapMode::Clamp);

  // Wrong content is reported, and the rest goes on.
  LogCapture log;
  SceneReader(ContentText("rt.Material paint\n  shader: \"No/Such\"\n", "paint.asset"), textures).ReadAsset();
  EXPECT_TRUE(log.Contains("paint.asset:1: The material 'paint' needs the shader 'No/Such'"));
  for (const char* skin : {"boneWeights: [{weights: (1 0 0 0)} {weights: (1 0 0 0)}]",
                           "boneWeights: [{bones: (1 0 0 0) weights: (1 0 0 0)}]", "boneWeights: [{}]"}) {
    log.Clear();
    ContentText text(fmt::format("Mesh elf\n  content: {{vertices: [(0 0 0)]}}\n  bindPoses: [{{}}]\n  {}\n", skin),
                     "elf.asset");
    EXPECT_TRUE(Cast<Mesh>(SceneReader(text, textures).ReadAsset())->boneWeights.empty()) << skin;
    EXPECT_TRUE(log.Contains("elf.asset:1: The bone weights")) << skin;
  }
  SceneReader(ContentText("rt.Mesh rock\n  content: {vertices: [(0 0 0)] triangles: [(0 1 2)]}\n", "rock.asset"),
              textures)
      .ReadAsset();
  EXPECT_TRUE(log.Contains("rock.asset:1: Index 1 of a mesh with 1 vertices"));
}
