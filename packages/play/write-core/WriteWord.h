#pragma once
#include <memory>
#include <span>

#include "engine/graphics/RenderTexture.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/content/Authored.h"

// A written character that a child traces. Its model has a mesh for each stroke, and each of them shows a texture of
// its own, which tracing paints into. Which stroke is next, and how far along it the finger is, the game decides.
//
//   word->InitBase();  word->Init(paperMaterial, rt::Color::White());
//   if (auto hit = rt::Physics::Raycast(ray))
//     hit->collider->GetComponent<WordMesh>()->Write({&hit->textureCoord, 1}, pen);
//   word->Strokes[0]->CompleteWrite(ink);
namespace ChineseCharacters {

struct WordPointData {
  RT_RECORD(WordPointData)
  int Index = 0, LineIndex = 0;
  rt::Vector3 OriginalPosition;
  float Progress = 0;
  rt::Vector3 ProjectPosition;
};

// Holds the path of a stroke, which the game works out.
class IWordMesh : public rt::Component, public rt::ISaveCallbacks {
  RT_OBJECT(IWordMesh)
  using Points = std::shared_ptr<std::vector<rt::Vector3>>;
  Points PathPoints, Vertices;
  float PathLength = 0;
  std::vector<float> StrokeProgress;
  std::vector<WordPointData> PathPointDatas;

  // Despite their names, these two share the caller's points.
  void CopyPoints(Points pathPoint) { PathPoints = std::move(pathPoint); }
  void CopyVertices(Points vertices) { Vertices = std::move(vertices); }
  virtual void InitMaterial(const rt::Ref<rt::Material>& material) = 0;

  void BeforeSave() override;
  void AfterLoad() override;

 private:
  std::vector<rt::Vector3> _savedPathPoints, _savedVertices;  // as they were when it was last copied
};

// One mesh of a stroke. Drawing into it before Init is an InvalidOperationException. A copy comes with what was written
// on its original.
class WordMesh : public IWordMesh {
  RT_OBJECT(WordMesh)
  rt::Ref<rt::MeshFilter> WordMeshFilter;
  rt::Ref<rt::MeshRenderer> WordMeshRender;

  // Returns those of the mesh, not the ones that CopyVertices stored.
  std::vector<rt::Vector3> GetVertices() const { return WordMeshFilter->mesh->GetVertices(); }
  // Gives the renderer a copy of the material, unless it has one of that shader.
  void InitMaterial(const rt::Ref<rt::Material>& material) override;
  // Makes the stroke blank in that colour; transparent black stands for white.
  void Init(rt::Color color, const rt::Ref<rt::Material>& material);
  // Stamps the pen's main texture at each of the texture coordinates.
  void Write(std::span<const rt::Vector2> uvPos, const rt::Ref<rt::Material>& penMaterial);
  // The same at points in pixels of the stroke's texture, with the brush scaled, and into any target.
  void DrawBrush(std::span<const rt::Vector2> uv, const rt::Ref<rt::RenderTexture>& target,
                 const rt::Ref<rt::Material>& painterMaterial, float scale) const;
  // Floods the stroke.
  void CompleteWrite(rt::Color color) { CleanTexture(RequireTexture(), color); }

  static rt::Ref<rt::RenderTexture> CreateRenderTexture(int width, int height);
  static void CleanTexture(const rt::Ref<rt::RenderTexture>& texture, rt::Color color = {});

  void BeforeSave() override;
  void AfterLoad() override;

 protected:
  void OnDestroyed() override { rt::Destroy(_drawTexture); }

 private:
  const rt::Ref<rt::RenderTexture>& RequireTexture() const;
  void ShowOnCopyOf(const rt::Ref<rt::Material>& material);

  rt::Ref<rt::RenderTexture> _drawTexture;
  rt::Ref<rt::RenderTexture> _savedTexture;  // for the next copy
  rt::Vector2 _textureSize{128, 128};
};

// Several meshes that make one stroke.
class WordMeshMuti : public IWordMesh {
  RT_OBJECT(WordMeshMuti)
  // The first of them stands for the whole stroke in the order of writing.
  std::vector<rt::Ref<WordMesh>> SubStrokes;
  // The game notes here which of them are done.
  std::vector<bool> SubStrokesWriteEnd;

  void Init(const rt::Ref<rt::Material>& material);
  void InitMaterial(const rt::Ref<rt::Material>& material) override;

 protected:
  void OnCreated() override { SubStrokesWriteEnd.assign(SubStrokes.size(), false); }
};

// Sits on the root of the character.
class WriteWord : public rt::Component {
  RT_OBJECT(WriteWord)
  // They are in the order of writing.
  std::vector<rt::Ref<WordMesh>> Strokes;
  std::vector<rt::Ref<WordMeshMuti>> WordMeshMutis;

  // Puts the root at its parent's origin, and makes each active mesh below it a stroke with a collider. Their order is
  // that of the hierarchy, but the meshes of one stroke follow its first.
  void InitBase();
  void Init(const rt::Ref<rt::Material>& material, rt::Color color);
  // Makes one stroke blank. A wrong index is an IndexOutOfRangeException.
  void Init(int stroke, const rt::Ref<rt::Material>& material, rt::Color color);
  void InitMutis(const rt::Ref<rt::Material>& material);

 protected:
  void OnCreated() override { WordMeshMutis = GetComponentsInChildren<WordMeshMuti>(); }
};

namespace WriteUtility {
// Returns the point of the uniform Catmull-Rom spline that is p1 at t = 0 and p2 at t = 1.
rt::Vector3 CatmullRomPoint(rt::Vector3 p0, rt::Vector3 p1, rt::Vector3 p2, rt::Vector3 p3, float t);
}  // namespace WriteUtility

}  // namespace ChineseCharacters
