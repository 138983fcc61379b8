#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/graphics/Texture.h"
#include "engine/physics/Collider2D.h"
#include "engine/physics/RigidBody2D.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/Behaviour.h"
#include "games-2d/shapes/Geometric.h"

namespace Kestrum::Modules::External::Slice2D {

class Slicer2D;
class SliceMeshRenderer;

// Cuts the shapes of a scene, which it knows by the names of their layers, or by the numbers of those without one. One
// per scene.
//
//   manager->Slice(stroke, "Dough");          the outline of a finger's stroke, in the world
class SliceManager : public rt::Component {
  RT_OBJECT(SliceManager)
  bool isDebug = false;

  // These tell whether any shape was cut and is still there. `masks` has a bit for each layer.
  bool Slice(const Polygon& clip, int masks);
  bool Slice(const Polygon& clip, const std::string& mask);
  void AddSlicer(const std::string& mask, const rt::Ref<Slicer2D>& slicer);
  // The slicer leaves after the next cut of its layer.
  void AddRemoveSlicer(const std::string& mask, const rt::Ref<Slicer2D>& slicer);
  void ClearSlicer();

 protected:
  void OnCreated() override;
  void OnDestroyed() override { ClearSlicer(); }

 private:
  using Slicers = rt::OrderedMap<std::string, std::vector<rt::Ref<Slicer2D>>>;
  Slicers slicerDic, removeDic;
};

// Makes a body sliceable. Its object has a RigidBody2D and a PolygonCollider2D whose paths are its outline and its
// holes. A cut that covers it deletes it, one inside it makes a hole, and one across it splits it: the object stays
// with the largest piece, and each other piece is a new object with copies of its components, whose scripts begin anew,
// and with the children that lie on it.
class Slicer2D : public rt::Behaviour {
  RT_OBJECT(Slicer2D)
  rt::Ref<rt::Texture> mainTexture;  // the picture on the shape

  // Cuts with a polygon in the world.
  bool Slice(const Polygon& clip);
  // Reads the collider's paths.
  void Initialize();
  const std::vector<Polygon>& GetFixtures() const { return fixtures; }
  bool GetDisposed() const { return disposed; }
  // Makes an object beside this one for a piece.
  rt::Ref<rt::SceneObject> CreateSceneObject();
  static void AddFixtures(const rt::Ref<rt::SceneObject>& go, const std::vector<std::vector<rt::Vector2>>& paths);
  void Delete();

 protected:
  void OnStarted() override;
  void OnDestroyed() override;

 private:
  std::string layerMask;
  rt::WeakRef<SliceManager> smanager;
  rt::WeakRef<SliceMeshRenderer> renderer;
  bool disposed = false;
  std::vector<Polygon> fixtures;  // the outline first, then the holes
};

class SliceRendererBase : public rt::Behaviour {
  RT_OBJECT(SliceRendererBase)
  virtual void Render() {}
};

// Draws a sliceable shape with its picture, whose middle lies at the origin of the object. It keeps its size when the
// object is scaled: outlines are drawn to fit.
class SliceMeshRenderer : public SliceRendererBase {
  RT_OBJECT(SliceMeshRenderer)
  void Render() override;

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnDestroyed() override;

 private:
  rt::Ref<rt::Mesh> mesh;
  rt::Vector2 _extents;  // half the picture's size, in the object's own space
};

// Gives a piece what its shape had beside body, outline and drawing.
class Slicer2DComponents {
 public:
  static void Copy(const rt::Ref<Slicer2D>& slicer, const rt::Ref<rt::SceneObject>& gObject);
};

}  // namespace Kestrum::Modules::External::Slice2D
