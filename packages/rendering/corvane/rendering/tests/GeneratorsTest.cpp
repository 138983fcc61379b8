/*
 * Runs the atlas, voxel and noise generators on the graphics device and checks what they leave in
 * their targets. The atlas is read back as a string of letters. Voxels and noise go through Field,
 * which keeps the red channel in memory: the voxels are compared with the shape of the mesh, the
 * noise by its range and by the differences between texels.
 */
#include <gtest/gtest.h>

#include "engine/assets/Resources.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/graphics/Texture2D.h"
#include "rendering/corvane/rendering/generators/DynamicAtlas.h"
#include "rendering/corvane/rendering/generators/NoiseGenerator.h"
#include "rendering/corvane/rendering/generators/VoxelGenerator.h"
#include "tests/support/LogCapture.h"

namespace Corvane::Rendering {
namespace {

using Type = NoiseGenerator::NoiseType;

// The red of every texel of a flat texture or a volume.
struct Field {
  // The values are stored by x first, then y, then slice, which is the order that At computes its
  // index from.
  explicit Field(const rt::Ref<rt::RenderTexture>& texture) : d(texture->GetDescriptor()) {
    for (int z = 0; z < d.slices; ++z) {
      for (rt::Color color :
           rt::GraphicsDevice::Get().ReadColors(rt::TargetId(texture).At(0, z), {0, 0, d.width, d.height}))
        values.push_back(color.r);
    }
  }
  // Coordinates past the end wrap round to the start, as in a tiled texture: at a width of 100, x
  // = 100 reads column 0. Negative ones are not handled.
  float At(int x, int y, int z = 0) const {
    return values[(z % d.slices * d.height + y % d.height) * d.width + x % d.width];
  }
  // Returns the largest and the mean difference between texels that lie the offset apart.
  std::pair<float, float> GetSteps(rt::Vector3Int by, bool acrossEdges) const {
    // Without acrossEdges the loops stop short by the offset, so no pair wraps. For a step of 1 in
    // a width of 100 that gives 99 pairs in a row; with it there are 100, the last one comparing
    // column 99 with column 0.
    const rt::Vector3Int less = acrossEdges ? rt::Vector3Int{} : by;
    float most = 0, sum = 0, count = 0;
    for (int z = 0; z < d.slices - less.z; ++z) {
      for (int y = 0; y < d.height - less.y; ++y) {
        for (int x = 0; x < d.width - less.x; ++x, ++count) {
          const float step = std::abs(At(x, y, z) - At(x + by.x, y + by.y, z + by.z));
          most = std::max(most, step);
          sum += step;
        }
      }
    }
    return {most, sum / count};
  }
  rt::RenderTextureDescriptor d;
  std::vector<float> values;
};

TEST(DynamicAtlas, TexturesLieInTheirRectanglesInTheOrderOfAdding) {
  rt::LogCapture log;
  auto halves = rt::New<rt::Texture2D>(rt::Image{2, 1, {{255, 0, 0, 255}, {0, 255, 0, 255}}});
  halves->SetFilterMode(rt::FilterMode::Point);
  auto target = rt::New<rt::RenderTexture>(8, 2);
  DynamicAtlas atlas;
  atlas.SetWidth(8);
  atlas.SetHeight(2);
  EXPECT_THROW(atlas.Generate(target), rt::NullReferenceException);
  atlas.Initialize(rt::New<rt::Material>(rt::Shader::Find("Hidden/Corvane/Copy Color")));
  // Gives one letter per texel, the first eight for row 0 and the next eight for row 1. A dot is a
  // texel with no alpha, and blue is tested before red because white has both.
  auto draw = [&] {
    atlas.Generate(target);
    std::string letters;
    for (rt::Color c : rt::GraphicsDevice::Get().ReadColors(target, {0, 0, 8, 2}))
      letters += c.a == 0 ? '.' : c.b == 1 ? 'W' : c.r == 1 ? 'R' : 'G';
    return letters;
  };
  atlas.Add(rt::Texture2D::White(), {0, 0, 3, 2});
  atlas.Add(halves, {2, 0, 4, 1});
  atlas.Add(rt::Texture2D::White(), {5, 0, 1, 1});
  // This rectangle reaches past the target on both axes. Its columns 5 to 8 would read RRGG, and
  // the last G is cut off at the width of 8.
  atlas.Add(halves, {5, 1, 4, 4});
  // At 0.9 wide this would still cover the centre of column 0 and turn it red. The W expected
  // there shows that the entry was refused.
  atlas.Add(halves, {0, 0, 0.9f, 2});
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1);
  EXPECT_EQ(draw(), "WWRRGW..WWW..RRG");
  // Both white entries go, and column 5 of row 0 shows the green that the second one had covered.
  atlas.RemoveAll(rt::Texture2D::White());
  EXPECT_EQ(draw(), "..RRGG.......RRG");
}

TEST(VoxelGenerator, AVolumeHoldsTheInsideOfTheMesh) {
  rt::LogCapture log;
  auto egg = rt::MakeSphere(48);
  std::vector<rt::Vector3> corners = egg->GetVertices();
  for (rt::Vector3& corner : corners) corner = corner * rt::Vector3{4, 2, 6} + rt::Vector3{9, 1, -3};
  egg->SetVertices(corners);
  egg->RecalculateBounds();
  rt::RenderTextureDescriptor d{.width = 32, .height = 16, .dimension = rt::TextureDimension::Tex3D, .slices = 24};
  auto volume = rt::New<rt::RenderTexture>(d);
  VoxelGenerator generator(rt::Shader::Find("Hidden/Corvane/Voxel"));
  generator.Generate(egg, volume, d);

  // The egg's longest axis fills the depth, less the margin of three slices.
  const Field field(volume);
  // The egg is 12 long in z, so the volume spans 12 * 1.125 = 13.5. A texel in x or y is 13.5 / 24
  // wide, while the slices lie 13.5 / 23 apart because the first and the last sit on the ends.
  // Dividing by 4, 2 and 6 turns the egg back into a unit sphere.
  const float depth = 1 + 3 / 24.0f;
  for (int i = 0; i < 32 * 16 * 24; ++i) {
    const int x = i % 32, y = i / 32 % 16, z = i / (32 * 16);
    const rt::Vector3 place =
        rt::Vector3{(x - 15.5f) / 24 / 4, (y - 7.5f) / 24 / 2, (z - 11.5f) / 23 / 6} * (12 * depth);
    // Texels within 2% of the surface are passed over, since the mesh has flat faces and differs a
    // little from a true sphere there.
    if (std::abs(place.Magnitude() - 1) > 0.02f)
      ASSERT_EQ(field.At(x, y, z), place.Magnitude() < 1) << x << " " << y << " " << z;
  }
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
  // Just the descriptor changes while the volume keeps its 24 slices, so the message comes from
  // the descriptor. The check for an empty log has to come before this.
  d.slices = 1;
  generator.Generate(egg, volume, d);
  EXPECT_TRUE(log.Contains("volumeDepth muse be great to 1."));
}

TEST(VoxelGenerator, TheFirstSliceIsTheSideOfTheLeastZ) {
  auto pyramid = rt::New<rt::Mesh>();
  pyramid->SetVertices(std::vector<rt::Vector3>{{0, 0, 0}, {0, 1, 0}, {1, 0, 0}, {0, 0, 1}});
  pyramid->SetTriangles(std::array{0, 1, 2, 0, 3, 1, 0, 2, 3, 1, 3, 2});
  pyramid->RecalculateBounds();
  const rt::RenderTextureDescriptor d{
      .width = 16, .height = 16, .dimension = rt::TextureDimension::Tex3D, .slices = 16};
  auto volume = rt::New<rt::RenderTexture>(d);
  VoxelGenerator(rt::Shader::Find("Hidden/Corvane/Voxel")).Generate(pyramid, volume, d);
  const Field field(volume);
  // With the scaling of the test above, texel 5 lies at about 0.31, texel 12 at 0.83, slice 3 at
  // 0.14 and slice 12 at 0.86. The slanted face is x + y + z = 1: the first sum is 0.77 and
  // inside, the others are above 1. Slices in reverse order would swap the first two results.
  EXPECT_EQ((std::array{field.At(5, 5, 3), field.At(5, 5, 12), field.At(12, 5, 3), field.At(5, 12, 3)}),
            (std::array{1.0f, 0.0f, 0.0f, 0.0f}));
}

class Noise : public testing::Test {
 protected:
  // Runs after each test of the fixture, so a message logged anywhere in one fails it.
  ~Noise() override { EXPECT_EQ(log.Lines(), std::vector<std::string>()); }
  Field Make(Type type) {
    rt::RenderTextureDescriptor d{.width = 100, .height = 90, .color = rt::TextureFormat::R32F, .randomWrite = true};
    // The right side is built before d is overwritten, so d.color is still R32F. The sides differ
    // in length, which lets a mix-up of axes show.
    if (noise.GetDepth() > 1) d = {35, 33, d.color, {}, 1, 1, rt::TextureDimension::Tex3D, 31, false, true};
    auto texture = rt::New<rt::RenderTexture>(d);
    noise.Generate(texture, d, type);
    return Field(texture);
  }
  rt::LogCapture log;
  NoiseGenerator noise{rt::Resources::Load<rt::ComputeShader>("Corvane/Noise")};
};

TEST_F(Noise, EveryKindIsSmoothNearbyUnrelatedACellAwayAndItsOwn) {
  for (int depth : {1, 3}) {
    noise.SetWidth(depth == 1 ? 5 : 3);
    noise.SetHeigth(depth == 1 ? 5 : 3);
    noise.SetDepth(depth);
    std::set<std::vector<float>> pictures;
    for (Type type : {Type::Value, Type::Gradient, Type::Voronoi, Type::Simplex}) {
      SCOPED_TRACE(fmt::format("type {}, depth {}", int(type), depth));
      const Field field = Make(type);
      pictures.insert(field.values);
      // A texel left at zero fails here, so this also shows that the whole texture was written.
      EXPECT_GT(std::ranges::min(field.values), 0);
      EXPECT_LE(std::ranges::max(field.values), 1);
      // About the size of a cell in texels: 100 / 5 = 20 and 90 / 5 = 18 for the flat texture, and
      // 35, 33 and 31 over 3 for the volume.
      const int cell = depth == 1 ? 19 : 11;
      for (int axis = 0; axis < (depth == 1 ? 2 : 3); ++axis) {
        auto along = [&](int texels) {
          return rt::Vector3Int{texels * (axis == 0), texels * (axis == 1), texels * (axis == 2)};
        };
        // Neighbours may differ by at most 2.2 / 19 = 0.12 in the flat case. The pairs across the
        // edges are included, which demands that the noise tiles; simplex noise is excused from
        // that and has a wider limit.
        EXPECT_LT(field.GetSteps(along(1), type != Type::Simplex).first, (type == Type::Simplex ? 4.0f : 2.2f) / cell);
        EXPECT_GT(field.GetSteps(along(cell), false).second, 0.06f);
      }
    }
    // A type outside the enumeration must give exactly the picture of one of the four. The count
    // of 4 also proves that those differ from one another.
    pictures.insert(Make(Type(7)).values);
    EXPECT_EQ(pictures.size(), 4);
  }
}

// The settings pile up on the one generator, so the plain values have to be measured before
// anything else is changed.
TEST_F(Noise, EachSettingChangesTheRoughnessItsOwnWay) {
  auto roughness = [&](Type type) { return Make(type).GetSteps({1, 0, 0}, true).second; };
  noise.SetWidth(3);
  const float plain = roughness(Type::Gradient), ridged = roughness(Type::Voronoi);
  noise.SetSmoothness(1);
  EXPECT_LT(roughness(Type::Voronoi), ridged * 0.9f);
  noise.SetFractionals(4);
  noise.SetHurst(1);
  const float layered = roughness(Type::Gradient);
  noise.SetHurst(0);
  EXPECT_GT(roughness(Type::Gradient), std::max(layered, plain) * 1.5f);
  noise.SetDither(1);
  // Full dither leaves independent values spread evenly over 0 to 1, and the mean difference of
  // two such values is 1/3.
  EXPECT_NEAR(roughness(Type::Gradient), 1 / 3.0, 0.02);
}

}  // namespace
}  // namespace Corvane::Rendering
