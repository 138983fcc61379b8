#pragma once
#include "engine/graphics/Material.h"
#include "engine/graphics/Texture2D.h"
#include "engine/jobs/NativeArray.h"
#include "engine/physics/MeshCollider.h"
#include "engine/scene/Behaviour.h"
#include "rendering/tundri/Tundri3DMap.h"

namespace Kestrum::Tundri3D {

// One tuft: an instance of one of its attachment's strand meshes.
struct Element {
  rt::Vector2 bend;      // How far a touch has pushed the tip along the tuft's own x and z.
  float resistance = 0;  // The share of the bend that goes in each frame.
  rt::Vector2 noise;     // A lasting bend that follows from the tuft's place.
  rt::Matrix4x4 object_to_attachment, objectToWorld, worldToObject;
  rt::Quaternion wind_rotation;
  rt::Vector3 color, lightmap;
  rt::Bounds bounds;  // It is in the world's coordinates.
  int meshId = 0;
  int mapIndex = -1;  // None for those that code has added.

  // These compute what follows from `objectToWorld`.
  void UpdateNoise(float density, float strength);
  void UpdateBounds(rt::NativeArray<rt::Bounds> meshBounds);
};

struct RayTestPayload {
  int elementIndex = -1;
};

// Fur on an object: the tufts of a map, and those that code adds. Tundri3DFeature draws it. Tufts stay where they were
// made in the world, unless they follow scene elements. Main thread only; every call waits for its jobs.
//
//   fur->CreateSceneElements();       // from now on it moves with its object
//   fur->Touch(finger, 0.5f, 0.8f);   // it bends away, and comes back by itself
class Tundri3DAttachment : public rt::Behaviour, public rt::IEditorHooks {
  RT_OBJECT(Tundri3DAttachment)
  ~Tundri3DAttachment() override { ReleaseArrays(); }

  // The enabled attachments form a list, the latest first.
  static rt::Ref<Tundri3DAttachment> GetSingleton() { return Singleton; }
  rt::Ref<Tundri3DAttachment> GetNext() const { return m_Next; }
  // On a device that is too weak, attachments have no elements.
  static bool IsSupported();

  const rt::Ref<Tundri3DMap>& GetMap() const { return m_Map; }
  const rt::Ref<rt::MeshCollider>& GetCollider() const { return m_Collider; }
  // Material 0 draws up to the distance, and the other one for the cascade distance beyond that.
  const rt::Ref<rt::Material>& GetMaterial(int index) const { return index == 0 ? m_Material : m_CascadeMaterial; }
  // Both distances are authored: their setters change nothing.
  float GetDistance() const { return m_Distance; }
  void SetDistance(float) {}
  float GetCascadeDistance() const { return m_CascadeDistance; }
  void SetCascadeDistance(float) {}
  float GetPositionNoiseDensity() const { return m_PositionNoiseDensity; }
  void SetPositionNoiseDensity(float density);
  float GetPositionNoiseStrength() const { return m_PositionNoiseStrength; }
  void SetPositionNoiseStrength(float strength);
  // It counts for the elements that are made afterwards.
  float GetResistance() const { return m_Resistance; }
  void SetResistance(float resistance) { m_Resistance = rt::Clamp01(resistance); }
  // A vertex bends by its share of the strand's height to this power, from the next building of the meshes on.
  float GetBendPower() const { return m_BendPower; }
  void SetBendPower(float power) { m_BendPower = std::max(power, 0.0f); }
  // In static mode the next frame bakes all elements into one mesh, and nothing is updated after that.
  bool GetStaticMode() const { return m_StaticMode; }
  void SetStaticMode(bool isStatic);
  const rt::Ref<rt::Mesh>& GetStaticMesh() const { return m_StaticMesh; }

  // Drops all elements and makes those of the map anew.
  void Rebuild();
  // Appends elements at places in the world, lit by the light map under them. One without a usable mesh is left out.
  void Create(std::span<const rt::Ref<rt::Mesh>> meshes, std::span<const rt::Vector3> positions,
              std::span<const rt::Quaternion> rotations, int count);
  // Returns the mesh's index, which a new one gets now. No mesh, and one that is not readable, give -1.
  int Register(const rt::Ref<rt::Mesh>& mesh);
  // Makes room for so many more elements.
  void IncreaseCapacity(int count);
  // The others keep their order. Indices that no element has are passed over; scene elements are not destroyed.
  void RemoveElements(std::span<const int> indices);

  // The arrays are good until elements or meshes are added or removed, and may be longer than the counts.
  int GetElementCount() const { return m_ElementCount; }
  rt::NativeArray<Element> GetElements() const { return m_Elements; }
  rt::NativeArray<rt::Bounds> GetMeshBoxes() const { return m_MeshBounds; }
  // The first lists the elements mesh by mesh; the second says where each mesh's run starts in it.
  rt::NativeArray<int> GetMeshElementsIndexMap() const { return m_MeshElementsIndexMap; }
  rt::NativeArray<int> GetMeshElementsIndex() const { return m_MeshElementsIndex; }
  // These are the meshes that were made for drawing.
  int GetMeshCount() const { return int(m_Meshes.size()); }
  const rt::Ref<rt::Mesh>& GetMesh(int index) const;
  // Returns the box around all elements, as of the last frame.
  rt::Bounds GetBounds() const { return m_Bounds; }
  // Brings the box, the meshes and their order up to date with all changes. Each late frame and the drawing call it.
  void Prepare();
  // Tells whether a change waits to be prepared.
  bool IsAnyDirty() const;
  // Returns the authored light map, else that of the object's renderer. Without a readable one it warns.
  rt::Ref<rt::Texture2D> GetLightmap(rt::Vector4& scaleOffset) const;

  std::vector<rt::Ref<Tundri3DWindField>>& GetSceneWindField() { return m_SceneWindFields; }
  // Gives each element the mean rotation of the wind fields that reach it. A single field reaches all. It is called
  // whenever one of them has moved.
  void ApplyWind();
  // Pushes the elements within the sphere away from its centre, and appends their indices to the list.
  void Touch(rt::Vector3 center, float radius, float strength, std::vector<int>* touched = nullptr);
  // Finds the first element, not the nearest, whose unbent strand the ray crosses.
  bool RayTest(const rt::Ray& ray, RayTestPayload& payload) const;
  // Fills the list with the elements whose roots lie within the sphere.
  bool SphereTest(rt::Vector3 center, float radius, std::vector<int>& found) const;

  // Gives every element an object below this one, which it follows from now on. The objects stay while the fur is
  // hidden. Fur is made in the size of its map: call this while the figure has its own size, not while it pops in.
  void CreateSceneElements();
  void ClearSceneElements();
  bool GetDynamicLocation() const { return m_DynamicLocation; }
  const rt::Ref<Tundri3DElement>& GetSceneElement(int index) const;
  // These copy colours from the scene elements, and to them.
  void ReadElementFromScene();
  void WriteElementToScene();

  void OnValidate() override { m_DirtyNoise = m_DirtyMesh = true; }

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnLateFrame() override;  // Animations have moved everything by then.
  void OnDisabled() override;

 private:
  struct Wind {
    rt::Quaternion rotation;
    rt::Vector3 position;
    float radius;
    bool operator==(const Wind&) const = default;
  };

  void Initialize();
  void AddMapElements();
  void InitializeElements(int first, int count);
  void Cleanup();
  void ReleaseArrays();
  rt::Matrix4x4 GetUnscaledPlacement() const;
  void UpdateLocation();
  std::vector<Wind> FindWinds();
  void FindSceneElements();
  void DestroySceneElements();

  void SetupMeshes();
  void SetupRendering();
  void SetupStaticMesh();
  void DestroyMeshes();
  void DestroyStaticMesh();
  void ApplyLightmap(int first, int count);

  static inline Tundri3DAttachment* Singleton = nullptr;
  Tundri3DAttachment *m_Prev = nullptr, *m_Next = nullptr;

  rt::Ref<Tundri3DMap> m_Map;
  rt::Ref<rt::Material> m_Material, m_CascadeMaterial;
  float m_Distance = 200, m_CascadeDistance = 200;
  float m_PositionNoiseDensity = 100, m_PositionNoiseStrength = 0.2f;
  float m_Resistance = 0.2f, m_BendPower = 2;
  rt::Ref<rt::Texture2D> m_Lightmap;
  rt::Vector4 m_LightmapST{1, 1, 0, 0};
  bool m_StaticMode = false;
  std::vector<rt::Ref<Tundri3DWindField>> m_SceneWindFields;
  std::vector<Wind> m_Winds;  // Those that the elements feel.

  rt::Ref<rt::MeshCollider> m_Collider;
  rt::NativeArray<Element> m_Elements;
  int m_ElementCount = 0;
  std::vector<rt::Ref<Tundri3DElement>> m_SceneElements;  // There is a slot for each place in m_Elements.
  rt::Bounds m_Bounds;
  std::vector<rt::Ref<rt::Mesh>> m_RawMeshes, m_Meshes;
  rt::Ref<rt::Mesh> m_StaticMesh;
  rt::NativeArray<rt::Bounds> m_MeshBounds;
  rt::NativeArray<int> m_MeshElementsIndexMap, m_MeshElementsIndex;
  bool m_DynamicLocation = false;
  bool m_DirtyNoise = false, m_DirtyMesh = false, m_DirtyBounds = false, m_DirtyRendering = false;
};

}  // namespace Kestrum::Tundri3D
