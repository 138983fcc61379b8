#pragma once
#include "engine/graphics/GraphicsCapabilities.h"
#include "rendering/marpin/tests/PipelineFixture.h"
#include "rendering/tundri/Tundri3DAttachment.h"

namespace test {

// The pipeline with fur in it, and a map whose one mesh is a blade of height 1.
class FurFixture : public PipelineFixture {
 protected:
  using Fur = ::Kestrum::Tundri3D::Tundri3DAttachment;
  using Map = ::Kestrum::Tundri3D::Tundri3DMap;
  using Ints = std::vector<int>;

  FurFixture() {
    AddFeature("Kestrum.Tundri3D.Tundri3DFeature");
    rt::RenderSettings::Get().ambientLight = rt::Color::Black();
    map->Meshes = {MakeBlade()};
    map->Version = 1;
    map->ElementSpace = rt::Space::Self;
    material->enableInstancing = true;
    material->SetFloat("_RootShade", 1);
  }

  // Upright and 0.2 wide, in two pieces, seen from -z.
  static rt::Ref<rt::Mesh> MakeBlade(float height = 1) {
    std::vector<rt::Vector3> vertices;
    for (float y : {0.0f, height / 2, height}) vertices.insert(vertices.end(), {{-0.1f, y, 0}, {0.1f, y, 0}});
    auto mesh = rt::New<rt::Mesh>();
    mesh->SetVertices(vertices);
    mesh->SetTriangles(Ints{0, 2, 1, 1, 2, 3, 2, 4, 3, 3, 4, 5});
    mesh->RecalculateNormals();
    return mesh;
  }
  Map::Element& Plant(rt::Vector3 position, int mesh = 0) {
    return map->Elements.emplace_back(Map::Element{.position = position, .lightmap = {1, 1, 1}, .meshIndex = mesh});
  }
  // Returns fur of the map as it is now, without noise.
  rt::Ref<Fur> Grow(rt::Vector3 position = {}) {
    auto object = rt::New<rt::SceneObject>("fur");
    object->GetTransform()->SetPosition(position);
    auto fur = object->AddComponent<Fur>();
    Author(*fur, "m_Map", map);
    Author(*fur, "m_Material", material);
    Author(*fur, "m_Lightmap", rt::Texture2D::White());
    fur->SetPositionNoiseStrength(0);
    fur->Rebuild();
    return fur;
  }
  static void Create(Fur& fur, const std::vector<rt::Ref<rt::Mesh>>& meshes, rt::Vector3 position = {}) {
    fur.Create(meshes, std::vector(meshes.size(), position), std::vector(meshes.size(), rt::Quaternion::Identity()),
               int(meshes.size()));
  }
  // Returns what was logged of that kind, and forgets the whole log.
  Names TakeLog(rt::LogType type) {
    Names lines = log.Lines(type);
    log.Clear();
    return lines;
  }

  rt::Ref<Map> map = rt::DataAsset::Create<Map>();
  rt::Ref<rt::Material> material = rt::New<rt::Material>(rt::Shader::Find("Tundri3D/Fur"));
};

}  // namespace test
